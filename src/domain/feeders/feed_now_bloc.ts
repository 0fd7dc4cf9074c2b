import { combineLatest } from 'rxjs'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { getMillisecondsSince } from '../../kernel/clock'
import { commonTexts } from '../../kernel/common_texts'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { type AppCameraModel, isOverAnHourOld } from '../../models/camera/app_camera_model'
import { isHopperEmpty } from '../../models/camera/feeder_request_rules'
import { type FeederStateModel, isFeederIdle } from '../../models/camera/feeder_state'
import type { FeedingSpeed } from '../../models/feeders/feeder_program'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'
import { CamerasBloc } from '../devices/cameras_bloc'
import { BreadCrumbProvider } from '../devices/status_events/bread_crumb_provider'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'
import { FeedNowUseCase } from './feed_now_use_case'
import { getFeedNowAnalyticsProperties } from './feeder_analytics'
import { defineFeedingDurationPreference, defineFeedingSpeedPreference } from './feeder_choices'
import { isFeederUnreachable } from './feeder_errors'
import { feederMessageTexts as texts } from './feeder_message_texts'

const PendingFeeding = z.object({
  sentAt: z.number(),
  seconds: z.number(),
  /**
   * What is known about the request:
   * - `unclear`: in flight, or the response was lost
   * - `unseen`: the response was lost so late that the feeder may already have fed
   * - `taken`: accepted by the server
   * - `seen`: the feeder was seen feeding
   */
  is: z.enum(['unclear', 'unseen', 'taken', 'seen']),
  /**
   * How many pounds of feed the feeder had dispensed earlier on the day of the request. If the number is higher
   * later, the feeder has fed.
   */
  thrownBefore: z.optional(z.number()),
})
type PendingFeeding = z.infer<typeof PendingFeeding>

/**
 * Whether the feeder may still be busy with a feeding that has no result yet. Without a connection, the app doesn't learn
 * the result for days, but the feeding has long ended.
 */
export const isFeedingInProgress = (feeding: PendingFeeding | undefined): boolean =>
  feeding !== undefined && !isOverAnHourOld(feeding.sentAt)

/**
 * Returns the status of the request for a feeding, as far as the app knows. `unanswered`: the response was probably lost.
 * The app doesn't repeat the request, and may learn the result much later. Undefined if no feeding is in progress.
 */
export function getFeedingRequestStatus(
  feeding: PendingFeeding | undefined,
): 'sending' | 'unanswered' | 'accepted' | undefined {
  if (!feeding || !isFeedingInProgress(feeding)) return undefined
  if (feeding.is === 'taken' || feeding.is === 'seen') return 'accepted'
  return feeding.is === 'unclear' && getMillisecondsSince(feeding.sentAt) < unobservedLimitMs ? 'sending' : 'unanswered'
}

/** Requested feedings whose result the user hasn't been told yet, by feeder ID. */
const pendingFeedings = defineUserPreference('feeder_feedings', z.record(z.string(), PendingFeeding), {})

/** The result of a feeding. Each has a text in `feederMessageTexts`. */
type FeedingResult = 'success' | 'failed' | 'timedOut' | 'disconnected' | 'notTaken' | 'unknown'

/**
 * If the response was lost, the app waits this long for the feeder to start. If it's still idle then, the user reads
 * that the feeder didn't get the request.
 */
const deliveryLimitMs = 15_000
/**
 * Duration of the shortest feeding. If a response takes longer than this and is then lost, an idle feeder proves
 * nothing, since it may already have fed. The user then reads that the result is unknown.
 */
const shortestFeedingMs = 5000
/**
 * If the app only looks at the feeder this long after the request, for example after a restart, an idle feeder proves
 * nothing, either: the user reads that the result is unknown.
 */
const unobservedLimitMs = 30_000
/** If a feeder hasn't reported a result after this time, the user is told that the result is unknown. */
const resultLimitMs = 600_000
/** The user gets no message about the result of a feeding that was requested longer ago than this. */
const messageLimitMs = 24 * 60 * 60_000
/** Time limit for requests that only add details: why a feeding failed, or how much was dispensed. */
const detailsLimitMs = 5000

