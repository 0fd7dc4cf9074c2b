import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from './state'

/** Creates a record from the server's response and the cached record. */
type ToRecord<T> = (cached: T | undefined) => T

/** Applies the response to one request. Local changes since the request started are newer and stay. */
interface ListRequest<T> {
  /** Replaces the whole list. */
  replaceAll(records: readonly T[]): void
  /** Replaces the whole list by one record for each key. For records that keep details from the cached ones. */
  mergeAll(toRecords: ReadonlyMap<string, ToRecord<T>>): void
  /** Merges some fields into existing records. Ignores keys that aren't in the list. */
  mergeFields(fields: ReadonlyMap<string, Partial<T>>): void
  /**
   * Sets one record, or removes it if `toRecord` is undefined because the server doesn't have it any more. Does nothing
   * if a later request for the whole list was answered first.
   */
  put(key: string, toRecord: ToRecord<T> | undefined): void
}

/**
 * A list of server records with optimistic updates. Each change only contains the changed fields, so that two changes
 * to the same record don't undo each other. A response doesn't overwrite anything that was changed, added, removed or
 * reordered after its request started, neither locally nor by the response to a later request.
 */
export class OptimisticList<T extends object> {
  readonly #records = new BehaviorSubject<readonly T[] | undefined>(undefined)
  /** The records without the overrides from `setOverrides`. */
  #all: readonly T[] = []
  #overrides: ReadonlyMap<string, Partial<T>> = new Map()
  /** Logical clock: increases with each local change and each request. */
  #now = 0
  #lastAppliedRequest = 0
  #orderedAt = 0
  /** When the fields of the listed records were changed, as values of the logical clock `#now`. */
  readonly #changedAt = new Map<string, Map<string, number>>()
  /**
   * When records were added or removed. An entry is deleted once a request for the whole list that started later has
   * been answered.
   */
  readonly #addedAt = new Map<string, number>()
  readonly #removedAt = new Map<string, number>()

  constructor(
    private readonly keyOf: (record: T) => string,
    /** Whether two records are equal. If so, the list keeps the old object, which saves a render. */
    private readonly isSame: (a: T, b: T) => boolean = Object.is,
  ) {}

  /** Undefined until there are cached records or a response. */
  get records(): ObservableValue<readonly T[] | undefined> {
    return this.#records
  }

  find(key: string): T | undefined {
    return this.#records.value?.find(record => this.keyOf(record) === key)
  }

