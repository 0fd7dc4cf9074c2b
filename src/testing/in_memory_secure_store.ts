import { SecureStore } from '../platform/secure_store'

/** Replaces the secure store in tests. Tests can read the stored content in `texts`. */
export class InMemorySecureStore extends SecureStore {
  readonly texts = new Map<string, string>()
  /** Simulates that the phone's storage is full: existing texts stay, and can be deleted. */
  isFull = false

  async read(key: string) {
    return this.texts.get(key)
  }

  async write(key: string, text: string | undefined) {
    if (text === undefined) this.texts.delete(key)
    else if (this.isFull) return false
    else this.texts.set(key, text)
    return true
  }
}
