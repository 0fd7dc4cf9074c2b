import { isStreamState, type LiveViewStateModel } from '../../../models/camera/live_view_models'
import type { OnDemandState, OnDemandStateError } from '../../../models/camera/on_demand'

/** What a change of the camera's state means for a live view. */
export type LiveViewOnDemandEvent =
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

/** The camera needs a moment between two live views. */
const restMs = 5000
const stillBusy: readonly OnDemandState[] = ['streamStarted', 'streamStopRequested', 'onDemandTimeout']

/** Follows what a camera reports and tells when a live view can begin, and what has become of it. */
export class LiveViewOnDemandStateMachine {
  #current: OnDemandState = 'off'
  #isInitialized = false
  #rest: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly onEvent: (event: LiveViewOnDemandEvent, state: OnDemandState) => void) {}

  start(initial: OnDemandState): void {
    this.#current = initial
    if (!stillBusy.includes(initial)) this.#initialize(0)
  }

  hear({ onDemandState: state, onDemandError }: LiveViewStateModel): void {
    const former = this.#current
    if (state === former) return
    if (isStreamState(state)) this.#current = state
    // What ended before this live view had begun only clears the way for it.
    const isOver = state === 'streamFinished' || state === 'streamFailed' || state === 'streamRequestTimeout'
    if (isOver && !this.#isInitialized) this.#initialize(restMs)
    else {
      const event = meaningOf(state, former, onDemandError)
      if (event) this.onEvent(event, state)
    }
  }

  dispose(): void {
    clearTimeout(this.#rest)
  }

  #initialize(afterMs: number): void {
    if (this.#isInitialized) return
    this.#isInitialized = true
    if (afterMs === 0) this.onEvent('init', this.#current)
    else this.#rest = setTimeout(() => this.onEvent('init', this.#current), afterMs)
  }
}

function meaningOf(
  state: OnDemandState,
  former: OnDemandState,
  error: OnDemandStateError,
): LiveViewOnDemandEvent | undefined {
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
      return former === 'streamStopRequested' ? undefined : 'stopped'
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
