import { BehaviorSubject } from 'rxjs'
import type { ReadonlyValue } from '../kernel/state'

export type LifeCycleState = 'resumed' | 'paused' | 'detached'

/** Whether the app is in the foreground, in the background, or being closed. */
export abstract class LifeCycle {
  abstract readonly state: ReadonlyValue<LifeCycleState>
}

export class BrowserLifeCycle extends LifeCycle {
  readonly #state = new BehaviorSubject<LifeCycleState>('resumed')

  constructor(page: Document = document) {
    super()
    const update = () => this.#set(page.visibilityState === 'visible' ? 'resumed' : 'paused')
    page.addEventListener('visibilitychange', update)
    // When the browser restores the page from its back-forward cache, end the `detached` state that `pagehide` has set.
    page.defaultView?.addEventListener('pageshow', update)
    page.defaultView?.addEventListener('pagehide', () => this.#set('detached'))
    update()
  }

  get state(): ReadonlyValue<LifeCycleState> {
    return this.#state
  }

  #set(state: LifeCycleState): void {
    if (state !== this.#state.value) this.#state.next(state)
  }
}
