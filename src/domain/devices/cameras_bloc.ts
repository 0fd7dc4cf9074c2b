import { BehaviorSubject, combineLatest } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { DeduplicatedRequest } from '../../kernel/deduplicated_request'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { Loadable, ObservableValue } from '../../kernel/state'
import { type AppCameraModel, hasReportedStatus } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { PushNotificationService } from '../../platform/push_service'
import { combineCamerasAndGroups, type GroupContainer, toggleCameraGroupSelection } from './cameras_and_selected_groups'
import { loadGroups } from './cameras_group_use_case'
import { CamerasUseCase } from './cameras_use_case'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

const freshForMs = 60_000
/**
 * If the running request is older than this, a refresh doesn't wait for its response and sends a new request. Outdoors,
 * connections often break without an error.
 */
const joinLimitMs = 15_000

/**
 * When the server refuses several requests within this time, the devices are reloaded only once. Keep it short: the
 * owner of shared devices may change the rights to one after the other.
 */
const sameRefusalMs = 2000

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  cameras: get(CamerasUseCase),
  devices: get(LocalCamerasUseCase),
  feedback: get(Feedback),
  channel: get(ChannelProvider),
  push: get(PushNotificationService),
})

/** Loads the user's devices and groups, and publishes them to the whole app. */
export class CamerasBloc {
  static readonly provided = provideWhileSignedIn(get => new CamerasBloc(dependenciesOf(get)))

