import { SecureStore } from '../platform/secure_store'

/** Secure store for tests, whose content they can read. */
export class MemoryStore extends SecureStore {
  readonly texts = new Map<string, string>()
  async read(key: string) {
    return this.texts.get(key)
  }
  async write(key: string, text: string | undefined) {
    if (text === undefined) this.texts.delete(key)
    else this.texts.set(key, text)
  }
}
