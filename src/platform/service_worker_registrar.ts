import { reportError } from '../kernel/error_reporting'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { waitForResultOrTimeout } from '../utils/wait_for_result_or_timeout'
import { waitForFastConnection } from './connection_speed'

/** How long to wait until a new service worker controls this page. After that, the app continues without it. */
const takeOverLimitMs = 3000

/** Registers the service worker, which caches the app's files and helps to play videos. */
export class ServiceWorkerRegistrar {
  static readonly provided = provideWhileAppIsOpen(() => new ServiceWorkerRegistrar())

  #started: Promise<boolean> | undefined

  /** Resolves to whether the worker controls this page. */
  start(): Promise<boolean> {
    this.#started ??= this.#start()
    return this.#started
  }

  /** Makes the service worker cache the app's large files, too, once the connection is fast enough. */
  async keepRest(): Promise<void> {
    if (!(await this.start())) return
    await waitForFastConnection()
    navigator.serviceWorker.controller?.postMessage('keep the rest')
  }

  async #start(): Promise<boolean> {
    const { serviceWorker } = navigator
    if (!serviceWorker) return false
    try {
      // Bypass the HTTP cache: otherwise, the app could notice a new version a day late.
      await serviceWorker.register('/worker.js', { updateViaCache: 'none' })
      const { active } = await serviceWorker.ready
      if (serviceWorker.controller) return true
      const controlled = new Promise(resolve =>
        serviceWorker.addEventListener('controllerchange', resolve, { once: true }),
      )
      // After a forced reload, the worker is active but doesn't control the page until it gets this message.
      active?.postMessage('take over')
      await waitForResultOrTimeout(controlled, takeOverLimitMs)
      return serviceWorker.controller !== null
    } catch (error) {
      // Private windows don't allow service workers, or the connection was lost. The next call tries again.
      reportError('app worker', error)
      this.#started = undefined
      return false
    }
  }
}
