import { SecureStore } from '../platform/secure_store'

/** Replaces the secure store in tests. Tests can read the stored content in `texts`. */
export class InMemorySecureStore extends SecureStore {
  readonly texts = new Map<string, string>()
  async read(key: string) {
    return this.texts.get(key)
  }
  async write(key: string, text: string | undefined) {
    if (text === undefined) this.texts.delete(key)
    else this.texts.set(key, text)
  }
}
