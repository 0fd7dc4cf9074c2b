import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { inHome } from '../../../kernel/scope'
import type { Value } from '../../../kernel/state'
import type { CamerasPageCommandArg } from '../cameras_routes'
import { type EntryStep, entrySteps } from './entry_steps'
import { QuietMoment } from './quiet_moment'

/** What isn't known by then is told the next time: nobody wants to be stopped in the middle of something. */
const patienceMs = 10_000
/** What is ready when the one before it closes follows at once, instead of letting the list flash up in between. */
const followsWithinMs = 100

/**
 * What there is to say when the home has opened. All steps look at the same time whether they have something; then one
 * opens after the other, each at most once as long as the home lives.
 */
export class EntrySequence {
  static readonly provided = inHome(get => {
    const quiet = get(QuietMoment)
    // Who only looks around has nothing to be told.
    if (get(CloudProvider).isDemoMode) return new EntrySequence([], quiet)
    const [tokens, analytics] = [get(TokenStorageUseCase), get(AnalyticsUseCase)]
    // The push service keeps messages for this moment.
    const callPush = async () => analytics.trackForPush('home_event', await tokens.read('userId'))
    return new EntrySequence(entrySteps(get), quiet, callPush)
  })

  readonly #isOver = new BehaviorSubject(false)
  #hasBegun = false

  constructor(
    private readonly steps: readonly EntryStep[],
    private readonly quiet: Pick<QuietMoment, 'next'>,
    private readonly onOver: () => Promise<void> = async () => {},
  ) {}

  /** From then on other things may open by themselves. */
  get isOver(): Value<boolean> {
    return this.#isOver
  }

  /** As soon as the user has their list. Only the first call counts. */
  async begin(from?: CamerasPageCommandArg): Promise<void> {
    if (this.#hasBegun) return
    this.#hasBegun = true
    const late = new Promise<undefined>(resolve => setTimeout(resolve, patienceMs))
    const found = this.steps.map(step => Promise.race([step(from).catch(noteFailure), late]))
    let closedAt = Number.NEGATIVE_INFINITY
    for (const each of found) {
      const open = await each
      if (!open) continue
      const isFollowing = performance.now() - closedAt < followsWithinMs
      if (!(await this.quiet.next(isFollowing ? 0 : undefined))) return
      await open().catch(noteFailure)
      closedAt = performance.now()
    }
    this.#isOver.next(true)
    await this.onOver().catch(noteFailure)
  }
}

function noteFailure(error: unknown): undefined {
  AppLogger.w(`A step of the home’s opening is left out: ${error}`)
}
