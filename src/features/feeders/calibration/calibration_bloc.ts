import { BehaviorSubject, distinctUntilChanged, map, skip } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import {
  type CalibrationUseCase,
  type FeederCalibrationStatus,
  isFeederRequestNotDelivered,
} from '../../../domain/feeders/calibration_use_case'
import {
  defineFailedCalibrationCountPreference,
  defineHopperCapacityPreference,
} from '../../../domain/feeders/feeder_choices'
import { DisposableResources } from '../../../kernel/disposables'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederCalibrationState } from '../../../models/feeders/feeder_calibration'
import type { PreferenceStore } from '../../../storage/preference_store'

/** The steps of the calibration page. */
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

/** The steps of the calibration page that appear after a first failed measurement and offer to repeat it. */
export const calibrationStepsWithRetry: readonly CalibrationEvent[] = [
  'emptyLevelError',
  'fullLevelError',
  'insufficientDistance',
]

const stepOfState: Partial<Record<FeederCalibrationState, CalibrationEvent>> = {
  gettingEmptyLevel: 'settingEmptyLevel',
  gettingFullLevel: 'settingFullLevel',
  emptyLevelReceived: 'fillHopper',
  customLevelReceived: 'settingWeight',
  calibrated: 'completed',
  gettingFullLevelIncorrectLevels: 'fullLevelEmptyLevel',
  gettingEmptyLevelTimedOut: 'emptyLevelError',
  gettingEmptyFailed: 'emptyLevelError',
  gettingFullLevelTimedOut: 'fullLevelError',
  gettingFullLevelFailed: 'fullLevelError',
  gettingFullLevelInsufficientDistance: 'insufficientDistance',
}

/**
 * The calibration of one feeder. The current step depends on the state that the feeder reports and on the user's
 * actions. After a first failed measurement, the user can retry; a second failure ends the calibration. The number of
 * failures is stored, so closing the page doesn't reset it.
 */
export class CalibrationBloc {
  readonly #step: BehaviorSubject<CalibrationEvent>
  readonly #keepsOldEmptyLevel = new BehaviorSubject(false)
  readonly #disposables = new DisposableResources()

  constructor(
    readonly feeder: AppCameraModel,
    readonly isRecalibration: boolean,
    private readonly calibration: CalibrationUseCase,
    private readonly preferences: PreferenceStore,
  ) {
    this.#step = new BehaviorSubject<CalibrationEvent>('initialPage')
    this.#disposables.add(calibration.preventCancel(feeder))
    const reportedStates = calibration.states.pipe(
      map(states => states.get(feeder.cloudId)),
      distinctUntilChanged(),
    )
    // A recalibration skips the first reported state, which dates from before the recalibration started.
    const relevant = isRecalibration ? reportedStates.pipe(skip(1)) : reportedStates
    this.#disposables.add(relevant.subscribe(state => this.#handleState(state)))
    if (!isRecalibration) calibration.startPolling(feeder)
    void calibration.loadHopperSize(feeder).then(pounds => {
      if (pounds && this.#step.value === 'initialPage') this.chooseHopperSize(pounds)
    })
  }

  get step(): ObservableValue<CalibrationEvent> {
    return this.#step
  }

  /**
   * Whether the old empty level stays, because the user calibrates again without emptying the hopper. Becomes false if
   * the feeder measures the empty hopper after all, because its levels didn't match.
   */
  get keepsOldEmptyLevel(): ObservableValue<boolean> {
    return this.#keepsOldEmptyLevel
  }

  /** The hopper's capacity in pounds. */
  get hopperSize(): ObservableValue<number> {
    return this.preferences.of(defineHopperCapacityPreference(this.feeder.id))
  }

  show(step: 'initialPage' | 'settingWeight' | 'emptyLevel' | 'fillHopper' | 'fullLevel'): void {
    this.#step.next(step)
  }

  /** Skips the steps for measuring the empty hopper. */
  keepOldEmptyLevel(): void {
    this.#keepsOldEmptyLevel.next(true)
    this.show('fillHopper')
  }

  chooseHopperSize(pounds: number): void {
    this.preferences.set(defineHopperCapacityPreference(this.feeder.id), pounds)
  }

  setHopperSize(pounds: number): void {
    this.chooseHopperSize(pounds)
    this.show('emptyLevel')
  }

  async sendEmptyLevel(): Promise<void> {
    this.#keepsOldEmptyLevel.next(false)
    await this.#measure('settingEmptyLevel', 'emptyLevelError', () =>
      this.calibration.setEmptyLevel(this.feeder, this.hopperSize.value),
    )
  }

