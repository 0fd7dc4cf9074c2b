import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import * as operations from '../../cloud/operations/feeding'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { Disposables } from '../../kernel/disposables'
import { AppFailure, type FailureKind } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { Poller } from '../../kernel/poller'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import {
  type FeederCalibrationStateModel,
  isCalibrating,
  isMeasuring,
  isSameMoment,
} from '../../models/feeders/feeder_calibration'
import { LifeCycle } from '../../platform/life_cycle'
import { Choices, userChoice } from '../../storage/choices'
import { CamerasBloc } from '../devices/cameras_bloc'
import { feederNewsTexts as texts } from './feeder_news_texts'
import { FeederProgramUseCase } from './feeder_program_use_case'
import { takesNoRequests } from './feeder_refusals'

const everyMs = 5000
/** So long the cloud may go on telling how it was before. */
const beginsWithinMs = 30_000

/** When this phone has asked feeders to measure that aren't done yet, by their ids. */
const begunMeasurings = userChoice('feeder_measurings', z.record(z.string(), z.number()), {})
/** What a feeder measures later somebody else has asked for. */
const longestMs = 24 * 60 * 60_000

const passing: readonly FailureKind[] = ['unreachable', 'timedOut', 'outage']

/** The cloud couldn't be asked. That says nothing about the feeder. */
const isPassing = (error: unknown): boolean => passing.includes(AppFailure.from(error).kind)

/** The feeder never heard that it was to measure: nothing is wrong with its hopper. */
export const wasNotAsked = (error: unknown): boolean => isPassing(error) || takesNoRequests(AppFailure.from(error))

type Feeder = Pick<AppCameraModel, 'id' | 'cloudId' | 'name'>

interface Followed {
  readonly feeder: Feeder
  readonly poller: Poller
  /** How it was before a measurement was asked for. Until that has begun, it says nothing about it. */
  readonly former: FeederCalibrationStateModel | undefined
  readonly since: number
}

/** What the cloud says of a feeder. `unknown` when it doesn't tell. */
export type CalibrationAnswer = FeederCalibrationStateModel | 'unknown'

/** Lets feeders measure how full they are, and follows those that do until they are done. */
export class CalibrationUseCase {
  static readonly provided = inHome(
    get =>
      new CalibrationUseCase(
        get(CloudProvider),
        get(CamerasBloc),
        get(FeederProgramUseCase),
        get(LifeCycle),
        get(Choices),
        get(Feedback),
      ),
  )

