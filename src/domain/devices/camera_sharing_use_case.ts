import { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import {
  acceptShare,
  getShareInvites,
  getSharingStates,
  refuseMultipleShares,
  refuseShare,
  setAccessRights,
  unshareMultiple,
} from '../../cloud/operations/sharing'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { AccessRightsType } from '../../models/camera/access_rights'
import type { CameraModel } from '../../models/camera/camera_model'
import type { SharingStateModel } from '../../models/camera/sharing_state_model'
import { Choices } from '../../storage/choices'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { LocalCamerasUseCase } from './local_cameras_use_case'
import { isStateOf, sharingStates } from './sharing_states'

/**
 * Sharing devices with others, and what others share with the user. What the cloud has taken shows everywhere at once;
 * what it refuses fails, and changes nothing.
 */
export class CameraSharingUseCase {
  static readonly provided = inHome(
    get =>
      new CameraSharingUseCase(
        get(CloudProvider),
        get(LocalCamerasUseCase),
        get(TokenStorageUseCase),
        get(AnalyticsUseCase),
        get(Choices),
      ),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
    private readonly tokens: TokenStorageUseCase,
    private readonly analytics: AnalyticsUseCase,
    private readonly choices: Choices,
  ) {}

  /** Devices that wait for the user's answer. */
  getShareInvites(): Promise<readonly CameraModel[]> {
    return this.#send('share camera', getShareInvites())
  }

  /** With whom the user shares which devices. */
  getSharingStates(): Promise<readonly SharingStateModel[]> {
    return this.#send('get sharing states', getSharingStates())
  }

  /** Shares devices with all these people, or changes what they may do. */
  async setAccessRights(rights: ReadonlyMap<string, AccessRightsType>, emails: readonly string[]): Promise<void> {
    await this.#send('set access rights', setAccessRights(emails, rights))
    this.#changeSharedWith([...rights.keys()], known => [...new Set([...known, ...emails])])
  }

  async unshareDevices(emails: readonly string[], ids: readonly string[]): Promise<void> {
    await this.#send('remove shared camera', unshareMultiple(ids, emails))
    this.#changeSharedWith(ids, known => known.filter(email => !emails.includes(email)))
    const devices = ids.flatMap(id => this.local.cameras.find(id) ?? [])
    this.choices.change(sharingStates, states =>
      states?.map(state =>
        devices.some(device => isStateOf(state, device))
          ? { ...state, userSharedDevices: state.userSharedDevices.filter(({ email }) => !emails.includes(email)) }
          : state,
      ),
    )
  }

  /** From then on the device is in the user's list, which has yet to be told of it. */
  async acceptShare(id: string): Promise<void> {
    await this.#send('accept sharing camera', acceptShare(id))
    void this.analytics.updateUserProperties()
  }

  /** Turns an offer down, or gives up a device that was accepted. */
  async refuseShare(id: string): Promise<void> {
    await this.#send('refuse sharing camera', refuseShare(id))
    this.#forget([id])
  }

  async refuseAllShares(ids: readonly string[]): Promise<void> {
    const email = (await this.tokens.read('email')) ?? ''
    await this.#send('refuse sharing cameras', refuseMultipleShares([email], ids))
    this.#forget(ids)
  }

  #forget(ids: readonly string[]): void {
    for (const id of ids) if (this.local.cameras.find(id)) this.local.cameras.remove(id)
    void this.analytics.updateUserProperties()
  }

  #changeSharedWith(ids: readonly string[], change: (emails: readonly string[]) => readonly string[]): void {
    for (const id of ids) {
      this.local.cameras.change(id, ({ sharedWith: known }) => {
        const sharedWith = change(known)
        return { sharedWith, sharedWithCount: sharedWith.length }
      })
    }
  }

  async #send<T>(what: string, operation: Operation<T>): Promise<T> {
    try {
      return await this.cloud.send(operation)
    } catch (error) {
      AppLogger.d(`Failed to ${what} ${AppFailure.from(error).code ?? 'error'} ${error}`)
      throw error
    }
  }
}
