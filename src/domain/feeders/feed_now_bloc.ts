import { combineLatest } from 'rxjs'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { ageMs } from '../../kernel/clock'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { type FeederStateModel, isAtRest } from '../../models/camera/feeder_state'
import type { FeedingSpeed } from '../../models/feeders/feeder_program'
import { Choices, userChoice } from '../../storage/choices'
import { withPatience } from '../../utils/with_patience'
import { BreadCrumbProvider } from '../devices/bread_crumb_provider'
import { CamerasBloc } from '../devices/cameras_bloc'
import { LocalCamerasUseCase } from '../devices/local_cameras_use_case'
import { FeedNowUseCase } from './feed_now_use_case'
import { feedProperties } from './feeder_analytics'
import { lastSeconds, lastSpeed } from './feeder_choices'
import { feederNewsTexts as texts } from './feeder_news_texts'
import { takesNoRequests } from './feeder_refusals'

const OpenFeeding = z.object({
  sentAt: z.number(),
  seconds: z.number(),
  /**
   * Whether the cloud has said that it took the request, or the feeder was seen at it. Else nobody knows: it shows soon,
   * unless the feeder may have done it while nobody looked.
   */
  is: z.enum(['unclear', 'unseen', 'taken', 'seen']),
  /** What it had thrown on that day before, in pounds: when it's more later, it has fed. */
  thrownBefore: z.optional(z.number()),
})
type OpenFeeding = z.infer<typeof OpenFeeding>

/** What was asked for and hasn't been told of yet, by the feeders' ids. */
const openFeedings = userChoice('feeder_feedings', z.record(z.string(), OpenFeeding), {})

/** How a feeding ended. Each has its sentence. */
type End = 'success' | 'failed' | 'timedOut' | 'disconnected' | 'notTaken' | 'unknown'

/** So long after a request without an answer a feeder that does nothing most likely hasn't got it. */
const deliveryMs = 15_000
/** After a longer silence it may have fed and be at rest again. */
const shortestMs = 5000
/** The same when the app was closed meanwhile. */
const unseenMs = 30_000
/** A feeder that hasn't told by then won't. */
const patienceMs = 600_000
/** Who has been away for longer has other things to hear of. */
const worthTellingMs = 24 * 60 * 60_000
/** A reason or a proof that comes later than that isn't waited for. */
const reasonMs = 5000

/**
 * The feedings that the user asks for, from the tap to their end, wherever they are by then, and also when the app was
 * closed meanwhile. None is ever asked for twice by itself.
 */
export class FeedNowBloc {
  static readonly provided = inHome(
    get =>
      new FeedNowBloc(
        get(FeedNowUseCase),
        get(LocalCamerasUseCase),
        get(CamerasBloc),
        get(BreadCrumbProvider),
        get(Feedback),
        get(Choices),
        get(AnalyticsUseCase),
      ),
  )

  /** Their end isn't to be told yet: a request is on its way. */
  readonly #busy = new Set<string>()
  readonly #opened = new Disposables()

