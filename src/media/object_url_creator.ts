import { reportError } from '../kernel/error_reporting'
import { provideWhileAppIsOpen } from '../kernel/scope'
import type { ObjectUrlRequest, ObjectUrlResponse } from './object_url_creator.worker'

interface PendingUrl {
  readonly picture: Blob
  readonly resolve: (url: string) => void
}

/**
 * Creates object URLs for images in a worker. `URL.createObjectURL` blocks its thread for a moment, which would add up
 * while a list with hundreds of images scrolls.
 */
export class ObjectUrlCreator {
  static readonly provided = provideWhileAppIsOpen(() => new ObjectUrlCreator())

  readonly #pending = new Map<number, PendingUrl>()
  #worker: Worker | undefined
  #isBroken = false
  #lastId = 0

  make(picture: Blob): Promise<string> {
    if (this.#isBroken) return Promise.resolve(URL.createObjectURL(picture))
    const id = ++this.#lastId
    return new Promise(resolve => {
      this.#pending.set(id, { picture, resolve })
      this.#post({ kind: 'make', id, picture })
    })
  }

  drop(url: string): void {
    if (this.#isBroken) URL.revokeObjectURL(url)
    else this.#post({ kind: 'drop', url })
  }

  #post(message: ObjectUrlRequest): void {
    this.#worker ??= this.#start()
    this.#worker.postMessage(message)
  }

  #start(): Worker {
    const worker = new Worker(new URL('./object_url_creator.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data: { id, url } }: MessageEvent<ObjectUrlResponse>) => {
      this.#pending.get(id)?.resolve(url)
      this.#pending.delete(id)
    })
    worker.addEventListener('error', event => this.#continueWithoutWorker(event.message))
    return worker
  }

  /** Fallback if the worker's code couldn't be loaded: creates the URLs in this thread. */
  #continueWithoutWorker(error: string): void {
    reportError('addresses of pictures', error)
    this.#isBroken = true
    for (const { picture, resolve } of this.#pending.values()) resolve(URL.createObjectURL(picture))
    this.#pending.clear()
  }
}
