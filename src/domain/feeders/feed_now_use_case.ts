import { BehaviorSubject, Subject } from 'rxjs'
import { getFeederStates } from '../../cloud/api_calls/feeders'
import { feedNow, getFeedUsage } from '../../cloud/api_calls/feeding'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { ForegroundPoller } from '../../kernel/foreground_poller'
import { provideWhileSignedIn } from '../../kernel/scope'
import { type AppCameraModel, getCameraFieldsFromActivity } from '../../models/camera/app_camera_model'
import { hasPermission } from '../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { type FeederStateModel, isFeederIdle } from '../../models/camera/feeder_state'
import { getCameraFieldsFromFeederState } from '../../models/camera/from_camera_model'
import type { FeedingSpeed } from '../../models/feeders/feeder_program'
import { AppLifeCycle } from '../../platform/life_cycle'
import { getStartOfDayInTimeZone } from '../../utils/camera_time'
import { getCurrentDeviceTime, getDeviceTimeZone } from '../devices/device_clock'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'

const pollIntervalMs = 10_000

/**
 * Sends requests to feed. While the app is in the foreground, polls the feeders whose feeding result is awaited.
 * While a page shows feeders, also polls those that aren't idle.
 */
export class FeedNowUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new FeedNowUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(AppLifeCycle)),
  )

  /** Cloud IDs of the feeders whose feeding result is awaited. */
  readonly #awaited = new BehaviorSubject<ReadonlySet<number>>(new Set())
  readonly #responses = new Subject<readonly FeederStateModel[]>()
  readonly #poller: ForegroundPoller

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly devices: LocalCamerasUseCase,
    lifeCycle: Pick<AppLifeCycle, 'state'>,
  ) {
    this.#poller = new ForegroundPoller(lifeCycle, {
      triggers: [devices.cameras.records, this.#awaited],
      intervalMs: isWatched => (this.#feedersToPoll(isWatched).length > 0 ? pollIntervalMs : undefined),
      poll: (signal, isWatched) => this.#poll(this.#feedersToPoll(isWatched), signal),
    })
  }

  /** Emits each polled response, even if nothing has changed. */
  get feederStates(): Pick<Subject<readonly FeederStateModel[]>, 'subscribe'> {
    return this.#responses
  }

  /**
   * Keeps the state of feeders up to date while a page shows it. Returns a function to call when the page no longer
   * shows it.
   */
  watch(): () => void {
    return this.#poller.watch()
  }

  /**
   * Sets the feeders whose feeding result is awaited. They are polled even if they are idle and no page shows them.
   * Replaces the feeders of the previous call.
   */
  setAwaitedFeeders(cloudIds: Iterable<number>): void {
    this.#awaited.next(new Set(cloudIds))
  }

  /**
   * Requests a feeding. Resolves when the server has accepted the request. Never retry it: the feeder could feed twice.
   */
  async feedNow({ id, cloudId }: AppCameraModel, seconds: number, speed: FeedingSpeed): Promise<void> {
    try {
      await this.cloud.send(feedNow(cloudId, seconds, speed))
      this.devices.cameras.change(id, () => getCameraFieldsFromActivity({ feederDeviceState: 'feedRequested' }))
    } catch (error) {
      AppLogger.d(`onFeedNow: Failed to request onFeedNow ${AppFailure.from(error).code ?? ''} ${error}`)
      throw error
    }
  }

  /** Loads the amount dispensed on the day of `atMs`, in pounds. Undefined if the request fails. */
  async loadDispensedPounds(feeder: AppCameraModel, atMs: number): Promise<number | undefined> {
    const midnight = getStartOfDayInTimeZone(
      getDeviceTimeZone(feeder),
      getCurrentDeviceTime(feeder, atMs).toPlainDate(),
    )
    try {
      const { feedUsages } = await this.cloud.send(getFeedUsage(feeder.cloudId, 'Day', midnight))
      return feedUsages.reduce((sum, { consumpion }) => sum + consumpion, 0)
    } catch (error) {
      AppLogger.d(`Failed to get the feed usage of ${feeder.cloudId}: ${error}`)
      return undefined
    }
  }

  /** Immediately loads the states of the feeders, then continues at the usual interval. */
  pollNow(): void {
    this.#poller.pollNow()
  }

  dispose(): void {
    this.#poller.dispose()
    this.#responses.complete()
  }

  #feedersToPoll(isWatched: boolean): readonly number[] {
    const feeders = this.devices.cameras.records.value?.filter(isPollable) ?? []
    return feeders
      .filter(feeder => this.#awaited.value.has(feeder.cloudId) || (isWatched && isBusy(feeder)))
      .map(({ cloudId }) => cloudId)
  }

  async #poll(cloudIds: readonly number[], signal: AbortSignal): Promise<void> {
    const request = this.devices.cameras.startRequest()
    try {
      const states = await this.cloud.send(getFeederStates(cloudIds), { signal })
      if (signal.aborted) return
      const ids = new Map(this.devices.cameras.records.value?.map(({ id, cloudId }) => [cloudId, id]))
      const fields = states.flatMap(state => {
        const id = ids.get(state.deviceId ?? Number.NaN)
        return id === undefined ? [] : [[id, getCameraFieldsFromFeederState(state)] as const]
      })
      request.mergeFields(new Map(fields))
      this.#responses.next(states)
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`feedNowPolling: Failed to get state ${error}`)
    }
  }
}

const isPollable = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'feeder' && hasPermission(camera, 'requestOnDemand')

const isBusy = ({ feederDeviceState, onDemandState }: AppCameraModel): boolean =>
  !isFeederIdle(feederDeviceState) || onDemandState === 'onDemandPending'
