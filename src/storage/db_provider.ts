import type * as z from 'zod/mini'
import { parseObjectWithSchema } from '../models/json_schemas'
import type { JsonObject, KeyValueStore } from './key_value_store'

/** One box (table) of the database with records of one type. A record that can't be parsed counts as missing. */
export abstract class DbProvider<T> {
  constructor(
    protected readonly keyValueStore: KeyValueStore,
    protected readonly box: string,
    private readonly schema: z.ZodMiniType<T>,
  ) {}

  async getById(key: string): Promise<T | undefined> {
    const record = await this.keyValueStore.get(this.box, key)
    return record && this.read(record)
  }

  delete(key: string): Promise<void> {
    return this.keyValueStore.delete(this.box, key)
  }

  clear(): Promise<void> {
    return this.keyValueStore.clearBox(this.box)
  }

  protected read(record: JsonObject): T | undefined {
    return parseObjectWithSchema(this.schema, record, this.box)?.data
  }
}

/** A box (table) whose records have an order. The position of each record is stored in its field `_sortId`. */
export abstract class OrderedListDbProvider<T extends object> extends DbProvider<T> {
  abstract readonly keyOf: (model: T) => string
  protected abstract readonly toJson: (model: T) => JsonObject

  async getAll(): Promise<T[]> {
    const records = await this.keyValueStore.getAll(this.box)
    records.sort((a, b) => positionOf(a) - positionOf(b))
    return records.flatMap(record => this.read(record) ?? [])
  }

  replaceAll(models: readonly T[]): Promise<boolean> {
    const records = models.map(
      (model, position) => [this.keyOf(model), { ...this.toJson(model), _sortId: position }] as const,
    )
    return this.keyValueStore.replaceAll(this.box, Object.fromEntries(records))
  }

  /**
   * Writes the changes between two versions of a list. For existing records, writes only the changed fields, so that
   * other fields keep changes from another window.
   */
  async follow(previous: readonly T[], current: readonly T[]): Promise<void> {
    const isSameOrder =
      previous.length === current.length &&
      previous.every((model, at) => this.keyOf(model) === this.#keyAt(current, at))
    if (!isSameOrder) {
      await this.replaceAll(current)
      return
    }
    const changed = current.flatMap((model, at) => {
      const before = previous[at]
      if (!before || before === model) return []
      const fields = differences(this.toJson(before), this.toJson(model))
      return [[this.keyOf(model), (stored: JsonObject | undefined) => stored && { ...stored, ...fields }] as const]
    })
    await this.keyValueStore.change(this.box, Object.fromEntries(changed))
  }

  #keyAt(models: readonly T[], at: number): string | undefined {
    const model = models[at]
    return model && this.keyOf(model)
  }
}

const positionOf = (record: JsonObject | undefined): number =>
  typeof record?._sortId === 'number' ? record._sortId : -1

function differences(previous: JsonObject, current: JsonObject): JsonObject {
  const keys = new Set([...Object.keys(previous), ...Object.keys(current)])
  return Object.fromEntries([...keys].filter(key => previous[key] !== current[key]).map(key => [key, current[key]]))
}
