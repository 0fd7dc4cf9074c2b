/*
 * Translates what happens in a live view into named analytics events with their properties. Most
 * events pass through `#track`, which adds the seconds left; a few go straight to the use case
 * because they carry other properties. The figures come from a callback that is read anew for each
 * event, so they are as current as their source. Nothing here remembers what was sent: calling a
 * method twice sends its events twice.
 */
import type { AnalyticsProperties } from '../../../diagnostics/product_analytics'
import type { LiveViewAnalyticsUseCase } from '../../../domain/live_view/live_view_analytics'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { OnDemandStateError } from '../../../models/camera/current_camera_activity'
import { is360Camera } from '../../../models/camera/device_kind'
import type { CameraStatusModel } from '../../../models/camera/device_status'

/** How the user has left the live view. `unanswered`: they didn't confirm that they were still watching. */
export type LiveViewExitMethod = 'back' | 'close' | 'endButton' | 'otherApp' | 'unanswered'

/** Names of the camera's errors in analytics events, for live views that end before there is a picture. */
const failedStarts: Partial<Record<OnDemandStateError, string>> = {
  lowBatteryDay: 'Low Battery_day',
  lowBatteryNight: 'Low Battery_night',
  kvsError: 'kvserror',
  kvsInit: 'kvsiniterror',
  streamFinishTimeOut: 'StreamRequestedTimeOut',
  streamRequestedTimeOut: 'StreamRequestedTimeOut',
  sessionTimeout: 'StreamRequestedTimeOut',
  cameraBusy: 'camera busy',
  cameraDisconnected: 'Offline',
}

interface Figures {
  readonly secondsLeft: number
  readonly watchedSeconds: number
}

/** Analytics events of a live view. */
export class LiveViewSessionAnalytics {
  /**
   * The durations of starting and failing count from the creation of this object, so create it
   * when the live view opens. `performance.now()` doesn't jump if the device's clock is changed.
   */
  readonly #openedAt = performance.now()

  constructor(
    private readonly analytics: LiveViewAnalyticsUseCase,
    private readonly camera: AppCameraModel,
    private readonly figures: () => Figures,
  ) {}

  loading(): void {
    this.#track('Live View Start_Loading', { 'Time to Start the stream': '0 Seconds' })
  }

  started(): void {
    this.#track('Live View Start_Success', { 'Time to Start the stream': this.#sinceOpened })
  }

  /**
   * `why` becomes part of the event's name, not a property, so each new text creates a new event.
   * For example, `lowBatteryDay` leads to `Live View Start_Failed_Low Battery_day`.
   */
  failed(why: string): void {
    this.#track(`Live View Start_Failed_${why}`, { 'Time to Fail the stream': this.#sinceOpened })
  }

  froze(): void {
    this.#track('Live View_Froze', this.#watched)
  }

  /**
   * Before there is a picture, an error counts as a failed start, but only if `failedStarts` has a
   * name for it: `none` and `runOutOfMinutes` send nothing. While the user is watching, just the
   * two battery errors are sent.
   */
  cameraError(error: OnDemandStateError, isWatching: boolean): void {
    const name = failedStarts[error]
    if (!isWatching && name) this.failed(name)
    if (isWatching && error === 'lowBatteryDay') this.#track('Live View Ended_low battery_day', this.#watched)
    if (isWatching && error === 'lowBatteryNight') this.#track('Live View Ended_low battery_night', this.#watched)
  }

  /**
   * The branches add events and don't return, so the two calls at the end run for each exit
   * method. `back` and `unanswered` have no branch and send just those two.
   */
  left(by: LiveViewExitMethod, status: CameraStatusModel | undefined): void {
    if (by === 'close') this.#track('Live View_Close', this.#watched)
    if (by === 'endButton') {
      this.analytics.track('Live View_End Button', this.camera)
      this.#track('Live View_End', this.#watched)
    }
    if (by === 'otherApp') this.#track('Live View_End', { ...this.#watched, 'Live View End Source': 'Switching App' })
    this.analytics.track('Live View Homepage - Stop', this.camera, {}, status)
    this.#track('Live View_End', { ...this.#watched, 'Live View End Source': 'Back' })
  }

  /**
   * Bypasses `#track`, so the event has whole minutes instead of the seconds left. They are
   * rounded down: 119 seconds become 1 minute.
   */
  capture(what: 'Photo captured' | 'Video capture start' | 'Video capture stop'): void {
    this.analytics.track(`Live View - ${what}`, this.camera, {
      'IMEI Number': this.camera.imei,
      'Device Type': is360Camera(this.camera.model) ? '360 Camera' : 'Non-360 Camera',
      'Live View Minutes Remaining': Math.floor(this.figures().secondsLeft / 60),
    })
  }

  turnFailed(action: 'Button' | 'Swipe'): void {
    this.analytics.track('Live View Homepage - Change Zone_Failed', this.camera, { Action: action })
  }

  /**
   * Rounded down to whole seconds and sent as text: 2999 ms give `2 Seconds`.
   */
  get #sinceOpened(): string {
    return `${Math.floor((performance.now() - this.#openedAt) / 1000)} Seconds`
  }

  get #watched(): AnalyticsProperties {
    return { 'Live View Duration': `${this.figures().watchedSeconds} Seconds` }
  }

  /**
   * The given properties are spread last, so one with the same name would replace the seconds
   * left.
   */
  #track(name: string, properties: AnalyticsProperties): void {
    this.analytics.track(name, this.camera, { 'Live View Seconds Left': this.figures().secondsLeft, ...properties })
  }
}