  constructor(
    private readonly requests: Pick<FeedNowUseCase, 'feedNow' | 'thrownOnDayOf' | 'askNow' | 'await' | 'feederStates'>,
    private readonly local: LocalCamerasUseCase,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
    private readonly crumbs: Pick<BreadCrumbProvider, 'refresh' | 'eventsByDevice'>,
    private readonly feedback: Pick<Feedback, 'showMessage' | 'forgetMessage'>,
    private readonly choices: Choices,
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
  ) {
    this.#opened.add(requests.feederStates.subscribe(states => this.#follow(states)))
    this.#opened.add(
      combineLatest([this.open.pipe(), local.cameras.records.pipe()]).subscribe(([open, feeders = []]) =>
        requests.await(feeders.flatMap(({ id, cloudId }) => (open[id] ? cloudId : []))),
      ),
    )
  }

  /** The feedings whose end isn't known yet, by the feeders' ids. Until then nobody can ask for another. */
  get open(): Value<Readonly<Record<string, OpenFeeding>>> {
    return this.choices.of(openFeedings)
  }

  /** Never fails: the user hears how it went. */
  async feedNow(feeder: AppCameraModel, seconds: number, speed: FeedingSpeed): Promise<void> {
    const { id, name } = feeder
    if (this.open.value[id]) return
    const sentAt = Date.now()
    this.feedback.forgetMessage()
    this.#busy.add(id)
    this.#note(id, { sentAt, seconds, is: 'unclear' })
    const asking = this.requests.feedNow(feeder, seconds, speed)
    // Only then, as the request itself matters more; it takes the feeder some seconds to throw.
    const thrown = withPatience(this.requests.thrownOnDayOf(feeder, sentAt), reasonMs)
    void thrown.then(thrownBefore => this.#change(id, { thrownBefore }))
    try {
      await asking
      this.#change(id, { sentAt: Date.now(), is: 'taken' })
    } catch (error) {
      const failure = AppFailure.from(error)
      if (this.#opened.isClosed) return
      if (failure.kind !== 'unclear') {
        this.#note(id, undefined)
        this.#report(feeder, 'Failed')
        const isDeaf = takesNoRequests(failure)
        // The phone thought it would listen.
        if (isDeaf) void this.cameras.refreshItem(id)
        return this.feedback.showMessage((isDeaf ? texts.notSupported : texts.refused)(name), { type: 'error' })
      }
      const wasSeen = this.choices.of(openFeedings).value[id]?.is === 'seen'
      if (!wasSeen && ageMs(sentAt) > shortestMs) this.#change(id, { is: 'unseen' })
    } finally {
      this.#busy.delete(id)
    }
    // An old end looks like a new one: once the feeder was seen at it, the next end is the right one.
    this.requests.askNow()
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #follow(states: readonly FeederStateModel[]): void {
    for (const [id, feeding] of Object.entries(this.open.value)) {
      const feeder = this.local.cameras.find(id)
      const state = states.find(({ deviceId }) => deviceId === feeder?.cloudId)
      if (!feeder) continue
      if (Date.now() - feeding.sentAt > worthTellingMs) {
        this.#note(id, undefined)
        continue
      }
      const end = this.#busy.has(id) ? undefined : endOf(feeding, state)
      if (end) void this.#settle(feeder, end, feeding)
      else if (state && !isAtRest(state.state) && feeding.is !== 'seen') this.#change(id, { is: 'seen' })
    }
  }

  async #settle(feeder: AppCameraModel, told: End, feeding: OpenFeeding): Promise<void> {
    const { id, name } = feeder
    const end =
      (told === 'unknown' || told === 'notTaken') && (await this.#hasThrown(feeder, feeding)) ? 'success' : told
    if (this.#opened.isClosed) return
    this.#note(id, undefined)
    this.#report(feeder, end === 'success' ? 'Success' : 'Failed')
    if (end === 'success') this.feedback.showMessage(texts.success(name), { type: 'successful' })
    await withPatience(Promise.all([this.cameras.refreshItem(id), this.crumbs.refresh()]), reasonMs)
    if (end === 'success' || this.#opened.isClosed) return
    const events = this.crumbs.eventsByDevice.value.get(id) ?? []
    const isEmpty = this.local.cameras.find(id)?.feedLevel === 0 || events.includes('emptyFeedLevel')
    const reason = end !== 'failed' ? end : events.includes('feederMotorJam') ? 'jammed' : isEmpty ? 'empty' : end
    this.feedback.showMessage(texts[reason](name), { type: 'error' })
  }

  /** Nobody has seen it at work. What it has thrown since tells more than its rest. */
  async #hasThrown(feeder: AppCameraModel, { sentAt, thrownBefore }: OpenFeeding): Promise<boolean> {
    if (thrownBefore === undefined) return false
    this.#busy.add(feeder.id)
    const thrown = await withPatience(this.requests.thrownOnDayOf(feeder, sentAt), reasonMs)
    this.#busy.delete(feeder.id)
    return thrown !== undefined && thrown > thrownBefore
  }

  #report(feeder: AppCameraModel, end: 'Success' | 'Failed'): void {
    const seconds = this.choices.of(lastSeconds(feeder.id)).value
    const speed = this.choices.of(lastSpeed(feeder.id)).value
    this.analytics.track(`Feed Now_Trigger_${end}`, feedProperties(feeder, seconds, speed))
  }

  #change(id: string, change: Partial<OpenFeeding>): void {
    const feeding = this.open.value[id]
    if (feeding) this.#note(id, { ...feeding, ...change })
  }

  #note(id: string, feeding: OpenFeeding | undefined): void {
    this.choices.change(openFeedings, ({ [id]: _, ...others }) => (feeding ? { ...others, [id]: feeding } : others))
  }
}

/** Undefined while it isn't over, or nobody can tell yet. */
function endOf({ is, sentAt, seconds }: OpenFeeding, told: FeederStateModel | undefined): End | undefined {
  const { state, lastFeedStatus } = told ?? {}
  const age = ageMs(sentAt)
  const hasTimeLeft = age < patienceMs
  if (!isAtRest(state)) return hasTimeLeft ? undefined : 'unknown'
  if (is === 'unseen') return 'unknown'
  if (is === 'unclear') return age < deliveryMs ? undefined : age < unseenMs ? 'notTaken' : 'unknown'
  // It can't be over before it has lasted: this is the end of the one before.
  if (is === 'taken' && age < seconds * 1000) return undefined
  if (state === 'disconnected') return 'disconnected'
  if (lastFeedStatus && lastFeedStatus !== 'none') return lastFeedStatus
  return hasTimeLeft ? undefined : 'unknown'
}
