import { SecureStore } from '../platform/secure_store'

/** Replaces the secure store in tests. Tests can read the stored content in `texts`. */
export class InMemorySecureStore extends SecureStore {
  readonly texts = new Map<string, string>()
  /** Simulates that the phone's storage is full: existing texts stay, and can be deleted. */
  isFull = false

  async read(key: string) {
    return this.texts.get(key)
  }

  async writeAll(texts: Readonly<Record<string, string | undefined>>) {
    const changes = Object.entries(texts)
    if (this.isFull && changes.some(([, text]) => text !== undefined)) return false
    for (const [key, text] of changes) {
      if (text === undefined) this.texts.delete(key)
      else this.texts.set(key, text)
    }
    return true
  }

  async listKeys() {
    return [...this.texts.keys()]
  }

  async clear(prefix: string) {
    for (const key of this.texts.keys()) if (key.startsWith(prefix)) this.texts.delete(key)
  }
}
