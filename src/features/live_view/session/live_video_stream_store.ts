import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../../kernel/state'

export const defaultLiveVideoAspectRatio = 16 / 9

interface PictureState {
  readonly isRendering: boolean
  /** Width divided by height. */
  readonly ratio: number
}

const initialState: PictureState = { isRendering: false, ratio: defaultLiveVideoAspectRatio }

/** The camera's stream, and whether its picture is visible. */
export class LiveVideoStreamStore {
  readonly #stream = new BehaviorSubject<MediaStream | undefined>(undefined)
  readonly #state = new BehaviorSubject(initialState)

  get stream(): ObservableValue<MediaStream | undefined> {
    return this.#stream
  }

  get state(): ObservableValue<PictureState> {
    return this.#state
  }

  get isRendering(): boolean {
    return this.#state.value.isRendering
  }

  /**
   * Sets the stream of a new connection. The visible picture is from the previous connection, so it doesn't count as
   * live any more.
   */
  setStream(stream: MediaStream | undefined): void {
    this.#stream.next(stream)
    if (this.isRendering) this.#state.next({ ...this.#state.value, isRendering: false })
  }

  /** Stores that the stream's picture is visible, and its aspect ratio. */
  onPicture(stream: MediaStream, { width, height }: { readonly width: number; readonly height: number }): void {
    if (stream !== this.#stream.value) return
    const ratio = width > 0 && height > 0 ? width / height : 1
    if (!this.isRendering || ratio !== this.#state.value.ratio) this.#state.next({ isRendering: true, ratio })
  }

  dispose(): void {
    this.setStream(undefined)
  }
}