  async sendFullLevel(): Promise<void> {
    await this.#measure('settingFullLevel', 'fullLevelError', () =>
      this.#keepsOldEmptyLevel.value
        ? this.calibration.setNoEmptyLevel(this.feeder)
        : this.calibration.setFullLevel(this.feeder),
    )
  }

  addErrors(count = 1): void {
    this.preferences.change(defineFailedCalibrationCountPreference(this.feeder.id), previous => previous + count)
  }

  /** Resets the number of failed measurements for the next calibration. The chosen hopper size is kept. */
  reset(): void {
    this.preferences.set(defineFailedCalibrationCountPreference(this.feeder.id), 0)
  }

  cancelCalibration(): Promise<void> {
    return this.calibration.cancel(this.feeder)
  }

  dispose(): void {
    this.#disposables.dispose()
    this.#step.complete()
    this.#keepsOldEmptyLevel.complete()
  }

  get #errorCount(): number {
    return this.preferences.of(defineFailedCalibrationCountPreference(this.feeder.id)).value
  }

  /**
   * Starts a measurement. If the request never reached the feeder, rejects and goes back to the previous step. This
   * doesn't count as a failed measurement.
   */
  async #measure(
    measuringStep: 'settingEmptyLevel' | 'settingFullLevel',
    errorStep: CalibrationEvent,
    startMeasurement: () => Promise<void>,
  ): Promise<void> {
    const previousStep = this.#step.value
    if (this.#errorCount > 1) this.preferences.set(defineFailedCalibrationCountPreference(this.feeder.id), 0)
    this.#step.next(measuringStep)
    try {
      await startMeasurement()
    } catch (error) {
      AppLogger.d(`The feeder didn’t start measuring: ${error}`)
      if (this.#step.value !== measuringStep) return
      if (!isFeederRequestNotDelivered(error)) return this.#step.next(this.#limitRetries(errorStep))
      if (calibrationStepsWithRetry.includes(previousStep)) this.addErrors(-1)
      this.#step.next(previousStep === 'fullLevelEmptyLevel' ? 'emptyLevel' : previousStep)
      throw error
    }
  }

  #handleState(state: FeederCalibrationStatus | undefined): void {
    const currentStep = this.#step.value
    const isWaiting = currentStep === 'settingEmptyLevel' || currentStep === 'settingFullLevel'
    if (state === undefined) return
    if (state === 'unknown' || state.state === 'notCalibrated') {
      const errorStep = currentStep === 'settingFullLevel' ? 'fullLevelError' : 'emptyLevelError'
      if (isWaiting || this.#errorCount > 0) this.#setStep(this.#limitRetries(errorStep))
      return
    }
    // Ignore measurements after a refill, which have their own page, and results that this page isn't waiting for.
    if (state.type === 'fromFillHopper' || (state.state === 'calibrated' && !isWaiting)) return
    const step = stepOfState[state.state] ?? 'initialPage'
    if (step === 'fillHopper') this.preferences.set(defineFailedCalibrationCountPreference(this.feeder.id), 0)
    this.#setStep(this.#limitRetries(step))
  }

  /** Replaces a step that offers to repeat a measurement if an earlier one has failed, too. */
  #limitRetries(step: CalibrationEvent): CalibrationEvent {
    if (this.#errorCount === 0 || !calibrationStepsWithRetry.includes(step)) return step
    if (this.#errorCount !== 1) return 'initialPage'
    return step === 'emptyLevelError' ? 'failedSetEmptyLevel' : 'failedSetFullLevel'
  }

  #setStep(step: CalibrationEvent): void {
    if (step !== this.#step.value) this.#step.next(step)
  }
}
