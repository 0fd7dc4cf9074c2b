import { CloudProvider } from '../../cloud/cloud_provider'
import { getProfile } from '../../cloud/operations/session'
import { AppLogger } from '../../diagnostics/app_logger'
import { KeyedLoader } from '../../kernel/keyed_loader'
import { inApp } from '../../kernel/scope'
import { ProfileModel } from '../../models/account'
import { SecureStore } from '../../platform/secure_store'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'

const storedKey = 'profile_json'

/** Who the signed-in user is. Asked of the cloud once, then remembered until they change it or sign out. */
export class ProfileUseCase {
  static readonly provided = inApp(
    get => new ProfileUseCase(get(CloudProvider), get(SecureStore), get(ClearCacheUseCase)),
  )

  #profile: ProfileModel | undefined
  /** The sign-in, the flags and the analytics all ask at once. */
  readonly #loader = new KeyedLoader((_: 'profile', signal) => this.#load(signal))

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: SecureStore,
    clearCache: ClearCacheUseCase,
  ) {
    clearCache.register('profile', () => this.clear())
  }

  async getProfile({ canUseCache = true } = {}): Promise<ProfileModel> {
    const known = canUseCache ? await this.getStoredProfile() : undefined
    return known ?? this.#loader.load('profile', 'again')
  }

  async getStoredProfile(): Promise<ProfileModel | undefined> {
    if (this.#profile) return this.#profile
    const text = await this.store.read(storedKey)
    if (text === undefined) return undefined
    try {
      this.#profile = ProfileModel.parse(JSON.parse(text))
    } catch (error) {
      AppLogger.e('The stored profile can not be read', error)
      await this.clear()
    }
    return this.#profile
  }

  async clear(): Promise<void> {
    this.#loader.forget()
    this.#profile = undefined
    await this.store.write(storedKey, undefined)
  }

  async #load(signal: AbortSignal): Promise<ProfileModel> {
    const profile = await this.cloud.send(getProfile(), { signal })
    this.#profile = profile
    await this.store.write(storedKey, JSON.stringify(profile))
    return profile
  }
}
