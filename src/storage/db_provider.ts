import type * as z from 'zod/mini'
import { AppLogger } from '../diagnostics/app_logger'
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
    const result = this.schema.safeParse(record)
    if (result.success) return result.data
    AppLogger.w(`${this.box}: a record that can't be read was left out: ${result.error.message}`)
    return undefined
  }
}

/** A box whose records have an order: each carries its place as "_sortId". */
export abstract class OrderedDbProvider<T> extends DbProvider<T> {
  protected abstract readonly keyOf: (model: T) => string
  protected abstract readonly toJson: (model: T) => JsonRecord

  protected async getAll(): Promise<T[]> {
    const records = await this.store.getAll(this.box)
    records.sort((a, b) => placeOf(a) - placeOf(b))
    return records.flatMap(record => this.read(record) ?? [])
  }

  /** The box holds these alone afterwards, in this order. */
  protected replaceAll(models: readonly T[]): Promise<boolean> {
    const records = models.map(
      (model, place) => [this.keyOf(model), { ...this.toJson(model), _sortId: place }] as const,
    )
    return this.store.replaceAll(this.box, Object.fromEntries(records))
  }

  /** Keeps the place that the record had; a new one comes first. */
  protected async save(model: T): Promise<boolean> {
    const key = this.keyOf(model)
    const former = await this.store.get(this.box, key)
    return this.store.put(this.box, key, { ...this.toJson(model), _sortId: placeOf(former) })
  }
}

const placeOf = (record: JsonRecord | undefined): number => (typeof record?._sortId === 'number' ? record._sortId : -1)
