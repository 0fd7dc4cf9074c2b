import { BehaviorSubject, filter, firstValueFrom, type Observable, race, Subject, timer } from 'rxjs'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { rotateLiveView } from '../../../cloud/operations/live_view'
import { AppLogger } from '../../../diagnostics/app_logger'
import type { LiveViewAnalyticsUseCase } from '../../../domain/live_view/live_view_analytics'
import { Disposables } from '../../../kernel/disposables'
import type { Value } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { LiveViewStateModel, RotationStateModel } from '../../../models/camera/live_view_models'
import type { LiveViewStatePoller } from './live_view_state_poller'

interface ZoneState {
  /** No turn is under way. */
  readonly isEnabled: boolean
  /** Of the turn, from 0 to 1. */
  readonly progress: number
  /** Where the camera looks or turns to, counted from 0. */
  readonly activeZoneIndex: number
}

const acknowledgeMs = 2000
const arrivedMs = 500
const tickMs = 100
const mostGuessed = 0.95

/** Nobody tells how far a turn is. It takes some ten seconds: the guess is quick first, then slow, and never arrives. */
export const guessedProgress = (passedMs: number): number =>
  mostGuessed * (1 - Math.exp((-Math.log(20) / 10_000) * passedMs))

/** Turns a camera from zone to zone and follows its own word of where it looks. */
export class LiveViewZoneBloc {
  readonly #state = new BehaviorSubject<ZoneState>({ isEnabled: true, progress: 0, activeZoneIndex: 0 })
  readonly #wanted = new BehaviorSubject(0)
  readonly #errors = new Subject<void>()
  readonly #opened = new Disposables()
  /** Until the camera has heard of a turn, it tells of the time before. */
  #isAsking = false
  #progress: ReturnType<typeof setInterval> | undefined
  #arrival: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly camera: AppCameraModel,
    private readonly zoneCount: number,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly poller: LiveViewStatePoller,
    private readonly analytics: LiveViewAnalyticsUseCase,
  ) {
    this.#opened.add(poller.state.subscribe(state => this.#hear(state)))
  }

  get zoneState(): Value<ZoneState> {
    return this.#state
  }

  /** Where swipes have led. The camera follows when it has arrived where it was turning to. */
  get selectedZone(): Value<number> {
    return this.#wanted
  }

  /** The camera didn't turn, or stopped elsewhere. */
  get rotationErrors(): Observable<void> {
    return this.#errors
  }

  async swipeZone(direction: 'previous' | 'next'): Promise<void> {
    if (this.zoneCount === 0) return
    const step = direction === 'previous' ? -1 : 1
    const next = (this.#wanted.value + step + this.zoneCount) % this.zoneCount
    this.#wanted.next(next)
    await this.switchZone(next)
  }

  /** Never fails; `rotationErrors` tells. */
  async switchZone(index: number): Promise<void> {
    const { isEnabled, activeZoneIndex: former } = this.#state.value
    if (!isEnabled || index === former || this.#opened.isClosed) return
    this.#wanted.next(index)
    this.#state.next({ isEnabled: false, progress: 0, activeZoneIndex: index })
    this.poller.follow('turning')
    this.#guess()
    this.#isAsking = true
    try {
      await this.cloud.send(rotateLiveView(this.camera.id, index + 1))
    } catch (error) {
      AppLogger.d(`LiveView: the camera doesn't turn: ${error}`)
      this.#isAsking = false
      clearInterval(this.#progress)
      this.poller.follow('usual')
      this.#fail(former)
      this.#state.next({ isEnabled: true, progress: 0, activeZoneIndex: former })
      return
    }
    this.analytics.track('Live View_Change Zone_Success', this.camera, {
      'Zone name': `Z${index + 1}`,
      Output: 'Success',
    })
    const isKnown = (state: LiveViewStateModel | undefined) =>
      state?.rotationState?.rotationState === index + 1 || state?.rotationState?.currentZone === index + 1
    await firstValueFrom(race(this.poller.state.pipe(filter(isKnown)), timer(acknowledgeMs)))
    this.#isAsking = false
    this.#hear(this.poller.state.value)
  }

  dispose(): void {
    this.#opened.dispose()
    clearInterval(this.#progress)
    clearTimeout(this.#arrival)
  }

  #hear(state: LiveViewStateModel | undefined): void {
    if (state?.rotationState && !this.#isAsking && !this.#opened.isClosed) this.#follow(state.rotationState)
  }

  #follow({ currentZone, rotationState: target }: RotationStateModel): void {
    const state = this.#state.value
    const zone = target ?? currentZone
    const index = zone === undefined ? state.activeZoneIndex : zone - 1
    if (target !== undefined) {
      // Somebody else turns it, unless a swipe has led elsewhere in the meantime: that one still counts.
      if (this.#wanted.value === state.activeZoneIndex) this.#wanted.next(index)
      this.#state.next({ ...state, activeZoneIndex: index, isEnabled: false })
      return
    }
    if (state.isEnabled) {
      if (index === state.activeZoneIndex) return
      this.#state.next({ ...state, activeZoneIndex: index })
      this.#wanted.next(index)
      return
    }
    if (index !== state.activeZoneIndex) this.#fail(index)
    this.#arrive(index)
  }

  #fail(index: number): void {
    this.#wanted.next(index)
    this.#errors.next()
  }

  #arrive(index: number): void {
    clearInterval(this.#progress)
    clearTimeout(this.#arrival)
    this.poller.follow('usual')
    this.#state.next({ isEnabled: false, progress: 1, activeZoneIndex: index })
    this.#arrival = setTimeout(() => {
      this.#state.next({ isEnabled: true, progress: 0, activeZoneIndex: index })
      if (this.#wanted.value !== index) void this.switchZone(this.#wanted.value)
    }, arrivedMs)
  }

  #guess(): void {
    clearInterval(this.#progress)
    const begin = performance.now()
    this.#progress = setInterval(() => {
      const state = this.#state.value
      const progress = guessedProgress(performance.now() - begin)
      if (!state.isEnabled && progress > state.progress) this.#state.next({ ...state, progress })
    }, tickMs)
  }
}
