import { provideWhileAppIsOpen } from '../../kernel/scope'
import { refreshTokenStorageKey } from '../../platform/secure_store'
import { decryptText, encryptText, isEncryptedText } from '../../platform/text_encryption'
import { UserFolder } from '../../storage/user_folder'
import { convertTimestampToMs } from '../../utils/unix_time'

const keys = {
  accessToken: 'user_token',
  refreshToken: refreshTokenStorageKey,
  accessTokenExpiration: 'access_token_expiration',
  password: 'password',
  /** Set if the user has changed their password on this phone since it got its tokens. */
  hasNewPassword: 'has_new_password',
  userId: 'user_id',
  roles: 'roles',
  /** The address of the server for the user's region. */
  hostUrl: 'host_url',
  userRegion: 'user_region',
} as const

/** Key of a date in the `SecureStore`. It's independent of the user. */
export const firstAppOpenDateKey = 'first_app_open_date'

type Name = keyof typeof keys
type Session = Partial<Record<Name, string | undefined>>

/** The credentials. With biometric unlocking, they are encrypted with a key from the phone's screen lock. */
const credentials = ['accessToken', 'refreshToken', 'password'] as const satisfies readonly Name[]
const isCredential = (name: Name): boolean => (credentials as readonly Name[]).includes(name)

/**
 * Stores the session in the user's folder. `write` resolves when the values are stored or deleted. While nobody is signed
 * in, nothing is stored.
 */
export class TokenStorageUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new TokenStorageUseCase(get(UserFolder)))

  /**
   * The key that decrypts the credentials. The phone returns it when the user unlocks the app. It's kept in memory
   * afterwards, so that the user has to do this only once per start.
   */
  #key: CryptoKey | undefined
  #lastWrite: Promise<unknown> = Promise.resolve()
  /**
   * The credentials of a guest: a user who signed in without "Remember me". Kept in memory only, so they are gone when
   * the app is closed.
   */
  #guest: Session | undefined

  constructor(private readonly userFolder: Pick<UserFolder, 'current' | 'readEmail'>) {
    userFolder.current.subscribe(() => {
      this.#key = undefined
      this.#guest = undefined
    })
  }

  /**
   * Reads a stored value. Returns undefined if there is none, or if the user has to unlock the app first, because the
   * value is encrypted.
   */
  async read(name: Name | 'email'): Promise<string | undefined> {
    if (name === 'email') return this.userFolder.readEmail()
    // For a guest (a user without "Remember me"), return only the access token, not the refresh token or password. A
    // guest's session isn't renewed; it ends when the token expires.
    if (name === 'accessToken' && this.#guest) return this.#guest.accessToken
    const text = await this.#readStored(name)
    if (text === undefined || !isEncryptedText(text)) return text
    return this.#key && decryptText(text, this.#key)
  }

  /** Writes the given values. Undefined deletes a value. */
  async write(session: Session): Promise<void> {
    if (this.#guest) {
      const texts = Object.entries(session) as readonly (readonly [Name, string | undefined])[]
      this.#guest = { ...this.#guest, ...Object.fromEntries(texts.filter(([name]) => isCredential(name))) }
      const stored = texts.map(([name, text]) => [name, isCredential(name) ? undefined : text])
      await this.#write(async () => Object.fromEntries(stored))
    } else await this.#write(async () => session)
  }

  /** Whether the stored session is encrypted, so that the user has to unlock it at the next start. */
  async isEncrypted(): Promise<boolean> {
    return isEncryptedText(await this.#readStored('refreshToken'))
  }

  /** Whether there is a stored session, encrypted or not. */
  async hasSession(): Promise<boolean> {
    return (await this.#readStored('refreshToken')) !== undefined
  }

  /** Whether there is a stored session that the user has to unlock first. */
  async isLocked(): Promise<boolean> {
    return this.#key === undefined && (await this.isEncrypted())
  }

  /** Makes encrypted values readable. Resolves to false if the key doesn't fit. */
  async unlock(key: CryptoKey): Promise<boolean> {
    this.#key = key
    const isCorrect = (await this.read('refreshToken')) !== undefined
    if (!isCorrect) this.#key = undefined
    return isCorrect
  }

  /** Discards the key: encrypted values can't be read any more. */
  lock(): void {
    this.#key = undefined
  }

  /**
   * Encrypts the stored credentials with this key. If the key is undefined, decrypts them. A guest's credentials, which
   * were only kept in memory, are stored from then on. Resolves to false and changes nothing if the phone can't store
   * the credentials, for example because its storage is full.
   */
  async encryptWith(key: CryptoKey | undefined): Promise<boolean> {
    const [previousKey, guest] = [this.#key, this.#guest]
    this.#key = key
    this.#guest = undefined
    let previousTexts: Session = {}
    const readDecrypted = async () => {
      previousTexts = await mapCredentials(name => this.#readStored(name))
      return mapCredentials(async name => {
        const text = guest?.[name] ?? previousTexts[name]
        return text !== undefined && isEncryptedText(text) ? previousKey && decryptText(text, previousKey) : text
      })
    }
    if (await this.#write(readDecrypted)) return true
    this.#key = previousKey
    this.#guest = guest
    await this.#write(async () => previousTexts)
    return false
  }

  /** Sets whether the next user who signs in is a guest. Also discards the credentials of the previous guest. */
  setGuest(isGuest: boolean): void {
    this.#guest = isGuest ? {} : undefined
  }

  get isGuest(): boolean {
    return this.#guest !== undefined
  }

  /**
   * Returns the refresh token or the password of a guest (a user without "Remember me"). `read` doesn't return these,
   * so that a guest's session isn't renewed. Only use them when the user changes their password or deletes their
   * account.
   */
  readGuestCredential(name: Name): string | undefined {
    return this.#guest?.[name]
  }

  async getStoredUserId(): Promise<number | undefined> {
    const text = await this.read('userId')
    return text && /^\d+$/.test(text) ? Number(text) : undefined
  }

  async getExpiration(): Promise<number | undefined> {
    const text = await this.read('accessTokenExpiration')
    return text && /^\d+$/.test(text) ? convertTimestampToMs(Number(text)) : undefined
  }

  /**
   * Writes values after the previous write has ended. Encryption takes time, so a value that was deleted meanwhile could
   * otherwise be stored again. Resolves to false if the phone can't store the values.
   */
  #write(readSession: () => Promise<Session>): Promise<boolean> {
    const texts = this.userFolder.current.value?.secureStore
    const key = this.#key
    const write = async () => {
      const entries = Object.entries(await readSession()) as readonly (readonly [Name, string | undefined])[]
      const encrypted = entries.map(async ([name, text]) => {
        const isPlain = text === undefined || !key || !isCredential(name) || isEncryptedText(text)
        return [keys[name], isPlain ? text : await encryptText(text, key)]
      })
      return texts?.writeAll(Object.fromEntries(await Promise.all(encrypted))) ?? false
    }
    const result = this.#lastWrite.then(write)
    this.#lastWrite = result.catch(() => {})
    return result
  }

  async #readStored(name: Name): Promise<string | undefined> {
    return this.userFolder.current.value?.secureStore.read(keys[name])
  }
}

const mapCredentials = async (textOf: (name: Name) => Promise<string | undefined>): Promise<Session> =>
  Object.fromEntries(await Promise.all(credentials.map(async name => [name, await textOf(name)])))
