import { BehaviorSubject, Subject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getFeederStates } from '../../cloud/operations/feeders'
import { feedNow, getFeedUsage } from '../../cloud/operations/feeding'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import { WatchedPoller } from '../../kernel/watched_poller'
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
  /** The feeders whose end is awaited, by their cloud ids. */
  readonly #awaited = new BehaviorSubject<ReadonlySet<number>>(new Set())
  readonly #answers = new Subject<readonly FeederStateModel[]>()
  readonly #poller: WatchedPoller

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: LocalCamerasUseCase,
    lifeCycle: Pick<LifeCycle, 'state'>,
  ) {
    this.#poller = this.#opened.add(
      new WatchedPoller(lifeCycle, {
        causes: [local.cameras.records, this.#awaited],
        everyMs: isWatched => (this.#followed(isWatched).length > 0 ? everyMs : undefined),
        ask: (signal, isWatched) => this.#ask(this.#followed(isWatched), signal),
      }),
    )
  }

  /** What the feeders say, also when it is the same as before. */
  get feederStates(): Pick<Subject<readonly FeederStateModel[]>, 'subscribe'> {
    return this.#answers
  }

  /** For a page that shows what the feeders are doing. Ends with the function that it gives. */
  watch(): () => void {
    return this.#poller.watch()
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
    this.#poller.askNow()
  }

  dispose(): void {
    this.#opened.dispose()
    this.#answers.complete()
  }

  #followed(isShown: boolean): readonly number[] {
    const feeders = this.local.cameras.records.value?.filter(isFeederToAsk) ?? []
    return feeders
      .filter(feeder => this.#awaited.value.has(feeder.cloudId) || (isShown && isBusy(feeder)))
      .map(({ cloudId }) => cloudId)
  }

  async #ask(cloudIds: readonly number[], signal: AbortSignal): Promise<void> {
    const answer = this.local.cameras.ask()
    try {
      const states = await this.cloud.send(getFeederStates(cloudIds), { signal })
      if (signal.aborted) return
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
  }
}

const isFeederToAsk = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'feeder' && hasPermission(camera, 'requestOnDemand')

const isBusy = ({ feederDeviceState, onDemandState }: AppCameraModel): boolean =>
  !isAtRest(feederDeviceState) || onDemandState === 'onDemandPending'
