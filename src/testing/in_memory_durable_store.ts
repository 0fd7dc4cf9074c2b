import * as z from 'zod/mini'
import type { DurableRecord, DurableStore } from '../storage/durable_store'

/**
 * A `DurableStore` for tests with fake timers, which would stop a real database. Pass the same instance again to simulate
 * a restart or a second window.
 */
export class InMemoryDurableStore implements Pick<DurableStore, 'read' | 'change'> {
  readonly #values = new Map<string, unknown>()
  /** Rejects changes, like a browser whose storage is full. */
  isFull = false

  async read<T>(record: DurableRecord<T>): Promise<T> {
    return this.#read(record)
  }

  async change<T>(record: DurableRecord<T>, update: (current: T) => T): Promise<T> {
    const value = update(this.#read(record))
    if (this.isFull) throw new DOMException('full', 'QuotaExceededError')
    this.#values.set(record.key, structuredClone(value))
    return value
  }

  #read<T>({ key, kind, byDefault }: DurableRecord<T>): T {
    return this.#values.has(key) ? z.parse(kind, this.#values.get(key)) : byDefault
  }
}
