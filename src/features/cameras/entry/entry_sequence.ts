import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Arrival } from '../../../domain/home/app_link'
import type { CamerasPageCommandArg, EntryStep } from '../../../domain/home/entry_step'
import { QuietMoment } from '../../../domain/home/quiet_moment'
import { type Get, inHome } from '../../../kernel/scope'
import type { Value } from '../../../kernel/state'
import { Choices, phoneChoice } from '../../../storage/choices'
import { loadEntrySteps } from './entry_steps'

/** What isn't known by then is told the next time: nobody wants to be stopped in the middle of something. */
const patienceMs = 10_000
/** What is ready when the one before it closes follows at once, instead of letting the list flash up in between. */
const followsWithinMs = 100

/** The day on which the user was last told something that can wait. */
const lastNewsDay = phoneChoice('last_news_day', z.string(), '')
const canWait = ({ place }: EntryStep) => place === 'news' || place === 'question'

/**
 * What there is to say when the home has opened. All steps look at the same time whether they have something; then one
 * opens after the other, each at most once as long as the home lives.
 */
export class EntrySequence {
  static readonly provided = inHome(get => {
    // Who only looks around has nothing to be told.
    if (get(CloudProvider).isDemoMode) return new EntrySequence(get, async () => [])
    const analytics = get(AnalyticsUseCase)
    // The push service keeps messages for this moment.
    const callPush = () => analytics.trackForPush('home_event')
    return new EntrySequence(get, loadEntrySteps, callPush)
  })

  readonly #isOver = new BehaviorSubject(false)
  readonly #quiet: Pick<QuietMoment, 'next'>
  readonly #choices: Choices
  readonly #arrival: Arrival
  #hasBegun = false

  constructor(
    private readonly get: Get,
    private readonly loadSteps: () => Promise<readonly EntryStep[]>,
    private readonly onOver: () => Promise<void> = async () => {},
  ) {
    this.#quiet = get(QuietMoment)
    this.#choices = get(Choices)
    this.#arrival = get(Arrival)
  }

  /** From then on other things may open by themselves. */
  get isOver(): Value<boolean> {
    return this.#isOver
  }

  /** As soon as the user has their list. Only the first call counts. */
  async begin(from?: CamerasPageCommandArg): Promise<void> {
    if (this.#hasBegun) return
    this.#hasBegun = true
    const late = new Promise<undefined>(resolve => setTimeout(resolve, patienceMs))
    const steps = (await Promise.race([this.loadSteps(), late])) ?? []
    const found = steps.map(step => ({
      step,
      whenKnown: this.#isDue(step) && Promise.race([step.find(this.get, from).catch(noteFailure), late]),
    }))
    let closedAt = Number.NEGATIVE_INFINITY
    for (const { step, whenKnown } of found) {
      const open = await whenKnown
      // Who follows a link wants to see what it leads to.
      if (this.#arrival.isByLink) return
      if (!open || !this.#isDue(step)) continue
      const isFollowing = performance.now() - closedAt < followsWithinMs
      if (!(await this.#quiet.next(isFollowing ? 0 : undefined)) || this.#arrival.isByLink) return
      if (canWait(step)) this.#choices.set(lastNewsDay, today())
      await open().catch(noteFailure)
      closedAt = performance.now()
    }
    this.#isOver.next(true)
    await this.onOver().catch(noteFailure)
  }

  #isDue(step: EntryStep): boolean {
    return !canWait(step) || this.#choices.of(lastNewsDay).value !== today()
  }
}

const today = () => Temporal.Now.plainDateISO().toString()

function noteFailure(error: unknown): undefined {
  AppLogger.w(`A step of the home’s opening is left out: ${error}`)
}
