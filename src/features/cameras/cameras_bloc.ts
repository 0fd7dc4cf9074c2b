import { BehaviorSubject, type Observable, Subject } from 'rxjs'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { getGroups } from '../../cloud/operations/sharing'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import type { ChannelProvider } from '../../platform/channel_provider'
import { sameValue } from '../../utils/same_value'
import type { CamerasUseCase } from './cameras_use_case'
import type { ClosedGroups } from './closed_groups'
import { type GroupContainer, toContainer, withToggledGroup } from './group_container'
import type { LocalCamerasUseCase } from './local_cameras_use_case'

/** What the user should hear in passing, while the list stays as it was. */
export type CamerasEvent = 'refreshError'

const freshForMs = 60_000
/** Outdoors a connection dies without a word; who asks again after this time gets a new one. */
const patienceMs = 15_000

interface Refresh {
  readonly startedAt: number
  readonly abort: AbortController
  readonly ended: Promise<void>
  isRunning: boolean
}

/** The user's devices and groups for the whole signed-in app. */
export class CamerasBloc {
  /** Where the list was left, in pixels: the page isn't kept while another tab shows. */
  scrollOffset = 0
  readonly #container = new BehaviorSubject<Loadable<GroupContainer>>({ status: 'loading' })
  readonly #events = new Subject<CamerasEvent>()
  readonly #opened = new Disposables()
  readonly #closed = new AbortController()
  /** Devices that changed while the list was on its way, which still has them as they were. */
  readonly #newerThanList = new Map<string, AppCameraModel>()
  readonly #cached: Promise<void>
  #latest: Refresh | undefined

  constructor(
    private readonly cloud: CloudProvider,
    private readonly cameras: CamerasUseCase,
    private readonly local: LocalCamerasUseCase,
    private readonly closedGroups: ClosedGroups,
    channel: ChannelProvider,
  ) {
    this.#opened.add(() => this.#latest?.abort.abort())
    this.#opened.add(() => this.#closed.abort())
    this.#opened.add(local.changes.subscribe(camera => this.#replace(camera)))
    this.#opened.add(
      channel.addHandler({
        method: 'refreshCameras',
        handle: id => void (id === undefined ? this.refresh() : this.refreshItem(id)),
      }),
    )
    // The demo begins with its own devices, not with those of whoever was signed in before.
    this.#cached = cloud.isDemoMode ? Promise.resolve() : this.#showCached()
  }

  get container(): Value<Loadable<GroupContainer>> {
    return this.#container
  }

  get events(): Observable<CamerasEvent> {
    return this.#events
  }

  /** For whoever comes to look: asks the cloud unless it was asked within the last minute. */
  async refreshIfOld(): Promise<void> {
    const isFresh = this.#latest && performance.now() - this.#latest.startedAt < freshForMs
    if (!isFresh || !this.#container.value.data) await this.refresh()
  }

  /** Never fails; the outcome shows in the container. Who asks while a refresh is under way joins it. */
  refresh(): Promise<void> {
    const former = this.#latest
    if (former?.isRunning && performance.now() - former.startedAt < patienceMs) return former.ended
    former?.abort.abort()
    const abort = new AbortController()
    const ended = this.#load(abort.signal).finally(() => {
      latest.isRunning = false
    })
    const latest: Refresh = { startedAt: performance.now(), abort, ended, isRunning: true }
    this.#latest = latest
    return ended
  }

  /** Asks for one device alone. When that doesn't work out, the whole list tells what has become of it. */
  async refreshItem(id: string): Promise<void> {
    try {
      if (await this.cameras.getCamera(id, this.#closed.signal)) return
    } catch (error) {
      AppLogger.d(`A camera could not be refreshed: ${error}`)
    }
    if (!this.#opened.isClosed) await this.refresh()
  }

  /** Picks a group to look at, or gives it up. Without one all are shown. */
  selectGroup(group?: CameraGroupModel): void {
    const { value } = this.#container
    if (value.data) this.#container.next({ ...value, data: withToggledGroup(value.data, group) })
  }

  dispose(): void {
    this.#opened.dispose()
  }

  async #showCached(): Promise<void> {
    const [cameras, groups] = await Promise.all([
      this.local.getCameras(),
      this.local.getGroups(),
      this.closedGroups.restored,
    ])
    const { value } = this.#container
    if (cameras.length === 0 || value.data || this.#opened.isClosed) return
    const data = toContainer(cameras, groups, undefined)
    this.#container.next({ ...value, data })
  }

  async #load(signal: AbortSignal): Promise<void> {
    this.#container.next(loading(this.#container.value))
    this.#newerThanList.clear()
    try {
      const [cameras, groups] = await Promise.all([this.cameras.getCameras(signal), this.#getGroups(signal)])
      if (signal.aborted) return
      this.#publish(cameras, groups ?? this.#container.value.data?.allGroups ?? [])
      if (!groups) this.#events.next('refreshError')
    } catch (error) {
      // Without a network a request fails sooner than the phone has read what it kept.
      await this.#cached
      if (signal.aborted) return
      AppLogger.e('Failed to refresh data- Camera bloc - refresh', error)
      const former = this.#container.value
      this.#container.next(failed(AppFailure.from(error), former))
      if (former.data) this.#events.next('refreshError')
    }
  }

  /** Undefined when they didn't come: the devices are worth showing without. */
  async #getGroups(signal: AbortSignal): Promise<readonly CameraGroupModel[] | undefined> {
    try {
      const groups = await this.cloud.send(getGroups(), { signal })
      void this.local.cacheGroups(groups)
      return groups
    } catch (error) {
      if (!signal.aborted) AppLogger.e('Failed to get group loader - Camera bloc - _loadGroups', error)
      return undefined
    }
  }

  #replace(camera: AppCameraModel): void {
    this.#newerThanList.set(camera.id, camera)
    const { value } = this.#container
    if (!value.data) return
    const cameras = value.data.cameras.map(known => (known.id === camera.id ? camera : known))
    this.#container.next({ ...value, data: { ...value.data, cameras } })
  }

  /** A device that is as it was stays the same object, so that its card needn't be drawn again. */
  #publish(cameras: readonly AppCameraModel[], groups: readonly CameraGroupModel[]): void {
    const former = this.#container.value.data
    const known = new Map(former?.cameras.map(camera => [camera.id, camera]))
    const kept = cameras.map(listed => {
      const camera = this.#newerThanList.get(listed.id) ?? listed
      const same = known.get(camera.id)
      return same && sameValue(same, camera) ? same : camera
    })
    this.#container.next(ready(toContainer(kept, groups, former)))
  }
}
