import { AppLogger } from '../diagnostics/app_logger'
import { ProfileModel } from '../models/account'
import type { SecureStore } from '../platform/secure_store'
import type { CloudProvider } from './cloud_provider'
import { getProfile } from './operations/account'

const storedKey = 'profile_json'

/** Who the signed-in user is. Asked of the cloud once, then remembered until they change it or sign out. */
export class ProfileUseCase {
  #profile: ProfileModel | undefined

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: SecureStore,
  ) {}

  async getProfile({ canUseCache = true } = {}): Promise<ProfileModel> {
    const known = canUseCache ? await this.getStoredProfile() : undefined
    if (known) return known
    const profile = await this.cloud.send(getProfile())
    this.#profile = profile
    await this.store.write(storedKey, JSON.stringify(profile))
    return profile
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
    this.#profile = undefined
    await this.store.write(storedKey, undefined)
  }
}
