import { BehaviorSubject } from 'rxjs'
import { getLiveViewState } from '../../../cloud/api_calls/live_view'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { AppFailure } from '../../../kernel/failure'
import { Poller } from '../../../kernel/poller'
import type { ObservableValue } from '../../../kernel/state'
import type { LiveViewStateModel } from '../../../models/camera/live_view_models'
import { isDeepEqual } from '../../../utils/is_deep_equal'

const normalIntervalMs = 3000
/** Polling interval while the camera turns. It's short because the user is waiting for the end of the turn. */
const turningIntervalMs = 1000

/** Polls the camera's state during a live view. If a request fails, the last state stays. */
export class LiveViewStatePoller {
  readonly #state = new BehaviorSubject<LiveViewStateModel | undefined>(undefined)
  #poller: Poller
  #everyMs = normalIntervalMs
  /** Called after each response, for the metrics. */
  onAnswer: () => void = () => {}
  /** Called if the user has lost access to the camera. The polling ends then. */
  onAccessLost: () => void = () => {}

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly cameraId: string,
  ) {
    this.#poller = this.#createPoller(normalIntervalMs)
  }

  get state(): ObservableValue<LiveViewStateModel | undefined> {
    return this.#state
  }

  start(): void {
    this.#poller.start()
  }

  setPace(pace: 'usual' | 'turning'): void {
    const everyMs = pace === 'usual' ? normalIntervalMs : turningIntervalMs
    if (everyMs === this.#everyMs) return
    this.#everyMs = everyMs
    const { isRunning } = this.#poller
    this.#poller.dispose()
    this.#poller = this.#createPoller(everyMs)
    if (isRunning) this.#poller.start()
  }

  /**
   * Restarts the polling. Discards the current state and ignores a response that is still pending, since both are
   * outdated.
   */
  restart(): void {
    this.#poller.dispose()
    this.#state.next(undefined)
    this.#poller = this.#createPoller(this.#everyMs)
    this.#poller.start()
  }

  dispose(): void {
    this.#poller.dispose()
  }

  #createPoller(everyMs: number): Poller {
    return new Poller(everyMs, async signal => {
      try {
        const state = await this.cloud.send(getLiveViewState(this.cameraId), { signal })
        this.onAnswer()
        if (!signal.aborted && !isDeepEqual(state, this.#state.value)) this.#state.next(state)
        return 'again'
      } catch (error) {
        // Only stop polling if the user has lost the camera. After another refusal, for example because there is no
        // state yet, the next request may succeed.
        if (signal.aborted || !AppFailure.from(error).deviceRefusal) throw error
        this.onAccessLost()
        return 'done'
      }
    })
  }
}
