/** Priorities by purpose: images viewed in detail are loaded first, prefetched ones last. */
const weights = { prefetch: -1, gallery: 0, home: 0, mediaDetails: 1, panoramicPage: 2 } as const

export interface RequestPriority {
  readonly group: keyof typeof weights
  /** Within each group, requests with a higher number come first. */
  readonly order: number
}

/** Compares priorities for sorting: negative if `a` comes first. */
export function compareRequestPriorities(a: RequestPriority, b: RequestPriority): number {
  return weights[b.group] - weights[a.group] || b.order - a.order
}
