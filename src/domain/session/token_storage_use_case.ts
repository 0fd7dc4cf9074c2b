import { inApp } from '../../kernel/scope'
import { SecureStore } from '../../platform/secure_store'
import { unixMs } from '../../utils/unix_time'

const keys = {
  accessToken: 'user_token',
  refreshToken: 'refresh_token',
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

type Session = Partial<Record<keyof typeof keys, string | undefined>>

/** What is stored of the session. Each text is on the phone, or gone from it, when its write has ended. */
export class TokenStorageUseCase {
  static readonly provided = inApp(get => new TokenStorageUseCase(get(SecureStore)))

  constructor(private readonly store: SecureStore) {}

  read(name: keyof typeof keys): Promise<string | undefined> {
    return this.store.read(keys[name])
  }

  /** Writes what is given; undefined deletes. */
  async write(session: Session): Promise<void> {
    const names = Object.keys(session) as (keyof typeof keys)[]
    await Promise.all(names.map(name => this.store.write(keys[name], session[name])))
  }

  async getStoredUserId(): Promise<number | undefined> {
    const text = await this.read('userId')
    return text && /^\d+$/.test(text) ? Number(text) : undefined
  }

  async getExpiration(): Promise<number | undefined> {
    const text = await this.read('accessTokenExpiration')
    return text && /^\d+$/.test(text) ? unixMs(Number(text)) : undefined
  }
}
