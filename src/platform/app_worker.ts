import { reportFault } from '../kernel/faults'
import { inApp } from '../kernel/scope'
import { withPatience } from '../utils/with_patience'
import { goodLine } from './good_line'

/** A page that was there before the worker is taken over within moments, or not at all. */
const takeOverLimitMs = 3000

/** The one service worker: it keeps the app's own files, and helps to play videos. Some web views have none. */
export class AppWorker {
  static readonly provided = inApp(() => new AppWorker())

  #started: Promise<boolean> | undefined

  /** Whether it works for this page. */
  start(): Promise<boolean> {
    this.#started ??= this.#start()
    return this.#started
  }

  /** Has it fetch the app's large files as well, as soon as the line is good. */
  async keepRest(): Promise<void> {
    if (!(await this.start())) return
    await goodLine()
    navigator.serviceWorker.controller?.postMessage('keep the rest')
  }

  async #start(): Promise<boolean> {
    const { serviceWorker } = navigator
    if (!serviceWorker) return false
    try {
      // Past the browser's cache, else a new version would be noticed a day late.
      await serviceWorker.register('/worker.js', { updateViaCache: 'none' })
      const { active } = await serviceWorker.ready
      if (serviceWorker.controller) return true
      const taken = new Promise(resolve => serviceWorker.addEventListener('controllerchange', resolve, { once: true }))
      // After a forced reload the worker is there, but leaves the page alone until it is told otherwise.
      active?.postMessage('take over')
      await withPatience(taken, takeOverLimitMs)
      return serviceWorker.controller !== null
    } catch (error) {
      // Private windows refuse it, and the line may break: the next start tries again.
      reportFault('app worker', error)
      this.#started = undefined
      return false
    }
  }
}
