import { provideWhileAppIsOpen } from '../../kernel/scope'
import { refreshTokenStorageKey, SecureStore } from '../../platform/secure_store'
import { decryptText, encryptText, isEncryptedText } from '../../platform/text_encryption'
import { convertTimestampToMs } from '../../utils/unix_time'

const keys = {
  accessToken: 'user_token',
  refreshToken: refreshTokenStorageKey,
  accessTokenExpiration: 'access_token_expiration',
  email: 'email',
  password: 'password',
  userId: 'user_id',
  roles: 'roles',
  firstAppOpenDate: 'first_app_open_date',
  /** The address of the server for the user's region. */
  hostUrl: 'host_url',
  userRegion: 'user_region',
} as const

type Name = keyof typeof keys
type Session = Partial<Record<Name, string | undefined>>

/** The credentials. With biometric unlocking, they are encrypted with a key from the phone's screen lock. */
const credentials = ['accessToken', 'refreshToken', 'password'] as const satisfies readonly Name[]
const isCredential = (name: Name): boolean => (credentials as readonly Name[]).includes(name)

/** Stores the session on the phone. `write` resolves when the values are stored or deleted. */
export class TokenStorageUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new TokenStorageUseCase(get(SecureStore)))

  /**
   * The key that decrypts the credentials. The phone returns it when the user unlocks the app. It's kept in memory
   * afterwards, so that the user has to do this only once per start.
   */
  #key: CryptoKey | undefined
  readonly #writing = new Map<Name, Promise<unknown>>()
  /**
   * The credentials of a guest: a user who signed in without "Remember me". Kept in memory only, so they are gone when
   * the app is closed.
   */
  #guest: Session | undefined

  constructor(private readonly secureStore: SecureStore) {}

  /**
   * Reads a stored value. Returns undefined if there is none, or if the user has to unlock the app first, because the
   * value is encrypted.
   */
  async read(name: Name): Promise<string | undefined> {
    // For a guest (a user without "Remember me"), return only the access token, not the refresh token or password. A
    // guest's session isn't renewed; it ends when the token expires.
    if (name === 'accessToken' && this.#guest) return this.#guest.accessToken
    const text = await this.secureStore.read(keys[name])
    if (text === undefined || !isEncryptedText(text)) return text
    return this.#key && decryptText(text, this.#key)
  }

  /** Writes the given values. Undefined deletes a value. */
  async write(session: Session): Promise<void> {
    const names = Object.keys(session) as Name[]
    const isKeptInMemory = (name: Name) => this.#guest !== undefined && isCredential(name)
    for (const name of names.filter(isKeptInMemory)) this.#guest = { ...this.#guest, [name]: session[name] }
    await Promise.all(
      names.map(name => this.#write(name, async () => (isKeptInMemory(name) ? undefined : session[name]))),
    )
  }

  /** Whether the stored session is encrypted, so that the user has to unlock it at the next start. */
  async isEncrypted(): Promise<boolean> {
    return isEncryptedText(await this.secureStore.read(keys.refreshToken))
  }

  /** Whether there is a stored session, encrypted or not. */
  async hasSession(): Promise<boolean> {
    return (await this.secureStore.read(keys.refreshToken)) !== undefined
  }

  /** Whether there is a stored session that can be restored without unlocking it. A guest's session isn't stored. */
  async hasRememberedSession(): Promise<boolean> {
    const [refreshToken, password] = await Promise.all([this.read('refreshToken'), this.read('password')])
    return refreshToken !== undefined && password !== undefined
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
    const previousTexts = new Map<Name, string | undefined>()
    const readDecrypted = async (name: Name) => {
      const stored = await this.secureStore.read(keys[name])
      previousTexts.set(name, stored)
      const text = guest?.[name] ?? stored
      return text !== undefined && isEncryptedText(text) ? previousKey && decryptText(text, previousKey) : text
    }
    const areStored = await Promise.all(credentials.map(name => this.#write(name, () => readDecrypted(name))))
    if (!areStored.includes(false)) return true
    this.#key = previousKey
    this.#guest = guest
    await Promise.all([...previousTexts].map(([name, text]) => this.secureStore.write(keys[name], text)))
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
   * Writes a value after the previous write of the same value has ended. Encryption takes time, so a value that was
   * deleted meanwhile could otherwise be stored again. Resolves to false if the phone can't store the value.
   */
  #write(name: Name, textOf: () => Promise<string | undefined>): Promise<boolean> {
    const write = async () => {
      const text = await textOf()
      const shouldEncrypt = text !== undefined && this.#key !== undefined && isCredential(name)
      return this.secureStore.write(keys[name], shouldEncrypt && this.#key ? await encryptText(text, this.#key) : text)
    }
    const result = (this.#writing.get(name) ?? Promise.resolve()).then(write)
    this.#writing.set(
      name,
      result.catch(() => {}),
    )
    return result
  }
}
