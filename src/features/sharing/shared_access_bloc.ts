import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { CameraSharingUseCase } from '../../domain/devices/camera_sharing_use_case'
import { isStateOf, sharingStates } from '../../domain/devices/sharing_states'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { AccessRightsType } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { SharingStateModel } from '../../models/camera/sharing_state_model'
import { Choices } from '../../storage/choices'
import { withPatience } from '../../utils/with_patience'

const listPatienceMs = 2000

/** Somebody who sees a device, or may. */
export interface SharedCameraEmailModel {
  readonly email: string
  /** Undefined as long as the cloud hasn't told. */
  readonly isAccepted: boolean | undefined
  readonly accessRights: AccessRightsType
}

/** Rights by e-mail address. */
export type RightsByEmail = ReadonlyMap<string, AccessRightsType>
/** What was changed and isn't saved yet, by device. */
export type PendingRights = ReadonlyMap<string, RightsByEmail>

type Camera = Pick<AppCameraModel, 'id' | 'cloudId' | 'sharedWith'>

/** Those whom a device is shared with: as the cloud tells it, else as far as the device's own record does. */
export function peopleOf(
  { id, cloudId, sharedWith }: Camera,
  states: readonly SharingStateModel[] | undefined,
): readonly SharedCameraEmailModel[] {
  if (!states) return sharedWith.map(email => ({ email, isAccepted: undefined, accessRights: 'viewOnly' }))
  return states.find(state => isStateOf(state, { id, cloudId }))?.userSharedDevices ?? []
}

/** A choice that is what the user may do already is no change. */
export function withPending(
  pending: PendingRights,
  id: string,
  person: SharedCameraEmailModel,
  rights: AccessRightsType,
) {
  const ofCamera = new Map(pending.get(id))
  if (rights === person.accessRights) ofCamera.delete(person.email)
  else ofCamera.set(person.email, rights)
  const changed = new Map(pending)
  if (ofCamera.size > 0) changed.set(id, ofCamera)
  else changed.delete(id)
  return changed as PendingRights
}

/**
 * What is left to save. Somebody may have lost the device since, or given it up: to save their rights would invite them
 * anew. Others have by now what was chosen for them.
 */
export function stillPending(
  pending: PendingRights,
  cameras: readonly Camera[],
  states: readonly SharingStateModel[] | undefined,
): PendingRights {
  const left = new Map<string, RightsByEmail>()
  for (const camera of cameras) {
    const people = peopleOf(camera, states)
    const rights = [...(pending.get(camera.id) ?? [])].filter(([email, chosen]) =>
      people.some(person => person.email === email && person.accessRights !== chosen),
    )
    if (rights.length > 0) left.set(camera.id, new Map(rights))
  }
  return left
}

/** Who may see the user's devices, and what they may do. */
export class SharedAccessBloc {
  static readonly provided = inHome(get => new SharedAccessBloc(get(CameraSharingUseCase), get(Choices)))

  readonly #failure = new BehaviorSubject<AppFailure | undefined>(undefined)
  #asked = 0

  constructor(
    private readonly sharing: Pick<CameraSharingUseCase, 'getSharingStates' | 'setAccessRights' | 'unshareDevices'>,
    private readonly choices: Choices,
  ) {}

  /** Undefined until the cloud has told them once. */
  get states(): Value<readonly SharingStateModel[] | undefined> {
    return this.choices.of(sharingStates)
  }

  /** Why the last question wasn't answered. */
  get failure(): Value<AppFailure | undefined> {
    return this.#failure
  }

  /** Never fails: what was known stays. */
  async load(): Promise<void> {
    const asked = ++this.#asked
    try {
      const states = await this.sharing.getSharingStates()
      // What was asked before the last change is old.
      if (asked !== this.#asked) return
      this.choices.set(sharingStates, states)
      this.#failure.next(undefined)
    } catch (error) {
      const failure = AppFailure.from(error)
      if (asked === this.#asked && failure.kind !== 'cancelled') this.#failure.next(failure)
    }
  }

  /**
   * Shares devices with people, or changes what these may do: in one request for those who may look and one for those who
   * may change. Who has it so already isn't sent. Fails when the cloud refuses.
   */
  async shareWithUsers(cameras: readonly Camera[], choice: RightsByEmail): Promise<void> {
    try {
      for (const rights of AccessRightsType.members.toReversed()) {
        const devices = new Map<string, AccessRightsType>()
        const emails = new Set<string>()
        for (const [email, chosen] of choice) {
          for (const camera of chosen === rights ? cameras : []) {
            const known = peopleOf(camera, this.states.value).find(person => person.email === email)
            // The device's own record is newer: somebody may have given it up since the cloud was asked for its people.
            const isStillShared = camera.sharedWith.includes(email)
            if (isStillShared && known?.isAccepted !== undefined && known.accessRights === rights) continue
            emails.add(email)
            devices.set(camera.id, rights)
          }
        }
        if (emails.size > 0) await this.sharing.setAccessRights(devices, [...emails])
      }
    } finally {
      // On a bad line nobody waits for the list.
      await withPatience(this.load(), listPatienceMs)
    }
  }

  /** Takes a device away from somebody. They are gone from here at once, however long the cloud's own word takes. */
  async unshare({ id }: Pick<Camera, 'id'>, email: string): Promise<void> {
    await this.sharing.unshareDevices([email], [id])
    void this.load()
  }

  /** Goes on with the others when one device fails, and fails in the end as the first one did. */
  async saveAccessRights(pending: PendingRights, cameras: readonly Camera[]): Promise<void> {
    const failures: unknown[] = []
    for (const [id, rights] of stillPending(pending, cameras, this.states.value)) {
      try {
        await this.shareWithUsers(
          cameras.filter(camera => camera.id === id),
          rights,
        )
      } catch (error) {
        AppLogger.d(`Rights were not saved: ${error}`)
        failures.push(error)
      }
    }
    if (failures.length > 0) throw failures[0]
  }
}