  /** Shows the records that are cached on the phone, unless a response has already arrived. */
  setCached(records: readonly T[]): void {
    if (this.#records.value === undefined) this.#publish(records)
  }

  /** Changes the fields that `change` returns. Returns the changed record. */
  change(key: string, change: (record: T) => Partial<T>): T | undefined {
    this.changeAll([key], change)
    return this.find(key)
  }

  /** Like `change`, but for several records. Subscribers are notified only once. */
  changeAll(keys: readonly string[], change: (record: T) => Partial<T>): void {
    const keySet = new Set(keys)
    const changed = new Map<string, Partial<T>>()
    for (const shown of this.#records.value ?? []) {
      const key = this.keyOf(shown)
      if (!keySet.has(key)) continue
      const fields = change(shown)
      this.#recordChangedFields(key, fields, ++this.#now)
      changed.set(key, fields)
    }
    if (changed.size === 0) return
    this.#publish(
      this.#all.map(record => {
        const fields = changed.get(this.keyOf(record))
        return fields ? { ...record, ...fields } : record
      }),
    )
  }

  /** Overrides these fields of the records until the next call. */
  setOverrides(fields: ReadonlyMap<string, Partial<T>>): void {
    this.#overrides = fields
    if (this.#records.value) this.#publish(this.#all)
  }

  add(record: T, place = 0): void {
    const key = this.keyOf(record)
    this.#addedAt.set(key, ++this.#now)
    this.#removedAt.delete(key)
    const others = this.#all.filter(other => this.keyOf(other) !== key)
    this.#publish(others.toSpliced(place, 0, record))
  }

  remove(...keys: readonly string[]): void {
    for (const key of keys) this.#removedAt.set(key, ++this.#now)
    this.#publish(this.#all.filter(record => !keys.includes(this.keyOf(record))))
  }

  /** Moves the records with these keys to the front, in the order of `keys`. */
  order(keys: readonly string[]): void {
    this.#orderedAt = ++this.#now
    this.#publish(this.#inOrder(this.#all, keys))
  }

  /**
   * Returns an object that adds a response to the list. Create it just before sending the request. This way, the
   * response doesn't overwrite records that change in the meantime.
   */
  startRequest(): ListRequest<T> {
    const requestedAt = ++this.#now
    const isOutdated = () => requestedAt < this.#lastAppliedRequest
    const mergeAll = (toRecords: ReadonlyMap<string, ToRecord<T>>) => {
      if (isOutdated()) return
      this.#putAll(toRecords, requestedAt)
      this.#lastAppliedRequest = requestedAt
      this.#forgetBefore(requestedAt)
    }
    return {
      replaceAll: records => mergeAll(new Map(records.map(record => [this.keyOf(record), () => record]))),
      mergeAll,
      mergeFields: fields => {
        this.#publish(
          this.#all.map(record => {
            const key = this.keyOf(record)
            const received = fields.get(key)
            if (!received) return record
            const newest = this.#withoutNewer(key, received, requestedAt)
            // Remember when the new values were requested. Otherwise, a late response to an earlier request would
            // replace them with older values.
            this.#recordChangedFields(key, newest, requestedAt)
            return this.#reuseIfSame(record, { ...record, ...newest })
          }),
        )
      },
      put: (key, toRecord) => {
        if (isOutdated() || (this.#removedAt.get(key) ?? 0) > requestedAt) return
        if (!toRecord) return this.remove(key)
        const cached = this.#findWithoutOverrides(key)
        const record = this.#newest(key, toRecord(cached), cached, requestedAt)
        if (!cached) return this.add(record, this.#all.length)
        // The response to an earlier list request must not overwrite this newer record.
        this.#recordChangedFields(key, record, requestedAt)
        this.#publish(this.#all.map(each => (each === cached ? this.#reuseIfSame(cached, record) : each)))
      },
    }
  }

  #findWithoutOverrides(key: string): T | undefined {
    return this.#all.find(record => this.keyOf(record) === key)
  }

  #putAll(toRecords: ReadonlyMap<string, ToRecord<T>>, requestedAt: number): void {
    const isNewer = (at: number | undefined) => at !== undefined && at > requestedAt
    const cached = new Map(this.#all.map(record => [this.keyOf(record), record]))
    const listed = [...toRecords]
      .filter(([key]) => !isNewer(this.#removedAt.get(key)))
      .map(([key, toRecord]) => {
        const previous = cached.get(key)
        const record = this.#newest(key, toRecord(previous), previous, requestedAt)
        if (previous && record !== previous) this.#recordChangedFields(key, changesOf(previous, record), requestedAt)
        return record
      })
    const added = this.#all.filter(record => {
      const key = this.keyOf(record)
      return !toRecords.has(key) && isNewer(this.#addedAt.get(key))
    })
    const all = [...added, ...listed]
    this.#publish(isNewer(this.#orderedAt) ? this.#inOrder(all, [...cached.keys()]) : all)
  }

  #newest(key: string, received: T, cached: T | undefined, requestedAt: number): T {
    if (!cached) return received
    const newer = Object.fromEntries(
      [...(this.#changedAt.get(key) ?? [])]
        .filter(([, at]) => at > requestedAt)
        .map(([field]) => [field, cached[field as keyof T]]),
    )
    return this.#reuseIfSame(cached, { ...received, ...newer })
  }

  #withoutNewer(key: string, fields: Partial<T>, requestedAt: number): Partial<T> {
    const changedAt = this.#changedAt.get(key)
    if (!changedAt) return fields
    const isOlder = ([field]: [string, unknown]) => (changedAt.get(field) ?? 0) <= requestedAt
    return Object.fromEntries(Object.entries(fields).filter(isOlder)) as Partial<T>
  }

  #reuseIfSame(cached: T, record: T): T {
    return this.isSame(cached, record) ? cached : record
  }

  #recordChangedFields(key: string, fields: Partial<T>, at: number): void {
    const changedAt = this.#changedAt.get(key) ?? new Map<string, number>()
    for (const field of Object.keys(fields)) changedAt.set(field, Math.max(at, changedAt.get(field) ?? 0))
    this.#changedAt.set(key, changedAt)
  }

  /** Forgets what was added or removed before this request: earlier requests no longer add or remove records. */
  #forgetBefore(requestedAt: number): void {
    const listed = new Set(this.#all.map(this.keyOf))
    for (const key of this.#changedAt.keys()) if (!listed.has(key)) this.#changedAt.delete(key)
    for (const moments of [this.#addedAt, this.#removedAt]) {
      for (const [key, at] of moments) if (at <= requestedAt) moments.delete(key)
    }
  }

  #inOrder(records: readonly T[], keys: readonly string[]): readonly T[] {
    const places = new Map(keys.map((key, place) => [key, place]))
    const placeOf = (record: T) => places.get(this.keyOf(record)) ?? keys.length
    return records.toSorted((a, b) => placeOf(a) - placeOf(b))
  }

  #publish(records: readonly T[]): void {
    this.#all = records
    const shown = this.#overrides.size > 0 ? records.map(record => this.#applyOverrides(record)) : records
    const previous = this.#records.value
    const isSame = previous?.length === shown.length && previous.every((record, at) => record === shown[at])
    if (!isSame) this.#records.next(shown)
  }

  #applyOverrides(record: T): T {
    const key = this.keyOf(record)
    const overrides = this.#overrides.get(key)
    if (!overrides) return record
    const shown = this.#reuseIfSame(record, { ...record, ...overrides })
    return this.#reuseIfSame(this.find(key) ?? shown, shown)
  }
}

const changesOf = <T extends object>(previous: T, record: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(record).filter(([field, value]) => value !== previous[field as keyof T]),
  ) as Partial<T>
