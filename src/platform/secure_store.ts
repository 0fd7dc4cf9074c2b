import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import { Subject } from 'rxjs'
import { reportError } from '../kernel/error_reporting'
import { detectLostConnection, reuseDatabaseConnection } from './reuse_database_connection'

/** Encrypted storage for secrets and personal data, such as tokens, the remembered password and the user's profile. */
export abstract class SecureStore {
  /** Emits the key of each text after it has been written or deleted. */
  readonly written = new Subject<string>()
  abstract read(key: string): Promise<string | undefined>
  /**
   * Stores a text, or deletes it if `text` is undefined. Resolves to false if the change can't be saved, for example
   * because the phone's storage is full. It's only kept in memory then.
   */
  abstract write(key: string, text: string | undefined): Promise<boolean>
}

/** Key of the refresh token, which may be encrypted with the screen lock: see `isEncryptedText`. */
export const refreshTokenStorageKey = 'refresh_token'

interface SecureSchema extends DBSchema {
  keys: { key: 'main'; value: CryptoKey }
  texts: { key: string; value: { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer } }
}

interface Vault {
  readonly db: IDBPDatabase<SecureSchema>
  readonly key: CryptoKey
}

/**
 * An old phone may need many seconds to open a database while the app starts. This one contains the session: without
 * it, the user would have to sign in again.
 */
const openingTimeoutMs = 15_000

/**
 * Encrypts each text with a key that can't be exported from the browser. If the browser refuses to store texts, they
 * stay in memory until the page is closed.
 */
export class BrowserSecureStore extends SecureStore {
  /**
   * Changes that the browser refused to store, by key: the new text, or undefined for a deletion. They are lost when
   * the page is closed.
   */
  readonly #unsaved = new Map<string, string | undefined>()
  readonly #writing = new Map<string, Promise<boolean>>()
  readonly #open = reuseDatabaseConnection(openVault, openingTimeoutMs)

  async read(key: string): Promise<string | undefined> {
    if (this.#unsaved.has(key)) return this.#unsaved.get(key)
    try {
      const vault = await this.#open()
      const stored = await vault.db.get('texts', key)
      if (!stored) return undefined
      const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: stored.iv }, vault.key, stored.data)
      return new TextDecoder().decode(plain)
    } catch (error) {
      reportError(`secure store: reading ${key}`, error)
      return undefined
    }
  }

  /**
   * Several writes to the same key run one after the other. Otherwise a text that is still being encrypted could be
   * stored after it has been deleted.
   */
  write(key: string, text: string | undefined): Promise<boolean> {
    const write = (this.#writing.get(key) ?? Promise.resolve()).then(() => this.#write(key, text))
    this.#writing.set(key, write)
    return write
  }

  async #write(key: string, text: string | undefined): Promise<boolean> {
    try {
      const vault = await this.#open()
      if (text === undefined) {
        await vault.db.delete('texts', key)
      } else {
        const iv = crypto.getRandomValues(new Uint8Array(12))
        const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, vault.key, new TextEncoder().encode(text))
        await vault.db.put('texts', { iv, data }, key)
      }
      this.#unsaved.delete(key)
    } catch (error) {
      reportError(`secure store: writing ${key}`, error)
      this.#unsaved.set(key, text)
    }
    this.written.next(key)
    return !this.#unsaved.has(key)
  }
}

async function openVault(onLost: () => void): Promise<Vault> {
  const db = await openDB<SecureSchema>('secure', 1, {
    upgrade(db) {
      db.createObjectStore('keys')
      db.createObjectStore('texts')
    },
    ...detectLostConnection(onLost),
  })
  const existing = await db.get('keys', 'main')
  if (existing) return { db, key: existing }
  const created = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  // Another window may have stored a key in the meantime: use that one.
  const write = db.transaction('keys', 'readwrite')
  const key = (await write.store.get('main')) ?? created
  await Promise.all([write.store.put(key, 'main'), write.done])
  return { db, key }
}
