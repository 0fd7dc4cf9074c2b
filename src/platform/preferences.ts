/** Small choices that aren't secret and may be read at once, such as the language. */
export abstract class Preferences {
  abstract get(key: string): string | undefined
  abstract set(key: string, value: string | undefined): void
}

/** A browser may refuse local storage (private windows, blocked site data). Choices then last as long as the page. */
export class BrowserPreferences extends Preferences {
  readonly #refused = new Map<string, string | undefined>()

  get(key: string): string | undefined {
    if (this.#refused.has(key)) return this.#refused.get(key)
    try {
      return localStorage.getItem(key) ?? undefined
    } catch {
      return undefined
    }
  }

  set(key: string, value: string | undefined): void {
    try {
      if (value === undefined) localStorage.removeItem(key)
      else localStorage.setItem(key, value)
      this.#refused.delete(key)
    } catch {
      this.#refused.set(key, value)
    }
  }
}
