import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../../kernel/state'

export const usualRatio = 16 / 9

interface PictureState {
  readonly isRendering: boolean
  /** Width by height. */
  readonly ratio: number
}

const nothingYet: PictureState = { isRendering: false, ratio: usualRatio }

/** What there is to see: the camera's stream, and whether the screen shows pictures of it. */
export class VideoPicture {
  readonly #stream = new BehaviorSubject<MediaStream | undefined>(undefined)
  readonly #state = new BehaviorSubject(nothingYet)

  get stream(): Value<MediaStream | undefined> {
    return this.#stream
  }

  get state(): Value<PictureState> {
    return this.#state
  }

  get isRendering(): boolean {
    return this.#state.value.isRendering
  }

  /** A new connection brings a new stream. The last picture of the old one is no live picture any more. */
  setStream(stream: MediaStream | undefined): void {
    this.#stream.next(stream)
    if (this.isRendering) this.#state.next({ ...this.#state.value, isRendering: false })
  }

  /** The screen shows a picture of this stream, for the first time or in another size. */
  onPicture(stream: MediaStream, { width, height }: { readonly width: number; readonly height: number }): void {
    if (stream !== this.#stream.value) return
    const ratio = width > 0 && height > 0 ? width / height : 1
    if (!this.isRendering || ratio !== this.#state.value.ratio) this.#state.next({ isRendering: true, ratio })
  }

  dispose(): void {
    this.setStream(undefined)
  }
}
