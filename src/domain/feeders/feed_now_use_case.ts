import { BehaviorSubject, combineLatest, Subject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getFeederStates } from '../../cloud/operations/feeders'
import { feedNow, getFeedUsage } from '../../cloud/operations/feeding'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Poller } from '../../kernel/poller'
import { inHome } from '../../kernel/scope'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { type FeederStateModel, isAtRest } from '../../models/camera/feeder_state'
import { feederStateFields } from '../../models/camera/from_camera_model'
import type { FeedingSpeed } from '../../models/feeders/feeder_program'
import { LifeCycle } from '../../platform/life_cycle'
import { startOfDayIn } from '../../utils/camera_time'
import { clockOf, zoneOf } from '../devices/device_clock'
import { LocalCamerasUseCase } from '../devices/local_cameras_use_case'

const everyMs = 10_000

/**
 * Lets feeders feed, and lets those that are busy, or are getting ready to be asked, tell again and again what they are
 * doing: while a page shows it, or somebody waits for the end, and never while nobody looks at the app.
 */
export class FeedNowUseCase {
  static readonly provided = inHome(
    get => new FeedNowUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(LifeCycle)),
  )

  readonly #opened = new Disposables()
  readonly #watchers = new BehaviorSubject(0)
  /** The feeders whose end is awaited, by their cloud ids. */
  readonly #awaited = new BehaviorSubject<ReadonlySet<number>>(new Set())
  readonly #answers = new Subject<readonly FeederStateModel[]>()
  readonly #poller = new Poller(everyMs, signal => this.#poll(signal))
  #askedAt = Date.now()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: LocalCamerasUseCase,
    private readonly lifeCycle: LifeCycle,
  ) {
    this.#opened.add(this.#poller)
    const causes = [local.cameras.records, lifeCycle.state, this.#watchers, this.#awaited] as const
    this.#opened.add(combineLatest(causes).subscribe(() => this.#startOrStop()))
  }

  /** What the feeders say, also when it is the same as before. */
  get feederStates(): Pick<Subject<readonly FeederStateModel[]>, 'subscribe'> {
    return this.#answers
  }

  /** For a page that shows what the feeders are doing. Ends with the function that it gives. */
  watch(): () => void {
    this.#watchers.next(this.#watchers.value + 1)
    return () => this.#watchers.next(this.#watchers.value - 1)
  }

  /** These go on being asked, whatever they say, until they aren't among them any more. */
  await(cloudIds: Iterable<number>): void {
    this.#awaited.next(new Set(cloudIds))
  }

  /** Ends when the cloud has taken it. Never to be tried again unasked: each time feeds. */
  async feedNow({ id, cloudId }: AppCameraModel, seconds: number, speed: FeedingSpeed): Promise<void> {
    try {
      await this.cloud.send(feedNow(cloudId, seconds, speed))
      this.local.cameras.change(id, () => ({ feederDeviceState: 'feedRequested' }))
    } catch (error) {
      AppLogger.d(`onFeedNow: Failed to request onFeedNow ${AppFailure.from(error).code ?? ''} ${error}`)
      throw error
    }
  }

  /** What it had thrown on the day of a moment, in pounds. Undefined when nobody can tell. */
  async thrownOnDayOf(feeder: AppCameraModel, atMs: number): Promise<number | undefined> {
    const midnight = startOfDayIn(zoneOf(feeder), clockOf(feeder, atMs).toPlainDate())
    try {
      const { feedUsages } = await this.cloud.send(getFeedUsage(feeder.cloudId, 'Day', midnight))
      return feedUsages.reduce((sum, { consumpion }) => sum + consumpion, 0)
    } catch (error) {
      AppLogger.d(`Nobody tells what ${feeder.cloudId} has thrown: ${error}`)
      return undefined
    }
  }

  /** Asks at once, and from then on at the usual pace. */
  askNow(): void {
    this.#poller.dispose()
    this.#startOrStop('now')
  }

  dispose(): void {
    this.#opened.dispose()
    this.#answers.complete()
  }

  get #followed(): readonly number[] {
    const isShown = this.#watchers.value > 0
    const feeders = this.local.cameras.records.value?.filter(isFeederToAsk) ?? []
    return feeders
      .filter(feeder => this.#awaited.value.has(feeder.cloudId) || (isShown && isBusy(feeder)))
      .map(({ cloudId }) => cloudId)
  }

  #startOrStop(first?: 'now'): void {
    if (this.lifeCycle.state.value !== 'resumed' || this.#followed.length === 0) {
      this.#poller.dispose()
      return
    }
    const isLate = this.#awaited.value.size > 0 && ageMs(this.#askedAt) > everyMs
    this.#poller.start(first ?? (isLate ? 'now' : 'afterInterval'))
  }

  async #poll(signal: AbortSignal): Promise<'again'> {
    this.#askedAt = Date.now()
    const answer = this.local.cameras.ask()
    try {
      const states = await this.cloud.send(getFeederStates(this.#followed), { signal })
      if (signal.aborted) return 'again'
      const ids = new Map(this.local.cameras.records.value?.map(({ id, cloudId }) => [cloudId, id]))
      const fields = states.flatMap(state => {
        const id = ids.get(state.deviceId ?? Number.NaN)
        return id === undefined ? [] : [[id, feederStateFields(state)] as const]
      })
      answer.join(new Map(fields))
      this.#answers.next(states)
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`feedNowPolling: Failed to get state ${error}`)
    }
    return 'again'
  }
}

const isFeederToAsk = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'feeder' && hasPermission(camera, 'requestOnDemand')

const isBusy = ({ feederDeviceState, onDemandState }: AppCameraModel): boolean =>
  !isAtRest(feederDeviceState) || onDemandState === 'onDemandPending'