  readonly #container = new BehaviorSubject<Loadable<GroupContainer>>({ status: 'loading' })
  readonly #status = new BehaviorSubject<'loading' | 'ready' | AppFailure>('loading')
  readonly #selected = new BehaviorSubject<readonly number[]>([])
  readonly #areGroupsMissing = new BehaviorSubject(false)
  readonly #opened = new DisposableResources()
  readonly #closed = new AbortController()
  #isOutdated = false
  /**
   * The most important reason for the running request. Decides whether a failure is reported: not after a change, since
   * the result of the change matters more, and a lost connection only once while pages open.
   */
  #reason: 'change' | 'openedPage' | 'user' = 'change'
  #isLossReported = false
  readonly #load = new DeduplicatedRequest(signal => this.#loadAll(signal), joinLimitMs)
  readonly #records = new DeduplicatedRequest(signal => this.#loadRecords(signal), joinLimitMs)

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#opened.add(() => this.#closed.abort())
    this.#opened.add(this.#load)
    this.#opened.add(this.#records)
    const lists = [
      services.devices.cameras.records,
      services.devices.groups.records,
      this.#selected,
      this.#status,
    ] as const
    this.#opened.add(combineLatest(lists).subscribe(() => this.#publish()))
    this.#opened.add(
      services.channel.addHandler({
        method: 'refreshCameras',
        handle: id => void (id === undefined ? this.refresh() : this.refreshItem(id)),
      }),
    )
    // Most notifications are about new photos, which the device cards show.
    this.#opened.add(services.push.received.subscribe(() => this.markOutdated()))
    // Open pages then notice that a device was removed, or that the user has lost the right to it.
    this.#opened.add(
      services.cloud.deviceRefusals.subscribe(() => void (this.#records.isFresh(sameRefusalMs) || this.#records.run())),
    )
  }

  /** The devices and groups for display. If loading fails, the previous data stays. */
  get container(): ObservableValue<Loadable<GroupContainer>> {
    return this.#container
  }

  /** Whether loading the groups has failed and none are cached. */
  get areGroupsMissing(): ObservableValue<boolean> {
    return this.#areGroupsMissing
  }

  /** Refreshes unless the last request is less than a minute old. Call this when a page opens. */
  async refreshIfStale(): Promise<void> {
    if (!this.#isOutdated && this.#load.isFresh(freshForMs)) return
    if (this.#reason === 'change') this.#reason = 'openedPage'
    await (this.#isOutdated ? this.refresh('after') : this.#load.run())
  }

  /** Whether the devices and their details were requested less than `forMs` ago. */
  isFresh(forMs: number): boolean {
    return this.#load.isFresh(forMs)
  }

  /**
   * Reloads at once if the last request has failed, otherwise only if the data is outdated. Call this when the phone is
   * back online.
   */
  async refreshWhenOnline(): Promise<void> {
    if (this.#status.value instanceof AppFailure) await this.refresh()
    else await this.refreshIfStale()
  }

  /**
   * Makes the next `refreshIfStale` reload everything. Call this when the photos on the device cards may have changed,
   * for example after a deletion.
   */
  markOutdated(): void {
    this.#isOutdated = true
  }

  /**
   * Reloads the devices and groups. Never rejects: `container` contains the error. If a request is running already,
   * waits for its response instead of sending another. After a change on the server, pass `after` to send a new
   * request, since the running one may return old data. If that fails, the user gets no message.
   */
  refresh(when: 'joining' | 'after' = 'joining'): Promise<void> {
    if (when === 'after') this.#isOutdated = false
    else this.#reason = 'user'
    return this.#load.run(when)
  }

  /**
   * Refreshes one device, and resolves to true. If that fails, or the device is gone, reloads the whole list instead, and
   * resolves to false.
   */
  async refreshItem(id: string): Promise<boolean> {
    const isNew = this.services.devices.cameras.find(id) === undefined
    try {
      if ((await this.services.cameras.loadOne(id, this.#closed.signal)) === 'found') {
        // The response for a single new device doesn't contain its position in the list.
        if (isNew) void this.#records.run('after')
        return true
      }
    } catch (error) {
      AppLogger.d(`Failed to refresh a camera: ${error}`)
    }
    if (!this.#opened.isClosed) await this.refresh('after')
    return false
  }

  /**
   * Returns the device with its status, which is loaded first if it's missing. If that fails, or if the device has never
   * synced, the user sees a message, and the method returns undefined. Call this before a decision that depends on the
   * device's battery or firmware.
   */
  async getWithStatus(device: AppCameraModel): Promise<AppCameraModel | undefined> {
    const findCurrent = () => this.services.devices.cameras.find(device.id) ?? device
    if (hasReportedStatus(findCurrent())) return findCurrent()
    let isRefreshed: boolean
    try {
      isRefreshed = await this.services.feedback.whileLoading(this.refreshItem(device.id))
    } catch {
      // The user has stopped waiting.
      return undefined
    }
    const current = findCurrent()
    if (hasReportedStatus(current)) return current
    const message = isRefreshed && current.statusIs === 'known' ? texts.notSynced : texts.statusMissing
    this.services.feedback.showMessage(message(device.name), { type: 'error' })
    return undefined
  }

  /** Selects or deselects a group. Without a group, all devices are shown. */
  selectGroup(group?: CameraGroupModel): void {
    const { data } = this.#container.value
    if (data) this.#selected.next(toggleCameraGroupSelection(data, group).selectedGroups.map(({ id }) => id))
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** Loads the devices without their details. */
  async #loadRecords(signal: AbortSignal): Promise<'ready' | 'failed'> {
    try {
      await this.services.cameras.loadRecords(signal)
      return 'ready'
    } catch (error) {
      AppLogger.d(`Failed to load the list of devices: ${error}`)
      return 'failed'
    }
  }

  async #loadAll(signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#status.next('loading')
    void this.#loadGroups(signal)
    try {
      await this.services.cameras.load(signal)
      if (!signal.aborted) {
        this.#status.next('ready')
        this.#isLossReported = false
      }
      return 'ready'
    } catch (error) {
      // Without a connection, the request fails before the cached devices have been read. Wait for these devices, so
      // that the app shows them instead of only an error.
      await this.services.devices.restored
      if (signal.aborted || isCancelled(error)) return 'failed'
      AppLogger.e('Failed to refresh data- Camera bloc - refresh', error)
      const failure = AppFailure.from(error)
      this.#status.next(failure)
      this.#report(failure)
      return 'failed'
    } finally {
      if (!signal.aborted) this.#reason = 'change'
    }
  }

  #report(failure: AppFailure): void {
    if (this.#reason === 'change') return
    const isRepeated = this.#reason === 'openedPage' && this.#isLossReported && failure.isConnectionFailure
    this.#isLossReported = failure.isConnectionFailure
    // Don't replace a visible message: it may be about the user's last action, which is more important.
    const isMessageShown = this.services.feedback.messages.value.length > 0
    if (!this.#container.value.data || isRepeated || isMessageShown) return
    this.services.feedback.showMessage(texts.refreshError, { type: 'error' })
  }

  /** Loads the groups. Never rejects: the devices are useful without groups, too. */
  async #loadGroups(signal: AbortSignal): Promise<void> {
    this.#areGroupsMissing.next(false)
    try {
      await loadGroups(this.services.cloud, this.services.devices, signal)
    } catch (error) {
      await this.services.devices.restored
      if (signal.aborted || isCancelled(error)) return
      AppLogger.e('Failed to get group loader - Camera bloc - _loadGroups', error)
      this.#areGroupsMissing.next(this.services.devices.groups.records.value === undefined)
    }
  }

  #publish(): void {
    const cameras = this.services.devices.cameras.records.value
    const status = this.#status.value
    const data =
      cameras && combineCamerasAndGroups(cameras, this.services.devices.groups.records.value, this.#selected.value)
    if (status instanceof AppFailure) this.#container.next({ status: 'failed', error: status, data })
    else if (status === 'ready' && data) this.#container.next({ status, data })
    else this.#container.next({ status: 'loading', data })
  }
}

/** Whether the request was aborted, for example by signing out. */
const isCancelled = (error: unknown): boolean => AppFailure.from(error).kind === 'cancelled'
