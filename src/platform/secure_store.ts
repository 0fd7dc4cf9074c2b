import type { DBSchema, IDBPDatabase } from 'idb'
import { reportError } from '../kernel/error_reporting'
import { openDatabase, reuseDatabaseConnection } from './reuse_database_connection'

/** Encrypted storage for secrets and personal data, such as tokens, the remembered password and the user's profile. */
export abstract class SecureStore {
  /** Resolves to the last known text if the stored one can't be read. */
  abstract read(key: string): Promise<string | undefined>
  /**
   * Stores texts, and deletes those that are undefined: all of them or none. Resolves to false if the changes can't be
   * saved, for example because the phone's storage is full. They are only kept in memory then.
   */
  abstract writeAll(texts: Readonly<Record<string, string | undefined>>): Promise<boolean>
  write(key: string, text: string | undefined): Promise<boolean> {
    return this.writeAll({ [key]: text })
  }
  abstract listKeys(): Promise<readonly string[]>
  /** Deletes all texts whose key begins with `prefix`. Rejects if they can't be deleted. */
  abstract clear(prefix: string): Promise<void>
}

/** Key of the refresh token, which may be encrypted with the screen lock: see `isEncryptedText`. */
export const refreshTokenStorageKey = 'refresh_token'

interface EncryptedText {
  readonly iv: Uint8Array<ArrayBuffer>
  readonly data: ArrayBuffer
}

interface SecureSchema extends DBSchema {
  keys: { key: 'main'; value: CryptoKey }
  texts: { key: string; value: EncryptedText }
}

interface Vault {
  readonly db: IDBPDatabase<SecureSchema>
  readonly key: CryptoKey
}

/**
 * Encrypts each text with a key that can't be exported from the browser. If the browser refuses to store or read texts,
 * they stay available until the page is closed.
 */
export class BrowserSecureStore extends SecureStore {
  /**
   * The texts that were read or written since the page was opened, by key. Undefined means deleted. If the database
   * fails later, a text that can't be read isn't taken for a missing one, which would sign the user out.
   */
  readonly #remembered = new Map<string, string | undefined>()
  /** Keys of texts whose last change the browser refused to store. They are stored as soon as another one is. */
  readonly #unsaved = new Set<string>()
  #lastWrite: Promise<unknown> = Promise.resolve()
  readonly #withVault = reuseDatabaseConnection(openVault, { isSmall: true })

  async read(key: string): Promise<string | undefined> {
    if (this.#unsaved.has(key)) return this.#remembered.get(key)
    const lastWrite = this.#lastWrite
    try {
      const text = await this.#withVault(async vault => {
        const stored = await vault.db.get('texts', key)
        return stored && decrypt(stored, vault.key)
      })
      // A write that has started meanwhile remembers its own text.
      if (lastWrite === this.#lastWrite) this.#remembered.set(key, text)
      return text
    } catch (error) {
      reportError(`secure store: reading ${key}`, error)
      return this.#remembered.get(key)
    }
  }

  /**
   * Several writes run one after the other. Otherwise a text that is still being encrypted could be stored after it has
   * been deleted.
   */
  writeAll(texts: Readonly<Record<string, string | undefined>>): Promise<boolean> {
    const write = this.#lastWrite.then(() => this.#writeAll(Object.entries(texts)))
    this.#lastWrite = write
    return write
  }

  async #writeAll(texts: readonly (readonly [string, string | undefined])[]): Promise<boolean> {
    for (const [key, text] of texts) {
      this.#remembered.set(key, text)
      this.#unsaved.add(key)
    }
    try {
      await this.#withVault(async ({ db, key: vaultKey }) => {
        const encrypted = await Promise.all(
          texts.map(async ([key, text]) => ({
            key,
            text: text === undefined ? undefined : await encrypt(text, vaultKey),
          })),
        )
        const transaction = db.transaction('texts', 'readwrite')
        const { store } = transaction
        const changes = encrypted.map(({ key, text }) => (text ? store.put(text, key) : store.delete(key)))
        await Promise.all([...changes, transaction.done])
      })
    } catch (error) {
      reportError(`secure store: writing ${texts.map(([key]) => key).join()}`, error)
      return false
    }
    for (const [key] of texts) this.#unsaved.delete(key)
    const hasSpace = texts.some(([, text]) => text !== undefined)
    if (hasSpace && this.#unsaved.size > 0)
      void this.writeAll(Object.fromEntries([...this.#unsaved].map(key => [key, this.#remembered.get(key)])))
    return true
  }

  listKeys(): Promise<readonly string[]> {
    return this.#withVault(({ db }) => db.getAllKeys('texts'))
  }

  async clear(prefix: string): Promise<void> {
    for (const keys of [this.#remembered, this.#unsaved])
      for (const key of [...keys.keys()]) if (key.startsWith(prefix)) keys.delete(key)
    await this.#withVault(({ db }) => db.delete('texts', IDBKeyRange.bound(prefix, `${prefix}\uffff`)))
  }
}

async function encrypt(text: string, key: CryptoKey): Promise<EncryptedText> {
  const iv = crypto.getRandomValues(new Uint8Array(12))
  return { iv, data: await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text)) }
}

async function decrypt({ iv, data }: EncryptedText, key: CryptoKey): Promise<string> {
  return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, data))
}

async function openVault(): Promise<Vault> {
  const db = await openDatabase<SecureSchema>('secure', 1, created => {
    created.createObjectStore('keys')
    created.createObjectStore('texts')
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
