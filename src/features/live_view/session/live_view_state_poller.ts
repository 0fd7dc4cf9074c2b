import { BehaviorSubject } from 'rxjs'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { getLiveViewState } from '../../../cloud/operations/live_view'
import { Poller } from '../../../kernel/poller'
import type { Value } from '../../../kernel/state'
import type { LiveViewStateModel } from '../../../models/camera/live_view_models'
import { sameValue } from '../../../utils/same_value'

const usualMs = 3000
/** While the camera turns the user waits for it. */
const turningMs = 1000

/** Asks the cloud every few seconds what a watched camera is doing. An answer that doesn't come changes nothing. */
export class LiveViewStatePoller {
  readonly #state = new BehaviorSubject<LiveViewStateModel | undefined>(undefined)
  #poller: Poller
  #everyMs = usualMs
  /** For the session's record. */
  onAnswer: () => void = () => {}

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly cameraId: string,
  ) {
    this.#poller = this.#every(usualMs)
  }

  get state(): Value<LiveViewStateModel | undefined> {
    return this.#state
  }

  start(): void {
    this.#poller.start()
  }

  follow(pace: 'usual' | 'turning'): void {
    const everyMs = pace === 'usual' ? usualMs : turningMs
    if (everyMs === this.#everyMs) return
    this.#everyMs = everyMs
    const { isRunning } = this.#poller
    this.#poller.dispose()
    this.#poller = this.#every(everyMs)
    if (isRunning) this.#poller.start()
  }

  /** What was asked or answered so far tells of the past. */
  restart(): void {
    this.#poller.dispose()
    this.#state.next(undefined)
    this.#poller = this.#every(this.#everyMs)
    this.#poller.start()
  }

  dispose(): void {
    this.#poller.dispose()
  }

  #every(everyMs: number): Poller {
    return new Poller(everyMs, async signal => {
      const state = await this.cloud.send(getLiveViewState(this.cameraId), { signal })
      this.onAnswer()
      if (!signal.aborted && !sameValue(state, this.#state.value)) this.#state.next(state)
      return 'again'
    })
  }
}
