import { runSafely } from './error_reporting'

export type DisposableResource = (() => void) | { dispose(): void } | { unsubscribe(): void }

interface Watcher {
  opened(owner: object): void
  closed(owner: object): void
}

/** Lets tests find objects that are never disposed. Not set in the app. */
export const resourceLeakDetector: { by?: Watcher } = {}

/**
 * The resources of an object, such as subscriptions. `dispose` ends them together, in reverse order. After that,
 * `add` disposes each new resource at once.
 */
export class DisposableResources {
  #opened: DisposableResource[] | undefined = []

  constructor() {
    resourceLeakDetector.by?.opened(this)
  }

  get isClosed(): boolean {
    return this.#opened === undefined
  }

  add<T extends DisposableResource>(resource: T): T {
    if (this.#opened) this.#opened.push(resource)
    else close(resource)
    return resource
  }

  dispose(): void {
    resourceLeakDetector.by?.closed(this)
    const opened = this.#opened ?? []
    this.#opened = undefined
    for (const each of opened.reverse()) close(each)
  }
}

function close(resource: DisposableResource): void {
  runSafely('dispose', () => {
    if (typeof resource === 'function') resource()
    else if ('dispose' in resource) resource.dispose()
    else resource.unsubscribe()
  })
}
