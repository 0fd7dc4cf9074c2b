import { BehaviorSubject, distinctUntilChanged, filter, map } from 'rxjs'
import { Disposables } from '../../kernel/disposables'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { CameraModel } from '../../models/camera/camera_model'
import { BreadCrumbProvider, type EventsByDevice } from './bread_crumb_provider'
import { CameraSharingUseCase } from './camera_sharing_use_case'
import { CamerasBloc } from './cameras_bloc'

/**
 * The devices that others offer to the user. They are asked for whenever the list of devices has come, and when the cloud
 * tells of one that was shared.
 */
export class ShareInvitesBloc {
  static readonly provided = inHome(
    get => new ShareInvitesBloc(get(CameraSharingUseCase), get(CamerasBloc), get(BreadCrumbProvider)),
  )

  readonly #invites = new BehaviorSubject<readonly CameraModel[]>([])
  readonly #opened = new Disposables()
  /** The devices that the cloud has told of, until the user has answered. */
  readonly #told: Set<string>
  /** Counts what was asked and answered: a list that was on its way meanwhile is old. */
  #now = 0

  constructor(
    private readonly sharing: CameraSharingUseCase,
    private readonly cameras: CamerasBloc,
    crumbs: Pick<BreadCrumbProvider, 'eventsByDevice'>,
  ) {
    const loads = cameras.container.pipe(
      map(({ status }) => status),
      distinctUntilChanged(),
      filter(status => status === 'ready'),
    )
    this.#opened.add(loads.subscribe(() => void this.load()))
    this.#told = new Set(sharedIn(crumbs.eventsByDevice.value))
    this.#opened.add(crumbs.eventsByDevice.subscribe(events => this.#hear(sharedIn(events))))
  }

  get invites(): Value<readonly CameraModel[]> {
    return this.#invites
  }

  /** Nobody waits for offers: when they don't come, those that were there stay. */
  async load(): Promise<void> {
    const askedAt = ++this.#now
    const invites = await this.sharing.getShareInvites().catch(() => undefined)
    if (invites && askedAt === this.#now && !this.#opened.isClosed) this.#invites.next(invites)
  }

  async acceptShareInvite(id: string): Promise<void> {
    await this.sharing.acceptShare(id)
    this.#answered(id)
    // Accepted is accepted, however long the device's record takes.
    void this.cameras.refreshItem(id)
  }

  async declineShareInvite(id: string): Promise<void> {
    await this.sharing.refuseShare(id)
    this.#answered(id)
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #hear(ids: readonly string[]): void {
    const news = ids.filter(id => !this.#told.has(id))
    for (const id of news) this.#told.add(id)
    if (news.length > 0) void this.load()
  }

  #answered(id: string): void {
    this.#now++
    this.#told.delete(id)
    this.#invites.next(this.#invites.value.filter(({ physicalDeviceIdentifier }) => physicalDeviceIdentifier !== id))
  }
}

const sharedIn = (events: EventsByDevice) =>
  [...events].flatMap(([id, active]) => (active.includes('sharedDevice') ? [id] : []))