  readonly #states = new BehaviorSubject<ReadonlyMap<number, CalibrationAnswer>>(new Map())
  readonly #isLineLost = new BehaviorSubject(false)
  readonly #followed = new Map<number, Followed>()
  /** What the user is looking at is theirs to end. */
  readonly #held = new Set<string>()
  readonly #opened = new Disposables()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
    private readonly programs: Pick<FeederProgramUseCase, 'loadFeederPrograms'>,
    lifeCycle: Pick<LifeCycle, 'state'>,
    private readonly choices: Choices,
    private readonly feedback: Pick<Feedback, 'showMessage'>,
  ) {
    this.#opened.add(() => {
      for (const { poller } of this.#followed.values()) poller.dispose()
    })
    this.#opened.add(
      lifeCycle.state.subscribe(state => {
        for (const { poller } of this.#followed.values()) {
          if (state === 'resumed') poller.start('now')
          else poller.dispose()
        }
      }),
    )
  }

  /** By the feeders' cloud ids. `unknown` when the cloud doesn't tell; missing until it was asked. */
  get states(): Value<ReadonlyMap<number, CalibrationAnswer>> {
    return this.#states
  }

  /** The cloud can't be asked just now what comes of a measurement. It goes on being tried. */
  get isLineLost(): Value<boolean> {
    return this.#isLineLost
  }

  /**
   * For whoever shows a feeder. Asks only for one that has never been calibrated, and for one that this phone has let
   * measure and then left: that is ended, as nobody stands at the feeder any more.
   */
  look(feeder: AppCameraModel): void {
    const { id, cloudId, isCalibrated } = feeder
    const isLeft = this.#hasBegun(id)
    if (this.#held.has(id) || this.#followed.has(cloudId) || (this.#states.value.has(cloudId) && !isLeft)) return
    if (isCalibrated === false || isLeft) this.follow(feeder)
  }

  /** Asks at once, and then again as long as it measures. */
  follow(feeder: Feeder, former?: FeederCalibrationStateModel): void {
    this.#unfollow(feeder.cloudId)
    const poller = new Poller(everyMs, signal => this.#poll(feeder, signal))
    this.#followed.set(feeder.cloudId, { feeder, poller, former, since: Date.now() })
    poller.start('now')
  }

  /** Keeps a feeder's measurement from being ended while a page shows it. Ends with the function that it gives. */
  hold({ id }: Feeder): () => void {
    this.#held.add(id)
    return () => void this.#held.delete(id)
  }

  /** How much it holds, in pounds. Undefined when the cloud doesn't know or can't be asked. */
  async hopperSizeOf({ cloudId }: Feeder): Promise<number | undefined> {
    try {
      return (await this.cloud.send(operations.getFeederCalibration(cloudId))).hopperSize || undefined
    } catch (error) {
      AppLogger.d(`No hopper size: ${error}`)
      return undefined
    }
  }

  setEmptyLevel(feeder: Feeder, pounds: number): Promise<void> {
    return this.#measure(feeder, former => operations.setEmptyLevel(feeder.cloudId, pounds, former))
  }

  setFullLevel(feeder: Feeder): Promise<void> {
    return this.#measure(feeder, former => operations.setFullLevel(feeder.cloudId, former))
  }

  /** The full level of a hopper that wasn't emptied before. */
  setNoEmptyLevel(feeder: Feeder): Promise<void> {
    return this.#measure(feeder, former => operations.recalibrateNotEmpty(feeder.cloudId, former))
  }

  fillHopper(feeder: Feeder): Promise<void> {
    return this.#measure(feeder, former => operations.fillHopper(feeder.cloudId, former))
  }

  /** Never fails: what can't be ended ends by itself. */
  async cancel(feeder: Feeder): Promise<void> {
    this.#setBegun(feeder.id, false)
    this.#unfollow(feeder.cloudId)
    try {
      await this.cloud.send(operations.cancelCalibration(feeder.cloudId))
    } catch (error) {
      const { code, message } = AppFailure.from(error)
      AppLogger.d(`Failed to cancel calibration ${code} ${message}`)
    }
    // One that has been begun anew meanwhile has its own answers.
    if (!this.#opened.isClosed && !this.#hasBegun(feeder.id)) this.follow(feeder)
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** Ends when the feeder has begun. What comes of it, the states tell. */
  async #measure(
    feeder: Feeder,
    requestAfter: (former: FeederCalibrationStateModel) => Operation<void>,
  ): Promise<void> {
    // An answer about what was before would pass for the end of this one.
    this.#unfollow(feeder.cloudId)
    this.#setBegun(feeder.id, true)
    let former: FeederCalibrationStateModel | undefined
    try {
      former = await this.cloud.send(operations.getFeederCalibration(feeder.cloudId))
      await this.cloud.send(requestAfter(former))
    } catch (error) {
      const failure = AppFailure.from(error)
      AppLogger.d(`Failed to measure ${failure.code} ${error}`)
      // Perhaps it has begun all the same: that shows.
      if (failure.kind !== 'unclear') {
        this.#setBegun(feeder.id, false)
        // The phone thought it would listen. Whoever is told of this knows better by then.
        if (takesNoRequests(failure)) await this.cameras.refreshItem(feeder.id)
        throw error
      }
    }
    if (!this.#opened.isClosed) this.follow(feeder, former)
  }

  async #poll(feeder: Feeder, signal: AbortSignal): Promise<'again' | 'done'> {
    const { id, cloudId } = feeder
    const known = this.#states.value.get(cloudId)
    const isAwaited = this.#held.has(id) || this.#hasBegun(id) || (isKnown(known) && isMeasuring(known))
    try {
      const state = await this.cloud.send(operations.getFeederCalibration(cloudId), { signal })
      if (signal.aborted) return 'done'
      this.#isLineLost.next(false)
      const followed = this.#followed.get(cloudId)
      const hasBegun = !followed?.former || !isSameMoment(followed.former, state)
      if (!hasBegun && ageMs(followed?.since ?? 0) < beginsWithinMs) return 'again'
      // From now on all that it says is new, also when it is the same as before and has no date.
      if (followed && hasBegun) this.#followed.set(cloudId, { ...followed, former: undefined })
      if (isMeasuring(state) && this.#hasBegun(id) && !this.#held.has(id) && !isCalibrating(state)) {
        this.feedback.showMessage(texts.stoppedMeasuring(feeder.name))
        void this.cancel(feeder)
        return 'done'
      }
      this.#put(cloudId, hasBegun ? state : 'unknown')
      if (isMeasuring(state)) return 'again'
    } catch (error) {
      if (signal.aborted) return 'done'
      const isLineLost = isPassing(error)
      this.#isLineLost.next(isLineLost)
      if (isLineLost && isAwaited) return 'again'
      AppLogger.d(`Failed to get calibration state for ${cloudId}: ${error}`)
      if (!isLineLost) this.#put(cloudId, 'unknown')
    }
    this.#followed.delete(cloudId)
    this.#setBegun(id, false)
    if (isAwaited) {
      void this.cameras.refreshItem(id)
      // The cloud may have switched some off while the feeder couldn't follow them.
      void this.programs.loadFeederPrograms('after')
    }
    return 'done'
  }

  #unfollow(cloudId: number): void {
    this.#followed.get(cloudId)?.poller.dispose()
    this.#followed.delete(cloudId)
  }

  #put(cloudId: number, state: CalibrationAnswer): void {
    this.#states.next(new Map(this.#states.value).set(cloudId, state))
  }

  #hasBegun(id: string): boolean {
    const at = this.choices.of(begunMeasurings).value[id]
    return at !== undefined && Date.now() - at < longestMs
  }

  #setBegun(id: string, hasBegun: boolean): void {
    if (this.#hasBegun(id) === hasBegun) return
    this.choices.change(begunMeasurings, ({ [id]: _, ...others }) => ({
      ...others,
      ...(hasBegun && { [id]: Date.now() }),
    }))
  }
}

const isKnown = (state: CalibrationAnswer | undefined): state is FeederCalibrationStateModel =>
  state !== undefined && state !== 'unknown'
