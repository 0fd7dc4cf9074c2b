import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../../kernel/state'

export const blockSeconds = 300
const warningSeconds = 30
/** Nothing can be added to the last five minutes. */
const lastQuestionAt = 870

interface BannerState {
  readonly isShown: boolean
  /** How much of the time to answer is left, from 1 to 0. */
  readonly left: number
  readonly canContinue: boolean
}

const hidden: BannerState = { isShown: false, left: 1, canContinue: true }

/** Watching goes on in blocks of five minutes. Before each ends the user is asked; who doesn't answer has left. */
export class ContinueRule {
  readonly #banner = new BehaviorSubject(hidden)
  #continuedBlock: number | undefined
  #seconds = 0

  constructor(private readonly onBlockEnded: (blocks: number) => void) {}

  get banner(): Value<BannerState> {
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
    const left = Math.min(1, Math.max(0, (blockSeconds - passed - 1) / (warningSeconds - 1)))
    this.#banner.next(isDue ? { isShown: true, left, canContinue: seconds < lastQuestionAt } : hidden)
  }

  /** Whoever puts the question away wants to go on. */
  goOn(): void {
    if (!this.#banner.value.isShown) return
    this.#continuedBlock = Math.floor(this.#seconds / blockSeconds)
    this.#banner.next(hidden)
  }
}
