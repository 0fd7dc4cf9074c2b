/** Runs an action at most once per interval. Calls that come too early are dropped, not delayed. */
export class Throttler {
  #lastMs = Number.NEGATIVE_INFINITY

  constructor(
    private readonly intervalMs: number,
    private readonly now: () => number = () => performance.now(),
  ) {}

  run(action: () => void): void {
    if (this.now() - this.#lastMs <= this.intervalMs) return
    action()
    this.#lastMs = this.now()
  }
}
