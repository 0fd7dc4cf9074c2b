import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import type { ApiCall } from '../../cloud/api_call'
import * as calibration from '../../cloud/api_calls/feeder_calibration'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../kernel/clock'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure, type FailureKind } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { Poller } from '../../kernel/poller'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import {
  type FeederCalibrationStateModel,
  isCalibrating,
  isFeederCalibrationUnchanged,
  isMeasuring,
} from '../../models/feeders/feeder_calibration'
import { AppLifeCycle } from '../../platform/life_cycle'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { CamerasBloc } from '../devices/cameras_bloc'
import { isFeederUnreachable } from './feeder_errors'
import { feederMessageTexts as texts } from './feeder_message_texts'
import { FeederProgramUseCase } from './feeder_program_use_case'

const pollIntervalMs = 5000
/**
 * How long the server may still return the old calibration state after it has accepted the request to start a new
 * measurement.
 */
const startLimitMs = 30_000

/** Start times of the unfinished measurements that this phone has requested, by feeder ID. */
const pendingMeasurements = defineUserPreference('feeder_measurings', z.record(z.string(), z.number()), {})
/**
 * No measurement takes longer than this. If a feeder is still measuring afterwards, somebody else has requested the
 * measurement, and this phone doesn't cancel it.
 */
const longestMeasurementMs = 24 * 60 * 60_000

const unavailableKinds: readonly FailureKind[] = ['unreachable', 'timedOut', 'outage']

/** Whether a request failed because the server is unreachable or down. Such an error says nothing about the feeder. */
const isServerUnavailable = (error: unknown): boolean => unavailableKinds.includes(AppFailure.from(error).kind)

/** Whether a request to measure never reached the feeder. Such a request doesn't count as a failed measurement. */
export function isFeederRequestNotDelivered(error: unknown): boolean {
  const failure = AppFailure.from(error)
  return isServerUnavailable(failure) || isFeederUnreachable(failure) || failure.deviceRefusal !== undefined
}

type Feeder = Pick<AppCameraModel, 'id' | 'cloudId' | 'name'>

interface PolledFeeder {
  readonly poller: Poller
  /** The state before the measurement. While the server still reports this state, the measurement hasn't started. */
  readonly previousState: FeederCalibrationStateModel | undefined
  readonly startedAtMs: number
}

/** `unknown` if the server can't tell the state, or if a requested measurement never started. */
export type FeederCalibrationStatus = FeederCalibrationStateModel | 'unknown'

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  cameras: get(CamerasBloc),
  programs: get(FeederProgramUseCase),
  lifeCycle: get(AppLifeCycle),
  preferences: get(PreferenceStore),
  feedback: get(Feedback),
})

/**
 * Starts measurements of the feed in a feeder's hopper, for calibrations and refills, and polls the feeder until the
 * measurement is finished.
 */
export class CalibrationUseCase {
  static readonly provided = provideWhileSignedIn(get => new CalibrationUseCase(dependenciesOf(get)))

