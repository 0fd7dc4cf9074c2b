import { AppFailure } from '../../kernel/failure'

/**
 * Saves on the server how the user has sorted a list. Sends one request at a time. If the user sorts several times
 * during a request, only the last order is sent afterwards.
 */
export class DeviceListOrderSaver<K> {
  #saved: readonly K[] | undefined
  #next: readonly K[] | undefined
  #running: Promise<AppFailure | undefined> | undefined

  constructor(
    private readonly send: (order: readonly K[]) => Promise<void>,
    private readonly show: (order: readonly K[]) => void,
  ) {}

  /**
   * Shows the new order at once. If the server refuses it, restores the last order that was accepted, and resolves to
   * the error.
   */
  save(previous: readonly K[], order: readonly K[]): Promise<AppFailure | undefined> {
    this.#saved ??= previous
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
      // Show the saved order again: if the list was refreshed during the request, it may show the previous order.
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
