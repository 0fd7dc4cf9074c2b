/** The English texts of a feature: strings, functions that return one, and groups of these. */
export interface Texts {
  readonly [key: string]: string | ((...values: never[]) => string) | Texts
}

export function defineTexts<const T extends Texts>(texts: T): T {
  return texts
}

export function plural(count: number, one: string, many: string): string {
  return `${count} ${count === 1 ? one : many}`
}
