import { AppFailure } from '../../kernel/failure'

/**
 * Saves the order of one list. Who sorts moves one thing after the other and waits for nothing: orders are sent one at a
 * time, and of those that have gathered meanwhile only the newest.
 */
export class OrderQueue<K> {
  #saved: readonly K[] | undefined
  #next: readonly K[] | undefined
  #running: Promise<AppFailure | undefined> | undefined

  constructor(
    private readonly send: (order: readonly K[]) => Promise<void>,
    private readonly show: (order: readonly K[]) => void,
  ) {}

  /**
   * The new order shows at once. When the cloud refuses it, the last one that it took comes back, and the refusal is the
   * result.
   */
  save(former: readonly K[], order: readonly K[]): Promise<AppFailure | undefined> {
    this.#saved ??= former
    this.#next = order
    this.show(order)
    this.#running ??= this.#run()
    return this.#running
  }

  async #run(): Promise<AppFailure | undefined> {
    try {
      while (this.#next) {
        const order = this.#next
        this.#next = undefined
        await this.send(order)
        this.#saved = order
      }
      // A list that was asked for in between may have brought the former order back.
      this.show(this.#saved ?? [])
      return undefined
    } catch (error) {
      this.#next = undefined
      this.show(this.#saved ?? [])
      return AppFailure.from(error)
    } finally {
      this.#saved = undefined
      this.#running = undefined
    }
  }
}