  readonly #states = new BehaviorSubject<ReadonlyMap<number, FeederCalibrationStatus>>(new Map())
  readonly #isConnectionLost = new BehaviorSubject(false)
  readonly #polled = new Map<number, PolledFeeder>()
  /** Feeders whose calibration or refill page is open. Their measurements are never canceled automatically. */
  readonly #openOnPage = new Set<string>()
  /** For the latest request to measure of each feeder, by feeder ID. Aborted when the measurement is canceled. */
  readonly #requests = new Map<string, AbortController>()
  /**
   * For the latest request to cancel a measurement of each feeder, by feeder ID. It's repeated if the response is lost.
   * Aborted when the server has accepted the next measurement, since a late repetition would cancel that one.
   */
  readonly #cancellations = new Map<string, AbortController>()
  readonly #disposables = new DisposableResources()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#disposables.add(() => {
      for (const { poller } of this.#polled.values()) poller.dispose()
    })
    this.#disposables.add(
      services.lifeCycle.state.subscribe(state => {
        for (const { poller } of this.#polled.values()) {
          if (state === 'resumed') poller.start('now')
          else poller.dispose()
        }
      }),
    )
  }

  /** The calibration state of each feeder, by cloud ID. Feeders are missing until their state has been loaded. */
  get states(): ObservableValue<ReadonlyMap<number, FeederCalibrationStatus>> {
    return this.#states
  }

  /**
   * Whether the app couldn't reach the server when it last asked for the calibration state. During a measurement, the
   * app keeps asking.
   */
  get isConnectionLost(): ObservableValue<boolean> {
    return this.#isConnectionLost
  }

  /**
   * Loads the calibration state if the feeder was never calibrated, or if the app was closed during a measurement.
   * Such a measurement is canceled, unless it is part of the feeder's first calibration.
   */
  loadIfNeeded(feeder: AppCameraModel): void {
    const { id, cloudId, isCalibrated } = feeder
    const isAbandoned = this.#isPending(id)
    if (this.#openOnPage.has(id) || this.#polled.has(cloudId) || (this.#states.value.has(cloudId) && !isAbandoned))
      return
    if (isCalibrated === false || isAbandoned) this.startPolling(feeder)
  }

  /** Loads the state at once, then polls it as long as the feeder measures. */
  startPolling(feeder: Feeder, previous?: FeederCalibrationStateModel): void {
    this.#stopPolling(feeder.cloudId)
    const poller = new Poller(pollIntervalMs, signal => this.#poll(feeder, signal))
    this.#polled.set(feeder.cloudId, { poller, previousState: previous, startedAtMs: Date.now() })
    poller.start('now')
  }

  /**
   * Prevents the automatic cancellation of a feeder's measurement while a page shows it. Call the returned function
   * when the page closes.
   */
  preventCancel({ id }: Feeder): () => void {
    this.#openOnPage.add(id)
    return () => void this.#openOnPage.delete(id)
  }

  /** Loads the hopper's capacity in pounds. Undefined if the server doesn't know it or the request fails. */
  async loadHopperSize({ cloudId }: Feeder): Promise<number | undefined> {
    try {
      return (await this.services.cloud.send(calibration.getFeederCalibration(cloudId))).hopperSize || undefined
    } catch (error) {
      AppLogger.d(`Failed to get the hopper size: ${error}`)
      return undefined
    }
  }

  setEmptyLevel(feeder: Feeder, pounds: number): Promise<void> {
    return this.#measure(feeder, previous => calibration.setEmptyLevel(feeder.cloudId, pounds, previous))
  }

  setFullLevel(feeder: Feeder): Promise<void> {
    return this.#measure(feeder, previous => calibration.setFullLevel(feeder.cloudId, previous))
  }

  /**
   * Measures the full level of a hopper that wasn't emptied first. The empty level from an earlier calibration stays
   * valid.
   */
  setNoEmptyLevel(feeder: Feeder): Promise<void> {
    return this.#measure(feeder, previous => calibration.recalibrateNotEmpty(feeder.cloudId, previous))
  }

  fillHopper(feeder: Feeder): Promise<void> {
    return this.#measure(feeder, previous => calibration.fillHopper(feeder.cloudId, previous))
  }

  /** Cancels a measurement. Never rejects: a measurement that can't be canceled ends by itself. */
  async cancel(feeder: Feeder): Promise<void> {
    this.#requests.get(feeder.id)?.abort()
    this.#setPending(feeder.id, false)
    this.#stopPolling(feeder.cloudId)
    this.#cancellations.get(feeder.id)?.abort()
    const cancellation = new AbortController()
    const { signal } = cancellation
    this.#cancellations.set(feeder.id, cancellation)
    try {
      await this.services.cloud.send(calibration.cancelCalibration(feeder.cloudId), { signal })
    } catch (error) {
      const { code, message } = AppFailure.from(error)
      AppLogger.d(`Failed to cancel calibration ${code} ${message}`)
    }
    // Load the new state, unless another measurement or cancellation has started meanwhile: it does that itself.
    if (!this.#disposables.isClosed && !signal.aborted && !this.#isPending(feeder.id)) this.startPolling(feeder)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /**
   * Requests a measurement. Resolves when the server has accepted the request, and also if the response was lost,
   * since the measurement may have started. The result of the measurement appears in `states`. Also resolves if the
   * measurement is canceled before the server has responded.
   */
  async #measure(
    feeder: Feeder,
    operationAfter: (previous: FeederCalibrationStateModel) => ApiCall<void>,
  ): Promise<void> {
    // Stop polling until the measurement is requested. Otherwise a response about the previous state would look like
    // the end of the new measurement.
    this.#stopPolling(feeder.cloudId)
    this.#setPending(feeder.id, true)
    const request = new AbortController()
    const { signal } = request
    this.#requests.set(feeder.id, request)
    let previous: FeederCalibrationStateModel | undefined
    try {
      previous = await this.services.cloud.send(calibration.getFeederCalibration(feeder.cloudId), { signal })
      if (signal.aborted) return
      await this.services.cloud.send(operationAfter(previous))
    } catch (error) {
      const failure = AppFailure.from(error)
      AppLogger.d(`Failed to start a measurement ${failure.code} ${error}`)
      // If the outcome is unknown, polling shows whether the measurement has started.
      if (failure.kind !== 'unclear' && !signal.aborted) {
        this.#setPending(feeder.id, false)
        // Reload the feeder before callers handle the error, because the cached feeder still counts as reachable.
        if (isFeederUnreachable(failure)) await this.services.cameras.refreshItem(feeder.id)
        throw error
      }
    }
    if (signal.aborted) {
      // The server may have received the request to measure after the cancellation, so cancel again.
      if (previous && this.#requests.get(feeder.id) === request) await this.cancel(feeder)
      return
    }
    this.#cancellations.get(feeder.id)?.abort()
    if (!this.#disposables.isClosed) this.startPolling(feeder, previous)
  }

  async #poll(feeder: Feeder, signal: AbortSignal): Promise<'again' | 'done'> {
    const { id, cloudId } = feeder
    const current = this.#states.value.get(cloudId)
    const isExpected = this.#openOnPage.has(id) || this.#isPending(id) || (isKnown(current) && isMeasuring(current))
    try {
      const state = await this.services.cloud.send(calibration.getFeederCalibration(cloudId), { signal })
      if (signal.aborted) return 'done'
      this.#isConnectionLost.next(false)
      const polled = this.#polled.get(cloudId)
      const hasStarted = !polled?.previousState || !isFeederCalibrationUnchanged(polled.previousState, state)
      if (!hasStarted && getMillisecondsSince(polled?.startedAtMs ?? 0) < startLimitMs) return 'again'
      // Once the measurement has started, forget the state from before the measurement. Otherwise, a later response
      // that equals this state would count as "not started yet".
      if (polled && hasStarted) this.#polled.set(cloudId, { ...polled, previousState: undefined })
      if (isMeasuring(state) && this.#isPending(id) && !this.#openOnPage.has(id) && !isCalibrating(state)) {
        this.services.feedback.showMessage(texts.stoppedMeasuring(feeder.name))
        void this.cancel(feeder)
        return 'done'
      }
      this.#setState(cloudId, hasStarted ? state : 'unknown')
      if (isMeasuring(state)) return 'again'
    } catch (error) {
      if (signal.aborted) return 'done'
      const isConnectionLost = isServerUnavailable(error)
      this.#isConnectionLost.next(isConnectionLost)
      if (isConnectionLost && isExpected) return 'again'
      AppLogger.d(`Failed to get calibration state for ${cloudId}: ${error}`)
      // If the feeder was removed or isn't shared anymore, its pages close with a message about that. They shouldn't
      // report a failed measurement before.
      const isGone = AppFailure.from(error).deviceRefusal !== undefined
      if (!isConnectionLost && !isGone) this.#setState(cloudId, 'unknown')
    }
    this.#polled.delete(cloudId)
    this.#setPending(id, false)
    if (isExpected) {
      void this.services.cameras.refreshItem(id)
      // Reload the feeding programs: the server may have turned some off while the feeder couldn't run them.
      void this.services.programs.request.reload()
    }
    return 'done'
  }

  #stopPolling(cloudId: number): void {
    this.#polled.get(cloudId)?.poller.dispose()
    this.#polled.delete(cloudId)
  }

  #setState(cloudId: number, state: FeederCalibrationStatus): void {
    this.#states.next(new Map(this.#states.value).set(cloudId, state))
  }

  #isPending(id: string): boolean {
    const startedAtMs = this.services.preferences.of(pendingMeasurements).value[id]
    return startedAtMs !== undefined && Date.now() - startedAtMs < longestMeasurementMs
  }

  #setPending(id: string, isPending: boolean): void {
    if (this.#isPending(id) === isPending) return
    this.services.preferences.change(pendingMeasurements, ({ [id]: _, ...others }) => ({
      ...others,
      ...(isPending && { [id]: Date.now() }),
    }))
  }
}

const isKnown = (state: FeederCalibrationStatus | undefined): state is FeederCalibrationStateModel =>
  state !== undefined && state !== 'unknown'
