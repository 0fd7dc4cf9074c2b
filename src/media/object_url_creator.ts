import { type Observable, Subject } from 'rxjs'
import { reportError, reportWarning } from '../kernel/error_reporting'
import { provideWhileSignedIn } from '../kernel/scope'
import { WorkerSilenceDetector } from '../platform/worker_silence_detector'
import type { ObjectUrlRequest, ObjectUrlResponse } from './object_url_creator.worker'

interface PendingUrl {
  readonly picture: Blob
  readonly resolve: (url: string) => void
}

/** If the worker doesn't respond for this long, the URLs are created without it. */
const responseTimeoutMs = 3000

/**
 * Creates object URLs for images in a worker. `URL.createObjectURL` blocks its thread for a moment, which would add up
 * while a list with hundreds of images scrolls.
 */
export class ObjectUrlCreator {
  static readonly provided = provideWhileSignedIn(() => new ObjectUrlCreator())

  readonly #pending = new Map<number, PendingUrl>()
  readonly #silence = new WorkerSilenceDetector(responseTimeoutMs, () => {
    reportWarning('The worker for addresses of pictures doesn’t respond')
    this.#continueWithoutWorker()
  })
  readonly #urlsLost = new Subject<void>()
  #worker: Worker | undefined
  #isWorkerEnded = false
  #lastId = 0

  /** Emits when the existing URLs have become invalid, because the browser has ended the worker that created them. */
  get urlsLost(): Observable<void> {
    return this.#urlsLost
  }

  /** Ends the worker: an idle one would keep the pictures of a signed-out user on the disk until the app is closed. */
  dispose(): void {
    this.#endWorker()
  }

  make(picture: Blob): Promise<string> {
    if (this.#isWorkerEnded) return Promise.resolve(URL.createObjectURL(picture))
    const id = ++this.#lastId
    return new Promise(resolve => {
      this.#pending.set(id, { picture, resolve })
      this.#silence.onRequest()
      this.#post({ kind: 'make', id, picture })
    })
  }

  drop(url: string): void {
    if (this.#isWorkerEnded) URL.revokeObjectURL(url)
    else this.#post({ kind: 'drop', url })
  }

  #post(message: ObjectUrlRequest): void {
    this.#worker ??= this.#start()
    this.#worker.postMessage(message)
  }

  #start(): Worker {
    const worker = new Worker(new URL('./object_url_creator.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data: { id, url } }: MessageEvent<ObjectUrlResponse>) => {
      this.#silence.onResponse()
      this.#pending.get(id)?.resolve(url)
      this.#pending.delete(id)
    })
    worker.addEventListener('error', event => {
      reportError('addresses of pictures', event.message)
      this.#continueWithoutWorker()
    })
    return worker
  }

  /** Fallback if the worker's code couldn't be loaded, or the worker has ended: creates the URLs in this thread. */
  #continueWithoutWorker(): void {
    this.#endWorker()
    this.#urlsLost.next()
    for (const { picture, resolve } of this.#pending.values()) resolve(URL.createObjectURL(picture))
    this.#pending.clear()
  }

  #endWorker(): void {
    this.#isWorkerEnded = true
    this.#silence.stop()
    this.#worker?.terminate()
  }
}
