import { AppLogger } from '../../diagnostics/app_logger'
import { CameraSharingUseCase } from '../../domain/devices/camera_sharing_use_case'
import { cachedDeviceSharingStates, isSameSharedDevice } from '../../domain/devices/sharing_states'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { AccessRightsType } from '../../models/camera/device_access_rights'
import type { SharingStateModel } from '../../models/camera/sharing_state_model'
import { PreferenceStore } from '../../storage/preference_store'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'

const reloadLimitMs = 2000

/** A person that a device is shared with. */
export interface SharedCameraEmailModel {
  readonly email: string
  /** Whether the person has accepted the invitation. Undefined until the server's list has loaded. */
  readonly isAccepted: boolean | undefined
  readonly accessRights: AccessRightsType
}

export type AccessRightsByEmail = ReadonlyMap<string, AccessRightsType>
/** Changed rights that aren't saved yet, by device ID. */
export type UnsavedAccessRights = ReadonlyMap<string, AccessRightsByEmail>

type Camera = Pick<AppCameraModel, 'id' | 'cloudId' | 'sharedWith'>

/**
 * Returns the people that a device is shared with. Until the server's list of shared devices has loaded, uses the email
 * addresses in the device's own data.
 */
export function getPeopleWithDeviceAccess(
  { id, cloudId, sharedWith }: Camera,
  states: readonly SharingStateModel[] | undefined,
): readonly SharedCameraEmailModel[] {
  if (!states) return sharedWith.map(email => ({ email, isAccepted: undefined, accessRights: 'viewOnly' }))
  return states.find(state => isSameSharedDevice(state, { id, cloudId }))?.userSharedDevices ?? []
}

/**
 * Returns the changes that still need to be saved. Leaves out people who already have the chosen rights. Also leaves
 * out people who no longer have the device, since saving their rights would invite them again.
 */
export function getAccessRightsToSave(
  pending: UnsavedAccessRights,
  cameras: readonly Camera[],
  states: readonly SharingStateModel[] | undefined,
): UnsavedAccessRights {
  const unsaved = new Map<string, AccessRightsByEmail>()
  for (const camera of cameras) {
    const people = getPeopleWithDeviceAccess(camera, states)
    const rights = [...(pending.get(camera.id) ?? [])].filter(([email, chosen]) =>
      people.some(person => person.email === email && person.accessRights !== chosen),
    )
    if (rights.length > 0) unsaved.set(camera.id, new Map(rights))
  }
  return unsaved
}

/** Manages the people who can see the user's devices, and their rights. */
export class SharedAccessBloc {
  static readonly provided = provideWhileSignedIn(
    get => new SharedAccessBloc(get(CameraSharingUseCase), get(PreferenceStore)),
  )

  /** Updates the server's list of all shared devices, which is in `states`. */
  readonly request = new ServerData(signal => this.#loadStates(signal))

  constructor(
    private readonly sharing: Pick<CameraSharingUseCase, 'getSharingStates' | 'setAccessRights' | 'unshareDevices'>,
    private readonly preferences: PreferenceStore,
  ) {}

  /** The server's list of all shared devices. Undefined until it has loaded once. */
  get states(): ObservableValue<readonly SharingStateModel[] | undefined> {
    return this.preferences.of(cachedDeviceSharingStates)
  }

  /**
   * Shares devices with people, or changes their access rights. Skips people who already have the chosen rights.
   * Rejects if the server refuses.
   */
  async shareWithUsers(cameras: readonly Camera[], choice: AccessRightsByEmail): Promise<void> {
    try {
      for (const rights of AccessRightsType.members.toReversed()) {
        const devices = new Map<string, AccessRightsType>()
        const emails = new Set<string>()
        for (const [email, chosen] of choice) {
          for (const camera of chosen === rights ? cameras : []) {
            const person = getPeopleWithDeviceAccess(camera, this.states.value).find(each => each.email === email)
            // The person may have removed the device since the list was loaded. So check the device's own data, which
            // is newer.
            const isStillShared = camera.sharedWith.includes(email)
            if (isStillShared && person?.isAccepted !== undefined && person.accessRights === rights) continue
            emails.add(email)
            devices.set(camera.id, rights)
          }
        }
        if (emails.size > 0) await this.sharing.setAccessRights(devices, [...emails])
      }
    } finally {
      // On a slow connection, don't keep the user waiting for the updated list.
      await waitForResultOrTimeout(this.request.reload(), reloadLimitMs)
    }
  }

  /** Stops sharing a device with a person. The person disappears from the list before it is reloaded. */
  async unshare({ id }: Pick<Camera, 'id'>, email: string): Promise<void> {
    await this.sharing.unshareDevices([email], [id])
    void this.request.reload()
  }

  dispose(): void {
    this.request.dispose()
  }

  /**
   * Saves the rights of each device. If one fails, continues with the others and then rejects with the first error.
   * Also rejects if a person no longer has the device.
   */
  async saveAccessRights(pending: UnsavedAccessRights, cameras: readonly Camera[]): Promise<void> {
    const failures: unknown[] = []
    // Another phone may have removed a person since the list was loaded. Saving their rights would invite them again.
    const loaded = await this.request.reload()
    if (loaded.status === 'failed') throw loaded.error
    const states = loaded.data
    for (const camera of cameras) {
      const people = getPeopleWithDeviceAccess(camera, states).map(({ email }) => email)
      const chosen = [...(pending.get(camera.id)?.keys() ?? [])]
      if (chosen.some(email => !people.includes(email))) failures.push(new AppFailure('refused', 'not shared anymore'))
    }
    for (const [id, rights] of getAccessRightsToSave(pending, cameras, states)) {
      try {
        await this.shareWithUsers(
          cameras.filter(camera => camera.id === id),
          rights,
        )
      } catch (error) {
        AppLogger.d(`Failed to save access rights: ${error}`)
        failures.push(error)
      }
    }
    if (failures.length > 0) throw failures[0]
  }

  async #loadStates(signal: AbortSignal): Promise<readonly SharingStateModel[]> {
    const states = await this.sharing.getSharingStates()
    signal.throwIfAborted()
    this.preferences.set(cachedDeviceSharingStates, states)
    return states
  }
}
