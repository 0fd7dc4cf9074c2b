import { getGlobalDispatcher } from 'maplibre-gl'
import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { pauseBefore, request } from './map_request'

const patienceMs = 4000
const beginningMs = 2000

/**
 * The engine draws photos of the land by itself, and has workers for all else. Where their file doesn't arrive, it waits
 * for them for as long as the page is open. Here the file is asked for until it comes, and then they begin anew.
 */
export class EngineWorkers {
  readonly #areMissing = new BehaviorSubject(false)
  /** Neither devices nor markers can be drawn. */
  readonly areMissing: Value<boolean> = this.#areMissing
  readonly #closed = new AbortController()

  /** `started` ends when the engine has given them something to do. */
  constructor(
    private readonly address: string,
    started: Promise<unknown>,
  ) {
    void started.then(() => this.#watch(this.#closed.signal)).catch(() => {})
  }

  async #watch(signal: AbortSignal): Promise<void> {
    for (let tries = 0; !(await getGlobalDispatcher().ping(patienceMs)); tries += 1) {
      signal.throwIfAborted()
      try {
        // Browsers wait here for the one that is on its way already.
        await request(new URL(this.address, document.baseURI).href, signal)
        // Those whose file came just now are only beginning: to start them anew would take the map's things away.
        if (!(await getGlobalDispatcher().ping(beginningMs))) await getGlobalDispatcher().ensureWorkers()
      } catch {
        this.#areMissing.next(true)
        await pauseBefore(tries, signal)
      }
    }
    this.#areMissing.next(false)
  }

  dispose(): void {
    this.#closed.abort()
  }
}
