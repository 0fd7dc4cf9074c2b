import { BehaviorSubject, filter, firstValueFrom, type Observable, race, Subject, timer } from 'rxjs'
import { rotateLiveView } from '../../../cloud/api_calls/live_view'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import type { LiveViewAnalyticsUseCase } from '../../../domain/live_view/live_view_analytics'
import { DisposableResources } from '../../../kernel/disposables'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { RotationStateModel } from '../../../models/camera/camera_rotation_state'
import type { LiveViewStateModel } from '../../../models/camera/live_view_models'
import type { LiveViewStatePoller } from '../session/live_view_state_poller'

interface ZoneState {
  /** Whether the user can turn the camera. False while it's already turning. */
  readonly isEnabled: boolean
  /** The progress of the camera's turn, from 0 to 1. */
  readonly progress: number
  /**
   * Index of the direction that the camera shows or is turning to. The directions of a rotating camera are called
   * zones.
   */
  readonly activeZoneIndex: number
}

const acknowledgeMs = 2000
const arrivedMs = 500
const tickMs = 100
const maxEstimate = 0.95

/**
 * Estimates the progress of a turn, which cameras don't report. A turn takes about ten seconds. The estimate grows
 * quickly at first, then slowly, and never reaches the end.
 */
export const estimateCameraRotationProgress = (passedMs: number): number =>
  maxEstimate * (1 - Math.exp((-Math.log(20) / 10_000) * passedMs))

/**
 * Turns a rotating camera to the direction (zone) that the user has selected. Also updates the selection if the
 * camera reports that somebody else has turned it.
 */
export class LiveViewZoneBloc {
  readonly #state = new BehaviorSubject<ZoneState>({ isEnabled: true, progress: 0, activeZoneIndex: 0 })
  readonly #selected = new BehaviorSubject(0)
  readonly #errors = new Subject<void>()
  readonly #disposables = new DisposableResources()
  /**
   * Whether the app has requested a turn that the camera hasn't confirmed yet. Until then, the state that the camera
   * reports is outdated, so it's ignored.
   */
  #isRequesting = false
  #progressTimer: ReturnType<typeof setInterval> | undefined
  #arrivalTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly camera: AppCameraModel,
    private readonly zoneCount: number,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly poller: LiveViewStatePoller,
    private readonly analytics: LiveViewAnalyticsUseCase,
  ) {
    this.#disposables.add(poller.state.subscribe(state => this.#onState(state)))
  }

  get zoneState(): ObservableValue<ZoneState> {
    return this.#state
  }

  /** The zone to which the user has swiped. The camera turns there as soon as its current turn has ended. */
  get selectedZone(): ObservableValue<number> {
    return this.#selected
  }

  /** Emits when the camera didn't turn, or stopped in another direction than the selected one. */
  get rotationErrors(): Observable<void> {
    return this.#errors
  }

  async swipeZone(direction: 'previous' | 'next'): Promise<void> {
    if (this.zoneCount === 0) return
    const step = direction === 'previous' ? -1 : 1
    const next = (this.#selected.value + step + this.zoneCount) % this.zoneCount
    this.#selected.next(next)
    await this.switchZone(next)
  }

  /** Turns the camera to another of its fixed directions. Never rejects: `rotationErrors` reports errors. */
  async switchZone(index: number): Promise<void> {
    const { isEnabled, activeZoneIndex: previous } = this.#state.value
    if (!isEnabled || index === previous || this.#disposables.isClosed) return
    this.#selected.next(index)
    this.#state.next({ isEnabled: false, progress: 0, activeZoneIndex: index })
    this.poller.setPace('turning')
    this.#estimateProgress()
    this.#isRequesting = true
    try {
      await this.cloud.send(rotateLiveView(this.camera.id, index + 1))
    } catch (error) {
      AppLogger.d(`LiveView: failed to turn the camera: ${error}`)
      this.#isRequesting = false
      clearInterval(this.#progressTimer)
      this.poller.setPace('usual')
      this.#reportError(previous)
      this.#state.next({ isEnabled: true, progress: 0, activeZoneIndex: previous })
      return
    }
    this.analytics.track('Live View_Change Zone_Success', this.camera, {
      'Zone name': `Z${index + 1}`,
      Output: 'Success',
    })
    const isConfirmed = (state: LiveViewStateModel | undefined) =>
      state?.rotationState?.rotationState === index + 1 || state?.rotationState?.currentZone === index + 1
    await firstValueFrom(race(this.poller.state.pipe(filter(isConfirmed)), timer(acknowledgeMs)))
    this.#isRequesting = false
    this.#onState(this.poller.state.value)
  }

  dispose(): void {
    this.#disposables.dispose()
    clearInterval(this.#progressTimer)
    clearTimeout(this.#arrivalTimer)
  }

  #onState(state: LiveViewStateModel | undefined): void {
    if (state?.rotationState && !this.#isRequesting && !this.#disposables.isClosed)
      this.#applyRotation(state.rotationState)
  }

  #applyRotation({ currentZone, rotationState: target }: RotationStateModel): void {
    const state = this.#state.value
    const zone = target ?? currentZone
    const index = zone === undefined ? state.activeZoneIndex : zone - 1
    if (target !== undefined) {
      // Somebody else is turning the camera. The selection changes to the new direction, unless the user has already
      // selected another one.
      if (this.#selected.value === state.activeZoneIndex) this.#selected.next(index)
      this.#state.next({ ...state, activeZoneIndex: index, isEnabled: false })
      return
    }
    if (state.isEnabled) {
      if (index === state.activeZoneIndex) return
      this.#state.next({ ...state, activeZoneIndex: index })
      this.#selected.next(index)
      return
    }
    if (index !== state.activeZoneIndex) this.#reportError(index)
    this.#finishTurn(index)
  }

  #reportError(index: number): void {
    this.#selected.next(index)
    this.#errors.next()
  }

  #finishTurn(index: number): void {
    clearInterval(this.#progressTimer)
    clearTimeout(this.#arrivalTimer)
    this.poller.setPace('usual')
    this.#state.next({ isEnabled: false, progress: 1, activeZoneIndex: index })
    this.#arrivalTimer = setTimeout(() => {
      this.#state.next({ isEnabled: true, progress: 0, activeZoneIndex: index })
      if (this.#selected.value !== index) void this.switchZone(this.#selected.value)
    }, arrivedMs)
  }

  #estimateProgress(): void {
    clearInterval(this.#progressTimer)
    const startedAt = performance.now()
    this.#progressTimer = setInterval(() => {
      const state = this.#state.value
      const progress = estimateCameraRotationProgress(performance.now() - startedAt)
      if (!state.isEnabled && progress > state.progress) this.#state.next({ ...state, progress })
    }, tickMs)
  }
}
