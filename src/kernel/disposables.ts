import { runSafely } from './error_reporting'

export type Closable = (() => void) | { dispose(): void } | { unsubscribe(): void }

interface Watcher {
  opened(owner: object): void
  closed(owner: object): void
}

/** Lets tests find objects that are never disposed. Not set in the app. */
export const leakDetector: { by?: Watcher } = {}

/**
 * The resources of an object, such as subscriptions. They are disposed together, in reverse order. A resource that is
 * added after that is disposed at once.
 */
export class Disposables {
  #opened: Closable[] | undefined = []

  constructor() {
    leakDetector.by?.opened(this)
  }

  get isClosed(): boolean {
    return this.#opened === undefined
  }

  add<T extends Closable>(opened: T): T {
    if (this.#opened) this.#opened.push(opened)
    else close(opened)
    return opened
  }

  dispose(): void {
    leakDetector.by?.closed(this)
    const opened = this.#opened ?? []
    this.#opened = undefined
    for (const each of opened.reverse()) close(each)
  }
}

function close(opened: Closable): void {
  runSafely('dispose', () => {
    if (typeof opened === 'function') opened()
    else if ('dispose' in opened) opened.dispose()
    else opened.unsubscribe()
  })
}
