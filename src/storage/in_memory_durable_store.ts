import * as z from 'zod/mini'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import type { DurableRecord, DurableStore } from './durable_store'

/**
 * A `DurableStore` for tests with fake timers, which would stop a real database. Pass the same instance or the same
 * `storage` again to simulate a restart or a second window.
 */
export class InMemoryDurableStore implements Pick<DurableStore, 'read' | 'change' | 'set'> {
  /** Rejects changes, like a browser whose storage is full. */
  isFull = false
  /** Makes the next change be stored although it rejects, as on a slow phone. */
  isLate = false

  constructor(private readonly storage = new InMemorySynchronousStorage()) {}

  async read<T>(record: DurableRecord<T>): Promise<T> {
    return this.#read(record)
  }

  async change<T>(record: DurableRecord<T>, update: (current: T) => T): Promise<T> {
    const value = update(this.#read(record))
    if (this.isFull) throw new DOMException('full', 'QuotaExceededError')
    this.storage.set(`durable.${record.key}`, value === undefined ? undefined : JSON.stringify(value))
    if (this.isLate) {
      this.isLate = false
      throw new Error('The database does not respond')
    }
    return value
  }

  set<T>(record: DurableRecord<T>, value: T): Promise<T> {
    return this.change(record, () => value)
  }

  #read<T>({ key, kind, byDefault }: DurableRecord<T>): T {
    const text = this.storage.get(`durable.${key}`)
    return text === undefined ? byDefault : z.parse(kind, JSON.parse(text))
  }
}
