import { BehaviorSubject, distinctUntilChanged, map, skip } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import {
  type CalibrationAnswer,
  type CalibrationUseCase,
  wasNotAsked,
} from '../../../domain/feeders/calibration_use_case'
import { calibrationErrors, lastHopperSize } from '../../../domain/feeders/feeder_choices'
import { Disposables } from '../../../kernel/disposables'
import type { Value } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederCalibrationState } from '../../../models/feeders/feeder_calibration'
import type { Choices } from '../../../storage/choices'

/** What the calibration page shows. */
export type CalibrationEvent =
  | 'initialPage'
  | 'settingWeight'
  | 'emptyLevel'
  | 'settingEmptyLevel'
  | 'emptyLevelError'
  | 'failedSetEmptyLevel'
  | 'fillHopper'
  | 'fullLevel'
  | 'settingFullLevel'
  | 'fullLevelError'
  | 'insufficientDistance'
  | 'fullLevelEmptyLevel'
  | 'failedSetFullLevel'
  | 'completed'

/** From these another try begins. */
export const failedOnce: readonly CalibrationEvent[] = ['emptyLevelError', 'fullLevelError', 'insufficientDistance']

const ofEmptyLevel: readonly (FeederCalibrationState | undefined)[] = [
  'gettingEmptyLevelTimedOut',
  'gettingEmptyFailed',
]

const steps: Partial<Record<FeederCalibrationState, CalibrationEvent | 'failure'>> = {
  gettingEmptyLevel: 'settingEmptyLevel',
  gettingFullLevel: 'settingFullLevel',
  emptyLevelReceived: 'fillHopper',
  customLevelReceived: 'settingWeight',
  calibrated: 'completed',
  gettingFullLevelIncorrectLevels: 'fullLevelEmptyLevel',
  gettingEmptyLevelTimedOut: 'failure',
  gettingEmptyFailed: 'failure',
  gettingFullLevelTimedOut: 'failure',
  gettingFullLevelFailed: 'failure',
  gettingFullLevelInsufficientDistance: 'failure',
}

/**
 * Leads through the calibration of one feeder. What the feeder says and what the user does both move it on. The first
 * failure of a level offers another try, the second ends it; that is remembered when the page closes in between.
 */
export class CalibrationBloc {
  readonly #step: BehaviorSubject<CalibrationEvent>
  readonly #opened = new Disposables()

  constructor(
    readonly feeder: AppCameraModel,
    /** The feeder knows its levels already, and is to learn them anew. */
    readonly isRecalibration: boolean,
    private readonly calibration: CalibrationUseCase,
    private readonly choices: Choices,
  ) {
    this.#step = new BehaviorSubject<CalibrationEvent>('initialPage')
    this.#opened.add(calibration.hold(feeder))
    const answers = calibration.states.pipe(
      map(states => states.get(feeder.cloudId)),
      distinctUntilChanged(),
    )
    // What a feeder said before somebody began anew has nothing to do with it.
    const relevant = isRecalibration ? answers.pipe(skip(1)) : answers
    this.#opened.add(relevant.subscribe(answer => this.#follow(answer)))
    if (!isRecalibration) calibration.follow(feeder)
    void calibration.hopperSizeOf(feeder).then(pounds => {
      if (pounds && this.#step.value === 'initialPage') this.chooseHopperSize(pounds)
    })
  }

  get step(): Value<CalibrationEvent> {
    return this.#step
  }

  /** In pounds. */
  get hopperSize(): Value<number> {
    return this.choices.of(lastHopperSize(this.feeder.id))
  }

  show(step: 'initialPage' | 'settingWeight' | 'emptyLevel' | 'fillHopper' | 'fullLevel'): void {
    this.#step.next(step)
  }

  chooseHopperSize(pounds: number): void {
    this.choices.set(lastHopperSize(this.feeder.id), pounds)
  }

  setHopperSize(pounds: number): void {
    this.chooseHopperSize(pounds)
    this.show('emptyLevel')
  }

  async sendEmptyLevel(): Promise<void> {
    await this.#measure('settingEmptyLevel', 'gettingEmptyFailed', () =>
      this.calibration.setEmptyLevel(this.feeder, this.hopperSize.value),
    )
  }

  async sendFullLevel(isHopperNotEmpty: boolean): Promise<void> {
    await this.#measure('settingFullLevel', 'gettingFullLevelFailed', () =>
      isHopperNotEmpty ? this.calibration.setNoEmptyLevel(this.feeder) : this.calibration.setFullLevel(this.feeder),
    )
  }

  addErrors(count = 1): void {
    this.choices.change(calibrationErrors(this.feeder.id), former => former + count)
  }

  /** The next calibration begins without failures, at the size that was chosen. */
  reset(): void {
    this.choices.set(calibrationErrors(this.feeder.id), 0)
  }

  cancelCalibration(): Promise<void> {
    return this.calibration.cancel(this.feeder)
  }

  dispose(): void {
    this.#opened.dispose()
    this.#step.complete()
  }

  get #errors(): number {
    return this.choices.of(calibrationErrors(this.feeder.id)).value
  }

  /** Fails, and leaves the step as it was, when the feeder couldn't be asked: then nothing is wrong with its hopper. */
  async #measure(
    during: 'settingEmptyLevel' | 'settingFullLevel',
    failure: FeederCalibrationState,
    begin: () => Promise<void>,
  ): Promise<void> {
    const former = this.#step.value
    if (this.#errors > 1) this.choices.set(calibrationErrors(this.feeder.id), 0)
    this.#step.next(during)
    try {
      await begin()
    } catch (error) {
      AppLogger.d(`The feeder didn’t begin to measure: ${error}`)
      if (this.#step.value !== during) return
      if (!wasNotAsked(error)) return this.#step.next(this.#failureOf(failure))
      if (failedOnce.includes(former)) this.addErrors(-1)
      this.#step.next(former === 'fullLevelEmptyLevel' ? 'emptyLevel' : former)
      throw error
    }
  }

  #follow(answer: CalibrationAnswer | undefined): void {
    const present = this.#step.value
    const isWaiting = present === 'settingEmptyLevel' || present === 'settingFullLevel'
    if (answer === undefined) return
    if (answer === 'unknown' || answer.state === 'notCalibrated') {
      const failed = present === 'settingFullLevel' ? 'gettingFullLevelFailed' : 'gettingEmptyFailed'
      if (isWaiting || this.#errors > 0) this.#go(this.#failureOf(failed))
      return
    }
    // Refills have a page of their own.
    if (answer.type === 'fromFillHopper' || (answer.state === 'calibrated' && !isWaiting)) return
    const step = steps[answer.state] ?? 'initialPage'
    if (step === 'fillHopper') this.choices.set(calibrationErrors(this.feeder.id), 0)
    this.#go(step === 'failure' ? this.#failureOf(answer.state) : step)
  }

  #failureOf(state: FeederCalibrationState): CalibrationEvent {
    const isEmptyLevel = ofEmptyLevel.includes(state)
    if (this.#errors === 1) return isEmptyLevel ? 'failedSetEmptyLevel' : 'failedSetFullLevel'
    if (this.#errors !== 0) return 'initialPage'
    if (state === 'gettingFullLevelInsufficientDistance') return 'insufficientDistance'
    return isEmptyLevel ? 'emptyLevelError' : 'fullLevelError'
  }

  #go(step: CalibrationEvent): void {
    if (step !== this.#step.value) this.#step.next(step)
  }
}
