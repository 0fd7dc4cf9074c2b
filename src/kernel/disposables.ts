import { guarded } from './faults'

export type Closable = (() => void) | { dispose(): void } | { unsubscribe(): void }

interface Watcher {
  opened(owner: object): void
  closed(owner: object): void
}

/** Tests watch for owners that are never disposed; in the app nobody does. */
export const ownersWatched: { by?: Watcher } = {}

/** Everything a class has opened, closed as a whole. What is added after that is closed at once. */
export class Disposables {
  #opened: Closable[] | undefined = []

  constructor() {
    ownersWatched.by?.opened(this)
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
    ownersWatched.by?.closed(this)
    const opened = this.#opened ?? []
    this.#opened = undefined
    for (const each of opened.reverse()) close(each)
  }
}

function close(opened: Closable): void {
  guarded('dispose', () => {
    if (typeof opened === 'function') opened()
    else if ('dispose' in opened) opened.dispose()
    else opened.unsubscribe()
  })
}
