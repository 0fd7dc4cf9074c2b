import { BehaviorSubject, combineLatest } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { FreshLoad } from '../../kernel/fresh_load'
import { inHome } from '../../kernel/scope'
import type { Loadable, Value } from '../../kernel/state'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { ChannelProvider } from '../../platform/channel_provider'
import { bringGroups } from './cameras_group_use_case'
import { CamerasUseCase } from './cameras_use_case'
import { devicesTexts as texts } from './devices_texts'
import { type GroupContainer, toContainer, withToggledGroup } from './group_container'
import { LocalCamerasUseCase } from './local_cameras_use_case'

const freshForMs = 60_000
/** Outdoors a connection dies without a word; who asks again after this time gets a new one. */
const patienceMs = 15_000

/** The user's devices and groups for the whole signed-in app. */
export class CamerasBloc {
  static readonly provided = inHome(
    get =>
      new CamerasBloc(
        get(CloudProvider),
        get(CamerasUseCase),
        get(LocalCamerasUseCase),
        get(Feedback),
        get(ChannelProvider),
      ),
  )

  readonly #container = new BehaviorSubject<Loadable<GroupContainer>>({ status: 'loading' })
  readonly #status = new BehaviorSubject<'loading' | 'ready' | AppFailure>('loading')
  readonly #selected = new BehaviorSubject<readonly number[]>([])
  readonly #areGroupsMissing = new BehaviorSubject(false)
  readonly #opened = new Disposables()
  readonly #closed = new AbortController()
  #isOutdated = false
  #isWished = false
  readonly #load = new FreshLoad(signal => this.#loadAll(signal), patienceMs)

  constructor(
    private readonly cloud: CloudProvider,
    private readonly cameras: CamerasUseCase,
    private readonly local: LocalCamerasUseCase,
    private readonly feedback: Feedback,
    channel: ChannelProvider,
  ) {
    this.#opened.add(() => this.#closed.abort())
    this.#opened.add(this.#load)
    const lists = [local.cameras.records, local.groups.records, this.#selected, this.#status] as const
    this.#opened.add(combineLatest(lists).subscribe(() => this.#publish()))
    this.#opened.add(
      channel.addHandler({
        method: 'refreshCameras',
        handle: id => void (id === undefined ? this.refresh() : this.refreshItem(id)),
      }),
    )
  }

  /** As the cards show it. A failed load keeps what was there. */
  get container(): Value<Loadable<GroupContainer>> {
    return this.#container
  }

  /** Neither the cloud nor the phone could tell which groups there are. */
  get areGroupsMissing(): Value<boolean> {
    return this.#areGroupsMissing
  }

  /** For whoever comes to look: asks the cloud unless it has answered within the last minute. */
  async refreshIfOld(): Promise<void> {
    if (this.#isOutdated) await this.refresh('after')
    else if (!this.#load.isFresh(freshForMs)) await this.#load.run()
  }

  /** For when the phone is back online: what failed just now is worth asking again at once. */
  async refreshWhenBack(): Promise<void> {
    if (this.#status.value instanceof AppFailure) await this.refresh()
    else await this.refreshIfOld()
  }

  /** The photos on the cards may have changed in the cloud: who comes to look next gets them anew. */
  outdate(): void {
    this.#isOutdated = true
  }

  /**
   * Never fails; the outcome shows in the container. Joins a refresh that is under way: who has just changed something
   * in the cloud wants one that begins `after` that.
   */
  refresh(when: 'joining' | 'after' = 'joining'): Promise<void> {
    this.#isWished = true
    if (when === 'after') this.#isOutdated = false
    return this.#load.run(when)
  }

  /** Asks for one device alone. When that doesn't work out, the whole list tells what has become of it. */
  async refreshItem(id: string): Promise<void> {
    const isNew = this.local.cameras.find(id) === undefined
    try {
      if ((await this.cameras.loadOne(id, this.#closed.signal)) === 'found') {
        if (isNew) void this.#findPlaces()
        return
      }
    } catch (error) {
      AppLogger.d(`A camera could not be refreshed: ${error}`)
    }
    if (!this.#opened.isClosed) await this.refresh('after')
  }

  /** Picks a group to look at, or gives it up. Without one all are shown. */
  selectGroup(group?: CameraGroupModel): void {
    const { data } = this.#container.value
    if (data) this.#selected.next(withToggledGroup(data, group).selectedGroups.map(({ id }) => id))
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** Only the whole list tells where a new device stands among the others. */
  async #findPlaces(): Promise<void> {
    try {
      await this.cameras.loadRecords(this.#closed.signal)
    } catch (error) {
      AppLogger.d(`The new device stands last for now: ${error}`)
    }
  }

  async #loadAll(signal: AbortSignal): Promise<'ready' | 'failed'> {
    const former = this.#status.value
    this.#status.next('loading')
    void this.#loadGroups(signal)
    try {
      await this.cameras.load(signal)
      if (!signal.aborted) this.#status.next('ready')
      return 'ready'
    } catch (error) {
      // Without a network a request fails sooner than the phone has read what it kept.
      await this.local.restored
      if (signal.aborted || isCancelled(error)) return 'failed'
      AppLogger.e('Failed to refresh data- Camera bloc - refresh', error)
      const failure = AppFailure.from(error)
      this.#status.next(failure)
      // Who goes from page to page without a line hears of it once.
      const isNews = this.#isWished || !(isOffline(former) && isOffline(failure))
      // How the user's last tap ended matters more to them.
      const isQuiet = this.feedback.message.value === undefined
      if (this.#container.value.data && isNews && isQuiet) {
        this.feedback.showMessage(texts.refreshError, { type: 'error' })
      }
      return 'failed'
    } finally {
      if (!signal.aborted) this.#isWished = false
    }
  }

  /** The devices are worth showing without them. */
  async #loadGroups(signal: AbortSignal): Promise<void> {
    this.#areGroupsMissing.next(false)
    try {
      await bringGroups(this.cloud, this.local, signal)
    } catch (error) {
      await this.local.restored
      if (signal.aborted || isCancelled(error)) return
      AppLogger.e('Failed to get group loader - Camera bloc - _loadGroups', error)
      this.#areGroupsMissing.next(this.local.groups.records.value === undefined)
    }
  }

  #publish(): void {
    const cameras = this.local.cameras.records.value
    const status = this.#status.value
    const data = cameras && toContainer(cameras, this.local.groups.records.value, this.#selected.value)
    if (status instanceof AppFailure) this.#container.next({ status: 'failed', error: status, data })
    else if (status === 'ready' && data) this.#container.next({ status, data })
    else this.#container.next({ status: 'loading', data })
  }
}

/** The user has left: nobody wants to know any more. */
const isCancelled = (error: unknown): boolean => AppFailure.from(error).kind === 'cancelled'

const isOffline = (status: unknown): boolean => status instanceof AppFailure && status.isLineLost
