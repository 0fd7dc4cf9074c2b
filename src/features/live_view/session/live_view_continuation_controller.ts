import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../../kernel/state'

export const blockSeconds = 300
const warningSeconds = 30
/** From this second on, the live view can't be extended any more. */
const lastExtensionAt = 870

interface BannerState {
  readonly isShown: boolean
  /** How much time is left to answer the question whether to continue the live view: from 1 (all) to 0 (none). */
  readonly remaining: number
  readonly canContinue: boolean
}

const hidden: BannerState = { isShown: false, remaining: 1, canContinue: true }

/**
 * Divides a live view into blocks of five minutes. Before the end of each block, the user is asked whether to continue.
 * Without an answer, the live view ends.
 */
export class LiveViewContinuationController {
  readonly #banner = new BehaviorSubject(hidden)
  #continuedBlock: number | undefined
  #seconds = 0

  constructor(private readonly onBlockEnded: (blocks: number) => void) {}

  get banner(): ObservableValue<BannerState> {
    return this.#banner
  }

  onSecond(seconds: number): void {
    this.#seconds = seconds
    const block = Math.floor(seconds / blockSeconds)
    const passed = seconds % blockSeconds
    if (seconds > 0 && passed === 0 && this.#continuedBlock !== block - 1) {
      this.#banner.next(hidden)
      this.onBlockEnded(block)
      return
    }
    const isDue = passed >= blockSeconds - warningSeconds && this.#continuedBlock !== block
    if (!isDue && !this.#banner.value.isShown) return
    const remaining = Math.min(1, Math.max(0, (blockSeconds - passed - 1) / (warningSeconds - 1)))
    this.#banner.next(isDue ? { isShown: true, remaining, canContinue: seconds < lastExtensionAt } : hidden)
  }

  /** Continues the live view when the user answers that they are still watching, or closes that question. */
  confirm(): void {
    if (!this.#banner.value.isShown) return
    this.#continuedBlock = Math.floor(this.#seconds / blockSeconds)
    this.#banner.next(hidden)
  }
}
