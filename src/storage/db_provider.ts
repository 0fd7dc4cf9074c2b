import type * as z from 'zod/mini'
import { readRecord } from '../models/json'
import type { JsonRecord, KeyValueStore } from './key_value_store'

/** One box of the store with records of one kind. A record that can't be read counts as missing. */
export abstract class DbProvider<T> {
  constructor(
    protected readonly store: KeyValueStore,
    protected readonly box: string,
    private readonly schema: z.ZodMiniType<T>,
  ) {}

  async getById(key: string): Promise<T | undefined> {
    const record = await this.store.get(this.box, key)
    return record && this.read(record)
  }

  delete(key: string): Promise<void> {
    return this.store.delete(this.box, key)
  }

  clear(): Promise<void> {
    return this.store.clearBox(this.box)
  }

  protected read(record: JsonRecord): T | undefined {
    return readRecord(this.schema, record, this.box)?.data
  }
}

/** A box whose records have an order: each carries its place as "_sortId". */
export abstract class OrderedDbProvider<T extends object> extends DbProvider<T> {
  abstract readonly keyOf: (model: T) => string
  protected abstract readonly toJson: (model: T) => JsonRecord

  async getAll(): Promise<T[]> {
    const records = await this.store.getAll(this.box)
    records.sort((a, b) => placeOf(a) - placeOf(b))
    return records.flatMap(record => this.read(record) ?? [])
  }

  /** The box holds these alone afterwards, in this order. */
  replaceAll(models: readonly T[]): Promise<boolean> {
    const records = models.map(
      (model, place) => [this.keyOf(model), { ...this.toJson(model), _sortId: place }] as const,
    )
    return this.store.replaceAll(this.box, Object.fromEntries(records))
  }

  /**
   * Writes what has changed from one state of a list to the next: of a record that is still there only the fields that
   * differ, so that what another window has written of it stays.
   */
  async follow(former: readonly T[], present: readonly T[]): Promise<void> {
    const isSameOrder =
      former.length === present.length && former.every((model, at) => this.keyOf(model) === this.#keyAt(present, at))
    if (!isSameOrder) {
      await this.replaceAll(present)
      return
    }
    const changed = present.flatMap((model, at) => {
      const known = former[at]
      if (!known || known === model) return []
      const fields = differences(this.toJson(known), this.toJson(model))
      return [[this.keyOf(model), (stored: JsonRecord | undefined) => stored && { ...stored, ...fields }] as const]
    })
    await this.store.change(this.box, Object.fromEntries(changed))
  }

  #keyAt(models: readonly T[], at: number): string | undefined {
    const model = models[at]
    return model && this.keyOf(model)
  }
}

const placeOf = (record: JsonRecord | undefined): number => (typeof record?._sortId === 'number' ? record._sortId : -1)

function differences(former: JsonRecord, present: JsonRecord): JsonRecord {
  const keys = new Set([...Object.keys(former), ...Object.keys(present)])
  return Object.fromEntries([...keys].filter(key => former[key] !== present[key]).map(key => [key, present[key]]))
}
