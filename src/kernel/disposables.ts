import { guarded } from './faults'

export type Closable = (() => void) | { dispose(): void } | { unsubscribe(): void }

/** Everything a class has opened, closed as a whole. What is added after that is closed at once. */
export class Disposables {
  #opened: Closable[] | undefined = []

  get isClosed(): boolean {
    return this.#opened === undefined
  }

  add<T extends Closable>(opened: T): T {
    if (this.#opened) this.#opened.push(opened)
    else close(opened)
    return opened
  }

  dispose(): void {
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
