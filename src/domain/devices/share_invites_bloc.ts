import { BehaviorSubject, distinctUntilChanged, filter, map } from 'rxjs'
import { Disposables } from '../../kernel/disposables'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { CameraModel } from '../../models/camera/camera_model'
import { CameraSharingUseCase } from './camera_sharing_use_case'
import { CamerasBloc } from './cameras_bloc'

/** The devices that others offer to the user. They are asked for whenever the list of devices has come. */
export class ShareInvitesBloc {
  static readonly provided = inHome(get => new ShareInvitesBloc(get(CameraSharingUseCase), get(CamerasBloc)))

  readonly #invites = new BehaviorSubject<readonly CameraModel[]>([])
  readonly #opened = new Disposables()
  /** Counts what was asked and answered: a list that was on its way meanwhile is old. */
  #now = 0

  constructor(
    private readonly sharing: CameraSharingUseCase,
    private readonly cameras: CamerasBloc,
  ) {
    const loads = cameras.container.pipe(
      map(({ status }) => status),
      distinctUntilChanged(),
      filter(status => status === 'ready'),
    )
    this.#opened.add(loads.subscribe(() => void this.load()))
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

  #answered(id: string): void {
    this.#now++
    this.#invites.next(this.#invites.value.filter(({ physicalDeviceIdentifier }) => physicalDeviceIdentifier !== id))
  }
}
