import { inApp } from '../../kernel/scope'
import { isSealed, seal, unseal } from '../../platform/sealed_text'
import { SecureStore, sessionKey } from '../../platform/secure_store'
import { unixMs } from '../../utils/unix_time'

const keys = {
  accessToken: 'user_token',
  refreshToken: sessionKey,
  accessTokenExpiration: 'access_token_expiration',
  email: 'email',
  password: 'password',
  userId: 'user_id',
  roles: 'roles',
  firstAppOpenDate: 'first_app_open_date',
  /** The user's own cloud, and the region that it belongs to. */
  hostUrl: 'host_url',
  userRegion: 'user_region',
} as const

type Name = keyof typeof keys
type Session = Partial<Record<Name, string | undefined>>

/** What lets somebody into the cloud. A user may have it closed with a key that only the phone's lock gives. */
const guarded = ['accessToken', 'refreshToken', 'password'] as const satisfies readonly Name[]
const isGuarded = (name: Name): boolean => (guarded as readonly Name[]).includes(name)

/** What is stored of the session. Each text is on the phone, or gone from it, when its write has ended. */
export class TokenStorageUseCase {
  static readonly provided = inApp(get => new TokenStorageUseCase(get(SecureStore)))

  /** Serves until the app is closed: nobody is asked again in the middle of something. */
  #key: CryptoKey | undefined
  readonly #writing = new Map<Name, Promise<void>>()
  /** What lets a guest in, who didn't want to be remembered: never stored, and gone when the app is closed. */
  #guest: Session | undefined

  constructor(private readonly store: SecureStore) {}

  /** Undefined as well for what is closed as long as nobody has passed the phone's lock. */
  async read(name: Name): Promise<string | undefined> {
    // Nothing else renews a guest's session: it ends when the token runs out.
    if (name === 'accessToken' && this.#guest) return this.#guest.accessToken
    const text = await this.store.read(keys[name])
    if (text === undefined || !isSealed(text)) return text
    return this.#key && unseal(text, this.#key)
  }

  /** Writes what is given; undefined deletes. */
  async write(session: Session): Promise<void> {
    const names = Object.keys(session) as Name[]
    const isAside = (name: Name) => this.#guest !== undefined && isGuarded(name)
    for (const name of names.filter(isAside)) this.#guest = { ...this.#guest, [name]: session[name] }
    await Promise.all(names.map(name => this.#write(name, async () => (isAside(name) ? undefined : session[name]))))
  }

  /** Whether it takes the phone's lock to take up the session. */
  async isSealed(): Promise<boolean> {
    return isSealed(await this.store.read(keys.refreshToken))
  }

  /** Whether there is a session that can't be taken up yet. */
  async isLocked(): Promise<boolean> {
    return this.#key === undefined && (await this.isSealed())
  }

  /** Whether a guest of an older version has left their access token here: it was stored, but never their password. */
  async isLeftByGuest(): Promise<boolean> {
    const [accessToken, password] = await Promise.all([
      this.store.read(keys.accessToken),
      this.store.read(keys.password),
    ])
    return accessToken !== undefined && password === undefined && !isSealed(accessToken)
  }

  /** Opens what is closed. False when it is another key. */
  async unlock(key: CryptoKey): Promise<boolean> {
    this.#key = key
    const isRight = (await this.read('refreshToken')) !== undefined
    if (!isRight) this.#key = undefined
    return isRight
  }

  /** From then on what is closed with a former key can't be read any more. */
  lock(): void {
    this.#key = undefined
  }

  /** Closes what lets the user in, also of one who wasn't to be remembered; without a key it lies open again. */
  async guardWith(key: CryptoKey | undefined): Promise<void> {
    const [former, guest] = [this.#key, this.#guest]
    this.#key = key
    this.#guest = undefined
    const open = async (name: Name) => {
      const text = guest?.[name] ?? (await this.store.read(keys[name]))
      return text !== undefined && isSealed(text) ? former && unseal(text, former) : text
    }
    await Promise.all(guarded.map(name => this.#write(name, () => open(name))))
  }

  /** Whoever is signed in from now on is a guest, or is remembered. */
  setGuest(isGuest: boolean): void {
    this.#guest = isGuest ? {} : undefined
  }

  get isGuest(): boolean {
    return this.#guest !== undefined
  }

  /** What a guest came in with, for what they do themselves. */
  readOfGuest(name: Name): string | undefined {
    return this.#guest?.[name]
  }

  async getStoredUserId(): Promise<number | undefined> {
    const text = await this.read('userId')
    return text && /^\d+$/.test(text) ? Number(text) : undefined
  }

  async getExpiration(): Promise<number | undefined> {
    const text = await this.read('accessTokenExpiration')
    return text && /^\d+$/.test(text) ? unixMs(Number(text)) : undefined
  }

  /** Closing a text takes time, and it must not come back after its deletion: each waits for the one before. */
  #write(name: Name, textOf: () => Promise<string | undefined>): Promise<void> {
    const write = async () => {
      const text = await textOf()
      const isClosed = text !== undefined && this.#key !== undefined && isGuarded(name)
      await this.store.write(keys[name], isClosed && this.#key ? await seal(text, this.#key) : text)
    }
    const written = (this.#writing.get(name) ?? Promise.resolve()).then(write)
    this.#writing.set(
      name,
      written.catch(() => {}),
    )
    return written
  }
}
