import { BehaviorSubject } from 'rxjs'
import { reportFault } from '../../../kernel/faults'
import type { Value } from '../../../kernel/state'
import type { QrAnswer, QrQuestion } from './qr_reader.worker'

const widthPx = 600
const againAfterMs = 3000

/** Finds codes in what a camera sees, beside the page, which stays free. Its program comes with the first one. */
export class QrReader {
  readonly #state = new BehaviorSubject<'loading' | 'ready' | 'failed'>('loading')
  #worker = this.#open()
  #again: ReturnType<typeof setTimeout> | undefined
  #answer: ((text: string | undefined) => void) | undefined

  get state(): Value<'loading' | 'ready' | 'failed'> {
    return this.#state
  }

  /** One look at a time. Undefined when there is no code in sight. */
  read(video: HTMLVideoElement): Promise<string | undefined> {
    const frame = this.#state.value === 'failed' ? undefined : frameOf(video)
    if (!frame) return Promise.resolve(undefined)
    return new Promise(resolve => {
      this.#answer = resolve
      this.#worker.postMessage(frame, { transfer: [frame instanceof ImageData ? frame.data.buffer : frame] })
    })
  }

  dispose(): void {
    clearTimeout(this.#again)
    this.#worker.terminate()
    this.#answer?.(undefined)
  }

  /** On a thin line its program may take a few attempts. */
  #open(): Worker {
    const worker = new Worker(new URL('./qr_reader.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<QrAnswer>) => {
      if ('isReady' in data) this.#state.next('ready')
      else this.#answer?.(data.text)
    })
    worker.addEventListener('error', event => {
      if (this.#state.value !== 'failed') reportFault('QR reader', event.message)
      this.#state.next('failed')
      this.#answer?.(undefined)
      worker.terminate()
      this.#again = setTimeout(() => {
        this.#worker = this.#open()
      }, againAfterMs)
    })
    return worker
  }
}

function frameOf(video: HTMLVideoElement): QrQuestion | undefined {
  if (video.videoWidth === 0) return undefined
  if ('VideoFrame' in window) return new VideoFrame(video)
  // Older phones draw it on the page, which takes a while.
  const canvas = document.createElement('canvas')
  canvas.width = widthPx
  canvas.height = Math.round((widthPx * video.videoHeight) / video.videoWidth)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  context?.drawImage(video, 0, 0, canvas.width, canvas.height)
  return context?.getImageData(0, 0, canvas.width, canvas.height)
}
