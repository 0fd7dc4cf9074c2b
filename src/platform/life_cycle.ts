import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../kernel/state'

export type AppLifeCycleState = 'resumed' | 'paused' | 'detached'

/** Whether the app is in the foreground, in the background, or being closed. */
export abstract class AppLifeCycle {
  abstract readonly state: ObservableValue<AppLifeCycleState>
}

export class BrowserAppLifeCycle extends AppLifeCycle {
  readonly #state = new BehaviorSubject<AppLifeCycleState>('resumed')

  constructor(page: Document = document) {
    super()
    const update = () => this.#set(page.visibilityState === 'visible' ? 'resumed' : 'paused')
    page.addEventListener('visibilitychange', update)
    // When the browser restores the page from its back-forward cache, end the `detached` state that `pagehide` has set.
    page.defaultView?.addEventListener('pageshow', update)
    page.defaultView?.addEventListener('pagehide', () => this.#set('detached'))
    update()
  }

  get state(): ObservableValue<AppLifeCycleState> {
    return this.#state
  }

  #set(state: AppLifeCycleState): void {
    if (state !== this.#state.value) this.#state.next(state)
  }
}
