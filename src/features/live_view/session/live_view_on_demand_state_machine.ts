import type { OnDemandState, OnDemandStateError } from '../../../models/camera/current_camera_activity'
import { isStreamState, type LiveViewStateModel } from '../../../models/camera/live_view_models'

/** Events of a live view, derived from the states that the camera reports. */
export type LiveViewLifecycleEvent =
  | 'init'
  | 'restartRequired'
  | 'started'
  | 'stopped'
  | 'startingFailed'
  | 'failedLowBatteryDay'
  | 'failedLowBatteryNight'
  | 'outOfMinutes'
  | 'timeout'
  | 'wrongState'

/** A camera needs this time between two live views. */
const cooldownMs = 5000
const busyStates: readonly OnDemandState[] = ['streamStarted', 'streamStopRequested', 'onDemandTimeout']

/**
 * Converts the camera's states into events of the live view. For example, `init` means that the live view can start.
 */
export class LiveViewOnDemandStateMachine {
  #current: OnDemandState = 'off'
  #isInitialized = false
  #cooldown: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly onEvent: (event: LiveViewLifecycleEvent, state: OnDemandState) => void) {}

  start(initial: OnDemandState): void {
    this.#current = initial
    if (!busyStates.includes(initial)) this.#initialize(0)
  }

  onState({ onDemandState: state, onDemandError }: LiveViewStateModel): void {
    const previous = this.#current
    if (state === previous) return
    if (isStreamState(state)) this.#current = state
    // If the camera reports the end of a live view before this one has started, an earlier live view has ended. So
    // this one isn't over: it can start soon.
    const isOver = state === 'streamFinished' || state === 'streamFailed' || state === 'streamRequestTimeout'
    if (isOver && !this.#isInitialized) this.#initialize(cooldownMs)
    else {
      const event = eventOf(state, previous, onDemandError)
      if (event) this.onEvent(event, state)
    }
  }

  dispose(): void {
    clearTimeout(this.#cooldown)
  }

  #initialize(afterMs: number): void {
    if (this.#isInitialized) return
    this.#isInitialized = true
    if (afterMs === 0) this.onEvent('init', this.#current)
    else this.#cooldown = setTimeout(() => this.onEvent('init', this.#current), afterMs)
  }
}

function eventOf(
  state: OnDemandState,
  previous: OnDemandState,
  error: OnDemandStateError,
): LiveViewLifecycleEvent | undefined {
  switch (state) {
    case 'onDemandEnabled':
      return 'restartRequired'
    case 'streamRequested':
      return undefined
    case 'streamStarted':
      return 'started'
    case 'streamStopRequested':
      return error === 'runOutOfMinutes' ? 'outOfMinutes' : 'stopped'
    case 'streamFinished':
      return previous === 'streamStopRequested' ? undefined : 'stopped'
    case 'streamRequestTimeout':
      return 'timeout'
    case 'streamFailed':
      if (error === 'lowBatteryDay') return 'failedLowBatteryDay'
      if (error === 'lowBatteryNight') return 'failedLowBatteryNight'
      return error === 'runOutOfMinutes' ? 'outOfMinutes' : 'startingFailed'
    default:
      return 'wrongState'
  }
}
