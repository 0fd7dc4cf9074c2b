import { BehaviorSubject } from 'rxjs'
import { type UpdateProfileModel, updateProfile } from '../../cloud/api_calls/account'
import { getProfile } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import { ProfileModel } from '../../models/account'
import { UserFolder } from '../../storage/user_folder'

const storedKey = 'profile_json'

/** The signed-in user's profile, stored in their folder. */
export class ProfileUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new ProfileUseCase(get(CloudProvider), get(UserFolder)))

  readonly #profile = new BehaviorSubject<ProfileModel | undefined>(undefined)
  /** Updates the profile. Sign-in, feature flags and analytics share one request, since they need it at the same time. */
  readonly request = new ServerData(signal => this.#load(signal), {
    onError: failure => AppLogger.d(`Failed to load the profile: ${failure}`),
  })

  constructor(
    private readonly cloud: CloudProvider,
    private readonly userFolder: Pick<UserFolder, 'current'>,
  ) {
    userFolder.current.subscribe(() => {
      this.request.clear()
      this.#profile.next(undefined)
    })
  }

  /** The user's profile. Undefined until it has been read from storage or loaded. */
  get profile(): ObservableValue<ProfileModel | undefined> {
    return this.#profile
  }

  /** Returns the stored profile, or loads it if there is none. */
  async getProfile(): Promise<ProfileModel> {
    const stored = await this.getStoredProfile()
    if (stored) return stored
    const result = await this.request.load()
    if (result.status === 'failed') throw result.error
    return result.data
  }

  async getStoredProfile(): Promise<ProfileModel | undefined> {
    if (this.#profile.value) return this.#profile.value
    const folder = this.userFolder.current.value
    const text = await folder?.secureStore.read(storedKey)
    if (text === undefined || folder !== this.userFolder.current.value) return undefined
    try {
      // The server's response may have arrived first.
      if (!this.#profile.value) this.#profile.next(ProfileModel.parse(JSON.parse(text)))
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
    void this.request.reload()
  }

  /** Shows the stored profile until the response arrives. */
  async #load(signal: AbortSignal): Promise<ProfileModel> {
    this.getStoredProfile().catch(error => AppLogger.d(`Failed to read the stored profile: ${error}`))
    const profile = await this.cloud.send(getProfile(), { signal })
    signal.throwIfAborted()
    // Doesn't wait until the profile is stored. Otherwise, an earlier error would show above it for a moment.
    this.#save(profile).catch(error => AppLogger.e('Failed to store the profile', error))
    return profile
  }

  async #save(profile: ProfileModel): Promise<void> {
    this.#profile.next(profile)
    await this.userFolder.current.value?.secureStore.write(storedKey, JSON.stringify(profile))
  }
}
