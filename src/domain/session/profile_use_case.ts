import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { type UpdateProfileModel, updateProfile } from '../../cloud/operations/account'
import { getProfile } from '../../cloud/operations/session'
import { AppLogger } from '../../diagnostics/app_logger'
import { KeyedLoader } from '../../kernel/keyed_loader'
import { inApp } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { ProfileModel } from '../../models/account'
import { SecureStore } from '../../platform/secure_store'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'

const storedKey = 'profile_json'

/** Who the signed-in user is. Asked of the cloud once, then remembered until they change it or sign out. */
export class ProfileUseCase {
  static readonly provided = inApp(
    get => new ProfileUseCase(get(CloudProvider), get(SecureStore), get(ClearCacheUseCase)),
  )

  readonly #profile = new BehaviorSubject<ProfileModel | undefined>(undefined)
  /** The sign-in, the flags and the analytics all ask at once. */
  readonly #loader = new KeyedLoader((_: 'profile', signal) => this.#load(signal))

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: SecureStore,
    clearCache: ClearCacheUseCase,
  ) {
    clearCache.register('profile', () => this.clear())
  }

  /** As far as it was read or asked for. */
  get profile(): Value<ProfileModel | undefined> {
    return this.#profile
  }

  async getProfile({ canUseCache = true } = {}): Promise<ProfileModel> {
    const known = canUseCache ? await this.getStoredProfile() : undefined
    return known ?? this.#loader.load('profile', 'again')
  }

  async getStoredProfile(): Promise<ProfileModel | undefined> {
    if (this.#profile.value) return this.#profile.value
    const text = await this.store.read(storedKey)
    if (text === undefined) return undefined
    try {
      this.#profile.next(ProfileModel.parse(JSON.parse(text)))
    } catch (error) {
      AppLogger.e('The stored profile can not be read', error)
      await this.clear()
    }
    return this.#profile.value
  }

  /**
   * The cloud takes all of it at once: what the user hasn't changed stays as it is there, also when the phone knows it
   * otherwise. What the cloud has taken is known at once. Its own word of it follows.
   */
  async updateProfile(changed: Partial<UpdateProfileModel>): Promise<void> {
    const question = { ...getProfile(), ifUnclear: 'repeat' } as const
    const { name = '', lastName = '', mobilePhone = null } = await this.cloud.send(question)
    const whole = { name, lastName, mobilePhone, ...changed }
    await this.cloud.send(updateProfile(whole))
    await this.#keep(ProfileModel.parse({ ...this.#profile.value, ...whole }))
    this.getProfile({ canUseCache: false }).catch(error => AppLogger.d(`No profile after its change: ${error}`))
  }

  async clear(): Promise<void> {
    this.#loader.forget()
    this.#profile.next(undefined)
    await this.store.write(storedKey, undefined)
  }

  async #load(signal: AbortSignal): Promise<ProfileModel> {
    const profile = await this.cloud.send(getProfile(), { signal })
    await this.#keep(profile)
    return profile
  }

  async #keep(profile: ProfileModel): Promise<void> {
    this.#profile.next(profile)
    await this.store.write(storedKey, JSON.stringify(profile))
  }
}
