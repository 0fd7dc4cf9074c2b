import type { ApiCall } from '../../cloud/api_call'
import {
  acceptShare,
  getShareInvites,
  getSharingStates,
  refuseMultipleShares,
  refuseShare,
  setAccessRights,
  unshareMultiple,
} from '../../cloud/api_calls/sharing'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { CameraModel } from '../../models/camera/camera_model'
import type { AccessRightsType } from '../../models/camera/device_access_rights'
import type { SharingStateModel } from '../../models/camera/sharing_state_model'
import { PreferenceStore } from '../../storage/preference_store'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { cachedDeviceSharingStates, isSameSharedDevice } from './sharing_states'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  devices: get(LocalCamerasUseCase),
  tokens: get(TokenStorageUseCase),
  analytics: get(AnalyticsUseCase),
  preferences: get(PreferenceStore),
})

/**
 * Shares the user's devices with others, and accepts or refuses devices that others share. If the server refuses a
 * change, the method rejects and the data in the app stays as it is.
 */
export class CameraSharingUseCase {
  static readonly provided = provideWhileSignedIn(get => new CameraSharingUseCase(dependenciesOf(get)))

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Devices that others have offered to share with the user. */
  getShareInvites(): Promise<readonly CameraModel[]> {
    return this.#send('share camera', getShareInvites())
  }

  /** The people who have access to each of the user's shared devices. */
  getSharingStates(): Promise<readonly SharingStateModel[]> {
    return this.#send('get sharing states', getSharingStates())
  }

  /**
   * Gives people access to devices, or changes the access rights that they have. `rights` contains the new rights by
   * device ID.
   */
  async setAccessRights(rights: ReadonlyMap<string, AccessRightsType>, emails: readonly string[]): Promise<void> {
    await this.#send('set access rights', setAccessRights(emails, rights))
    this.#changeSharedWith([...rights.keys()], current => [...new Set([...current, ...emails])])
  }

  async unshareDevices(emails: readonly string[], ids: readonly string[]): Promise<void> {
    await this.#send('remove shared camera', unshareMultiple(ids, emails))
    this.#changeSharedWith(ids, current => current.filter(email => !emails.includes(email)))
    const devices = ids.flatMap(id => this.services.devices.cameras.find(id) ?? [])
    this.services.preferences.change(cachedDeviceSharingStates, states =>
      states?.map(state =>
        devices.some(device => isSameSharedDevice(state, device))
          ? { ...state, userSharedDevices: state.userSharedDevices.filter(({ email }) => !emails.includes(email)) }
          : state,
      ),
    )
  }

  /** Accepts a share offer. Refresh the device afterwards, to add it to the app's device list. */
  async acceptShare(id: string): Promise<void> {
    await this.#send('accept sharing camera', acceptShare(id))
    void this.services.analytics.updateUserProperties()
  }

  /** Refuses a share offer, or removes a shared device that was accepted before. */
  async refuseShare(id: string): Promise<void> {
    await this.#send('refuse sharing camera', refuseShare(id))
    this.#removeFromList([id])
  }

  async refuseAllShares(ids: readonly string[]): Promise<void> {
    const email = (await this.services.tokens.read('email')) ?? ''
    await this.#send('refuse sharing cameras', refuseMultipleShares([email], ids))
    this.#removeFromList(ids)
  }

  #removeFromList(ids: readonly string[]): void {
    this.services.devices.cameras.remove(...ids.filter(id => this.services.devices.cameras.find(id)))
    void this.services.analytics.updateUserProperties()
  }

  #changeSharedWith(ids: readonly string[], change: (emails: readonly string[]) => readonly string[]): void {
    this.services.devices.cameras.changeAll(ids, ({ sharedWith: current }) => {
      const sharedWith = change(current)
      return { sharedWith, sharedWithCount: sharedWith.length }
    })
  }

  async #send<T>(action: string, operation: ApiCall<T>): Promise<T> {
    try {
      return await this.services.cloud.send(operation)
    } catch (error) {
      AppLogger.d(`Failed to ${action} ${AppFailure.from(error).code ?? 'error'} ${error}`)
      throw error
    }
  }
}
