/** What a picture is for. What the user looks at closely goes first, what might be wanted later goes last. */
const weights = { prefetch: -1, gallery: 0, home: 0, mediaDetails: 1, panoramicPage: 2 } as const

export interface RequestPriority {
  readonly group: keyof typeof weights
  /** Within the same weight the higher number goes first. */
  readonly order: number
}

/** Below 0 when a goes before b. */
export function comparePriority(a: RequestPriority, b: RequestPriority): number {
  return weights[b.group] - weights[a.group] || b.order - a.order
}
