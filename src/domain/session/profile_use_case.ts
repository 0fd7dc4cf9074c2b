import { BehaviorSubject } from 'rxjs'
import { type UpdateProfileModel, updateProfile } from '../../cloud/api_calls/account'
import { getProfile } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { RequestCache } from '../../kernel/request_cache'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { ProfileModel } from '../../models/account'
import { UserFolder } from '../../storage/user_folder'

const storedKey = 'profile_json'

/** The signed-in user's profile, stored in their folder. */
export class ProfileUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new ProfileUseCase(get(CloudProvider), get(UserFolder)))

  readonly #profile = new BehaviorSubject<ProfileModel | undefined>(undefined)
  /** Shares one request between sign-in, feature flags and analytics, which all need the profile at the same time. */
  readonly #loader = new RequestCache((_: 'profile', signal) => this.#load(signal))

  constructor(
    private readonly cloud: CloudProvider,
    private readonly userFolder: Pick<UserFolder, 'current'>,
  ) {
    userFolder.current.subscribe(() => {
      this.#loader.clear()
      this.#profile.next(undefined)
    })
  }

  /** The user's profile. Undefined until it has been read from storage or loaded. */
  get profile(): ObservableValue<ProfileModel | undefined> {
    return this.#profile
  }

  async getProfile({ canUseCache = true } = {}): Promise<ProfileModel> {
    const cached = canUseCache ? await this.getStoredProfile() : undefined
    return cached ?? this.#loader.load('profile', 'again')
  }

  async getStoredProfile(): Promise<ProfileModel | undefined> {
    if (this.#profile.value) return this.#profile.value
    const folder = this.userFolder.current.value
    const text = await folder?.secureStore.read(storedKey)
    if (text === undefined || folder !== this.userFolder.current.value) return undefined
    try {
      this.#profile.next(ProfileModel.parse(JSON.parse(text)))
    } catch (error) {
      AppLogger.e('Failed to read the stored profile', error)
      await folder?.secureStore.write(storedKey, undefined)
    }
    return this.#profile.value
  }

  /**
   * Changes some fields of the profile. The server always replaces the whole profile, so this first loads the current
   * one to keep the other fields. The changed profile is shown at once and then loaded again.
   */
  async updateProfile(changed: Partial<UpdateProfileModel>): Promise<void> {
    const profile = await this.cloud.sendTogether(getProfile().path, async send => {
      const { name = '', lastName = '', mobilePhone = null } = await send(getProfile())
      const merged = { name, lastName, mobilePhone, ...changed }
      await send(updateProfile(merged))
      return merged
    })
    await this.#save(ProfileModel.parse({ ...this.#profile.value, ...profile }))
    // A request from before the change could return the old profile.
    this.#loader
      .load('profile', 'after')
      .catch(error => AppLogger.d(`Failed to reload the profile after a change: ${error}`))
  }

  async #load(signal: AbortSignal): Promise<ProfileModel> {
    const profile = await this.cloud.send(getProfile(), { signal })
    await this.#save(profile)
    return profile
  }

  async #save(profile: ProfileModel): Promise<void> {
    this.#profile.next(profile)
    await this.userFolder.current.value?.secureStore.write(storedKey, JSON.stringify(profile))
  }
}
