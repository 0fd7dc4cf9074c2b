import { BehaviorSubject } from 'rxjs'
import { reportError } from '../../../kernel/error_reporting'
import type { ObservableValue } from '../../../kernel/state'
import { WorkerSilenceDetector } from '../../../platform/worker_silence_detector'
import type { QrReaderRequest, QrReaderResponse } from './qr_reader.worker'

const widthPx = 600
const retryAfterMs = 3000
const responseTimeoutMs = 3000

/** Finds QR codes in a video. Runs in a worker, so that the page stays responsive. */
export class QrReader {
  readonly #state = new BehaviorSubject<'loading' | 'ready' | 'failed'>('loading')
  readonly #silence = new WorkerSilenceDetector(responseTimeoutMs, () => {
    this.#closeWorker()
    this.#state.next('loading')
    this.#worker = this.#startWorker()
  })
  #worker = this.#startWorker()
  #retryTimer: ReturnType<typeof setTimeout> | undefined
  #resolveRead: ((texts: readonly string[]) => void) | undefined

  get state(): ObservableValue<'loading' | 'ready' | 'failed'> {
    return this.#state
  }

  /** Returns the texts of the codes in the current frame. Wait for the result before the next call. */
  read(video: HTMLVideoElement): Promise<readonly string[]> {
    const frame = this.#state.value === 'failed' ? undefined : frameOf(video)
    if (!frame) return Promise.resolve([])
    return new Promise(resolve => {
      this.#resolveRead = resolve
      // Only watch for a silent worker once it has loaded: until then, the first response may take long.
      if (this.#state.value === 'ready') this.#silence.onRequest()
      this.#worker.postMessage(frame, { transfer: [frame instanceof ImageData ? frame.data.buffer : frame] })
    })
  }

  dispose(): void {
    clearTimeout(this.#retryTimer)
    this.#closeWorker()
  }

  #closeWorker(): void {
    this.#silence.stop()
    this.#worker.terminate()
    this.#resolveRead?.([])
  }

  /** Loads and starts the worker. With a bad connection, this may take a few attempts. */
  #startWorker(): Worker {
    const worker = new Worker(new URL('./qr_reader.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<QrReaderResponse>) => {
      if ('isReady' in data) this.#state.next('ready')
      else {
        this.#silence.onResponse()
        this.#resolveRead?.(data.texts)
      }
    })
    worker.addEventListener('error', event => {
      if (this.#state.value !== 'failed') reportError('QR reader', event.message)
      this.#state.next('failed')
      this.#closeWorker()
      this.#retryTimer = setTimeout(() => {
        this.#worker = this.#startWorker()
      }, retryAfterMs)
    })
    return worker
  }
}

function frameOf(video: HTMLVideoElement): QrReaderRequest | undefined {
  if (video.videoWidth === 0) return undefined
  if ('VideoFrame' in window) return new VideoFrame(video)
  // Older browsers have to draw the frame on a canvas, which is slower.
  const canvas = document.createElement('canvas')
  canvas.width = widthPx
  canvas.height = Math.round((widthPx * video.videoHeight) / video.videoWidth)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  context?.drawImage(video, 0, 0, canvas.width, canvas.height)
  return context?.getImageData(0, 0, canvas.width, canvas.height)
}
