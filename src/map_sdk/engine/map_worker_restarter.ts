import { getGlobalDispatcher } from 'maplibre-gl'
import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import { fetchWithCacheFallback, waitBeforeRetry } from './cached_fetch'

const responseLimitMs = 4000
const startupLimitMs = 2000

/**
 * Restarts the map engine's web workers if their script couldn't be loaded. The engine never does this itself. Without
 * workers, the map only shows raster tiles, such as satellite images.
 */
export class MapWorkerRestarter {
  readonly #areMissing = new BehaviorSubject(false)
  /**
   * Whether the map engine's web workers have failed to load. Until a retry succeeds, the map can't draw devices and
   * markers.
   */
  readonly areMissing: ObservableValue<boolean> = this.#areMissing
  readonly #closed = new AbortController()

  /** `started` resolves when the engine has sent the workers their first tasks. */
  constructor(
    private readonly address: string,
    started: Promise<unknown>,
  ) {
    void started.then(() => this.#watch(this.#closed.signal)).catch(() => {})
  }

  async #watch(signal: AbortSignal): Promise<void> {
    for (let tries = 0; !(await getGlobalDispatcher().ping(responseLimitMs)); tries += 1) {
      signal.throwIfAborted()
      try {
        // Loads the script. If the engine is already loading it, the browser waits for that request instead of sending
        // another one.
        await fetchWithCacheFallback(new URL(this.address, document.baseURI).href, signal)
        // Restarts the workers only if they don't respond within a short time. They may just be starting, and then a
        // restart would lose the map's data.
        if (!(await getGlobalDispatcher().ping(startupLimitMs))) await getGlobalDispatcher().ensureWorkers()
      } catch {
        this.#areMissing.next(true)
        await waitBeforeRetry(tries, signal)
      }
    }
    this.#areMissing.next(false)
  }

  dispose(): void {
    this.#closed.abort()
  }
}
