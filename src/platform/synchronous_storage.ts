/** Synchronous storage for small values that aren't secret, such as view options. */
export abstract class SynchronousStorage {
  abstract get(key: string): string | undefined
  abstract set(key: string, value: string | undefined): void
  abstract listKeys(): readonly string[]
  /** Deletes all values whose key begins with `prefix`. */
  abstract clear(prefix: string): void
}

/**
 * Preferences in the browser's local storage. If the browser refuses access (private windows, blocked site data),
 * values are kept in memory until the page is closed.
 */
export class BrowserSynchronousStorage extends SynchronousStorage {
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

  listKeys(): readonly string[] {
    try {
      return [...Object.keys(localStorage), ...this.#refused.keys()]
    } catch {
      return [...this.#refused.keys()]
    }
  }

  clear(prefix: string): void {
    for (const key of this.listKeys()) if (key.startsWith(prefix)) this.set(key, undefined)
  }
}

/** Preferences in memory, for tests. */
export class InMemorySynchronousStorage extends SynchronousStorage {
  readonly texts = new Map<string, string>()

  get(key: string): string | undefined {
    return this.texts.get(key)
  }

  set(key: string, value: string | undefined): void {
    if (value === undefined) this.texts.delete(key)
    else this.texts.set(key, value)
  }

  listKeys(): readonly string[] {
    return [...this.texts.keys()]
  }

  clear(prefix: string): void {
    for (const key of this.listKeys()) if (key.startsWith(prefix)) this.texts.delete(key)
  }
}
