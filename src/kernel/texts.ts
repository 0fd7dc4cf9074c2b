/**
 * The English texts of a feature. A text is a string, or a function that inserts values into a string. Texts can be
 * grouped in nested objects.
 */
export interface UiTextTree {
  readonly [key: string]: string | ((...values: never[]) => string) | UiTextTree
}

export function defineTexts<const T extends UiTextTree>(texts: T): T {
  return texts
}

export function pluralizeWithCount(count: number, one: string, many: string): string {
  return `${count} ${count === 1 ? one : many}`
}