const dependenciesOf = (get: DependencyGetter) => ({
  requests: get(FeedNowUseCase),
  devices: get(LocalCamerasUseCase),
  cameras: get(CamerasBloc),
  statusEvents: get(BreadCrumbProvider),
  feedback: get(Feedback),
  preferences: get(PreferenceStore),
  analytics: get(AnalyticsUseCase),
})

/**
 * Feedings that the user requests with "Feed now", from the tap to the message about the result. The message appears on
 * any page, even after a restart of the app. Requests are never retried: the feeder could feed twice.
 */
export class FeedNowBloc {
  static readonly provided = provideWhileSignedIn(get => new FeedNowBloc(dependenciesOf(get)))

  /** Feeders with a request in flight. Their reported state isn't taken as the result of the feeding yet. */
  readonly #inFlight = new Set<string>()
  readonly #disposables = new DisposableResources()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#disposables.add(services.requests.feederStates.subscribe(states => this.#handleStates(states)))
    this.#disposables.add(
      combineLatest([this.pending.pipe(), services.devices.cameras.records.pipe()]).subscribe(
        ([pending, feeders = []]) =>
          services.requests.setAwaitedFeeders(feeders.flatMap(({ id, cloudId }) => (pending[id] ? cloudId : []))),
      ),
    )
  }

  /** Feedings without a result yet, by feeder ID. */
  get pending(): ObservableValue<Readonly<Record<string, PendingFeeding>>> {
    return this.services.preferences.of(pendingFeedings)
  }

  /** Requests a feeding. Never rejects: a message tells the user the result. */
  async feedNow(feeder: AppCameraModel, seconds: number, speed: FeedingSpeed): Promise<void> {
    const { id, name } = feeder
    if (isFeedingInProgress(this.pending.value[id])) return
    const sentAt = Date.now()
    this.services.feedback.clearMessage()
    this.#inFlight.add(id)
    this.#setPending(id, { sentAt, seconds, is: 'unclear' })
    const request = this.services.requests.feedNow(feeder, seconds, speed)
    // Load the amount dispensed before this feeding. The feeder only starts some seconds after the request, so there
    // is enough time.
    const dispensed = waitForResultOrTimeout(this.services.requests.loadDispensedPounds(feeder, sentAt), detailsLimitMs)
    void dispensed.then(thrownBefore => this.#changePending(id, { thrownBefore }))
    try {
      await request
      this.#changePending(id, { sentAt: Date.now(), is: 'taken' })
    } catch (error) {
      const failure = AppFailure.from(error)
      if (this.#disposables.isClosed) return
      if (failure.kind !== 'unclear') {
        this.#setPending(id, undefined)
        this.#track(feeder, 'Failed')
        const isUnreachable = isFeederUnreachable(failure)
        const refusal = failure.deviceRefusal ? commonTexts.deviceRefusals[failure.deviceRefusal] : texts.refused
        // If the feeder is unreachable, the cached data doesn't show this yet. So reload the device.
        if (isUnreachable) void this.services.cameras.refreshItem(id)
        return this.services.feedback.showMessage((isUnreachable ? texts.notSupported : refusal)(name), {
          type: 'error',
        })
      }
      const wasSeen = this.services.preferences.of(pendingFeedings).value[id]?.is === 'seen'
      if (!wasSeen && getMillisecondsSince(sentAt) > shortestFeedingMs) this.#changePending(id, { is: 'unseen' })
    } finally {
      this.#inFlight.delete(id)
    }
    // Load the feeder's state at once, while it's probably still feeding. Then the app knows that the next result
    // belongs to this feeding, not to an earlier one.
    this.services.requests.pollNow()
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #handleStates(states: readonly FeederStateModel[]): void {
    for (const [id, feeding] of Object.entries(this.pending.value)) {
      const feeder = this.services.devices.cameras.find(id)
      const state = states.find(({ deviceId }) => deviceId === feeder?.cloudId)
      if (!feeder) continue
      if (Date.now() - feeding.sentAt > messageLimitMs) {
        this.#setPending(id, undefined)
        continue
      }
      const result = this.#inFlight.has(id) ? undefined : resultOf(feeding, state)
      if (result) void this.#finish(feeder, result, feeding)
      else if (state && !isFeederIdle(state.state) && feeding.is !== 'seen') this.#changePending(id, { is: 'seen' })
    }
  }

  async #finish(feeder: AppCameraModel, reported: FeedingResult, feeding: PendingFeeding): Promise<void> {
    const { id, name } = feeder
    const result =
      (reported === 'unknown' || reported === 'notTaken') && (await this.#hasDispensed(feeder, feeding))
        ? 'success'
        : reported
    // If the feeding was hours ago, the user may have requested the next one meanwhile.
    if (this.#disposables.isClosed || this.pending.value[id]?.sentAt !== feeding.sentAt) return
    this.#setPending(id, undefined)
    this.#track(feeder, result === 'success' ? 'Success' : 'Failed')
    if (result === 'success') this.services.feedback.showMessage(texts.success(name), { type: 'successful' })
    await waitForResultOrTimeout(
      Promise.all([this.services.cameras.refreshItem(id), this.services.statusEvents.request.reload()]),
      detailsLimitMs,
    )
    if (result === 'success' || this.#disposables.isClosed) return
    const events = this.services.statusEvents.eventsByDevice.value.get(id) ?? []
    const { feedLevel } = this.services.devices.cameras.find(id) ?? feeder
    const isEmpty = feedLevel === 0 || isHopperEmpty({ feedLevel }, events)
    const reason =
      result !== 'failed' ? result : events.includes('feederMotorJam') ? 'jammed' : isEmpty ? 'empty' : result
    this.services.feedback.showMessage(texts[reason](name), { type: 'error' })
  }

  /**
   * Whether the feeder has dispensed feed since the request. Detects feedings that started and ended between two polls.
   */
  async #hasDispensed(feeder: AppCameraModel, { sentAt, thrownBefore }: PendingFeeding): Promise<boolean> {
    if (thrownBefore === undefined) return false
    this.#inFlight.add(feeder.id)
    const dispensed = await waitForResultOrTimeout(
      this.services.requests.loadDispensedPounds(feeder, sentAt),
      detailsLimitMs,
    )
    this.#inFlight.delete(feeder.id)
    return dispensed !== undefined && dispensed > thrownBefore
  }

  #track(feeder: AppCameraModel, result: 'Success' | 'Failed'): void {
    const seconds = this.services.preferences.of(defineFeedingDurationPreference(feeder.id)).value
    const speed = this.services.preferences.of(defineFeedingSpeedPreference(feeder.id)).value
    this.services.analytics.track(`Feed Now_Trigger_${result}`, getFeedNowAnalyticsProperties(feeder, seconds, speed))
  }

  #changePending(id: string, change: Partial<PendingFeeding>): void {
    const feeding = this.pending.value[id]
    if (feeding) this.#setPending(id, { ...feeding, ...change })
  }

  #setPending(id: string, feeding: PendingFeeding | undefined): void {
    this.services.preferences.change(pendingFeedings, ({ [id]: _, ...others }) =>
      feeding ? { ...others, [id]: feeding } : others,
    )
  }
}

/** Derives a feeding's result from the state that the feeder reports. Undefined while the result isn't clear yet. */
function resultOf(
  { is, sentAt, seconds }: PendingFeeding,
  reported: FeederStateModel | undefined,
): FeedingResult | undefined {
  const { state, lastFeedStatus } = reported ?? {}
  const age = getMillisecondsSince(sentAt)
  const hasTimeLeft = age < resultLimitMs
  if (!isFeederIdle(state)) return hasTimeLeft ? undefined : 'unknown'
  if (is === 'unseen') return 'unknown'
  if (is === 'unclear') return age < deliveryLimitMs ? undefined : age < unobservedLimitMs ? 'notTaken' : 'unknown'
  // A result that is reported before the feeding's duration has passed belongs to an earlier feeding.
  if (is === 'taken' && age < seconds * 1000) return undefined
  if (state === 'disconnected') return 'disconnected'
  if (lastFeedStatus && lastFeedStatus !== 'none') return lastFeedStatus
  return hasTimeLeft ? undefined : 'unknown'
}
