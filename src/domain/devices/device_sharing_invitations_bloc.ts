import { distinctUntilChanged, filter, map } from 'rxjs'
import * as z from 'zod/mini'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { CameraModel } from '../../models/camera/camera_model'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { CameraSharingUseCase } from './camera_sharing_use_case'
import { CamerasBloc } from './cameras_bloc'
import { BreadCrumbProvider, type StatusEventsByDeviceId } from './status_events/bread_crumb_provider'

/** The offers that were loaded last. The next start shows them at once, so that they don't move the list later. */
const cachedInvites = defineUserPreference('share_invites', z.readonly(z.array(CameraModel)), [])

/**
 * Devices that others offer to share with the user. The offers are loaded whenever the user's devices have been loaded,
 * and when the server reports a newly shared device.
 */
export class DeviceSharingInvitationsBloc {
  static readonly provided = provideWhileSignedIn(
    get =>
      new DeviceSharingInvitationsBloc(
        get(CameraSharingUseCase),
        get(CamerasBloc),
        get(BreadCrumbProvider),
        get(PreferenceStore),
      ),
  )

  readonly #disposables = new DisposableResources()
  /**
   * IDs of the devices that somebody has offered to share with the user, according to the server's status events. An
   * ID is removed when the offer is accepted, refused or withdrawn.
   */
  readonly #reported: Set<string>
  /** Counts requests and the user's decisions. A response is outdated if the number has changed since its request. */
  #version = 0

  constructor(
    private readonly sharing: CameraSharingUseCase,
    private readonly cameras: CamerasBloc,
    statusEvents: Pick<BreadCrumbProvider, 'eventsByDevice'>,
    private readonly preferences: PreferenceStore,
  ) {
    const loads = cameras.container.pipe(
      map(({ status }) => status),
      distinctUntilChanged(),
      filter(status => status === 'ready'),
    )
    this.#disposables.add(loads.subscribe(() => void this.load()))
    this.#reported = new Set(sharedIn(statusEvents.eventsByDevice.value))
    this.#disposables.add(statusEvents.eventsByDevice.subscribe(events => this.#handleReported(sharedIn(events))))
  }

  get invites(): ObservableValue<readonly CameraModel[]> {
    return this.preferences.of(cachedInvites)
  }

  /** Loads the invitations. Never rejects: if the request fails, the previous invitations stay. */
  async load(): Promise<void> {
    const version = ++this.#version
    const invites = await this.sharing.getShareInvites().catch(() => undefined)
    if (invites && version === this.#version && !this.#disposables.isClosed)
      this.preferences.set(cachedInvites, invites)
  }

  /** Resolves to whether the device was still offered. Rejects if the offer couldn't be accepted for another reason. */
  async acceptShareInvite(id: string): Promise<'accepted' | 'withdrawn'> {
    try {
      await this.sharing.acceptShare(id)
    } catch (error) {
      if (AppFailure.from(error).kind === 'refused' && (await this.#isWithdrawn(id))) return 'withdrawn'
      throw error
    }
    this.#removeInvite(id)
    // Don't wait until the device is loaded, since the invitation is already accepted. Load the whole list, because the
    // response for a single device doesn't contain its position, to which the list of cameras scrolls.
    void this.cameras.request.reload()
    return 'accepted'
  }

  async declineShareInvite(id: string): Promise<void> {
    await this.sharing.refuseShare(id)
    this.#removeInvite(id)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /** Whether the server no longer has the offer. False if the offers can't be loaded. */
  async #isWithdrawn(id: string): Promise<boolean> {
    await this.load()
    if (this.invites.value.some(({ physicalDeviceIdentifier }) => physicalDeviceIdentifier === id)) return false
    this.#reported.delete(id)
    return true
  }

  #handleReported(ids: readonly string[]): void {
    const added = ids.filter(id => !this.#reported.has(id))
    for (const id of added) this.#reported.add(id)
    if (added.length > 0) void this.load()
  }

  #removeInvite(id: string): void {
    this.#version++
    this.#reported.delete(id)
    this.preferences.change(cachedInvites, invites =>
      invites.filter(({ physicalDeviceIdentifier }) => physicalDeviceIdentifier !== id),
    )
  }
}

const sharedIn = (events: StatusEventsByDeviceId) =>
  [...events].flatMap(([id, active]) => (active.includes('sharedDevice') ? [id] : []))
