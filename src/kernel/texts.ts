/** The English texts of a feature: strings, functions that return one, and groups of these. */
export interface UiTextTree {
  readonly [key: string]: string | ((...values: never[]) => string) | UiTextTree
}

export function defineTexts<const T extends UiTextTree>(texts: T): T {
  return texts
}

export function pluralizeWithCount(count: number, one: string, many: string): string {
  return `${count} ${count === 1 ? one : many}`
}
