import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from './state'

/** Applies the response to one request. Local changes since the request started are newer and stay. */
interface ListRequest<T> {
  /**
   * Replaces the list by one record for each key, in the order of `keys`. `toRecord` creates a record from the server's
   * response and the cached record.
   */
  replaceAll(keys: readonly string[], toRecord: (key: string, cached: T | undefined) => T): void
  /** Merges some fields into existing records. Ignores keys that aren't in the list. */
  mergeFields(fields: ReadonlyMap<string, Partial<T>>): void
  /** Sets one record, or removes it if `toRecord` is undefined because the server doesn't have it any more. */
  put(key: string, toRecord: ((cached: T | undefined) => T) | undefined): void
}

/**
 * A list of server records with optimistic updates. Each change only contains the changed fields, so that two changes
 * to the same record don't undo each other. A response doesn't overwrite anything that was changed, added, removed or
 * reordered locally after its request started. It is ignored if a later request was answered first.
 */
export class OptimisticList<T extends object> {
  readonly #records = new BehaviorSubject<readonly T[] | undefined>(undefined)
  /** The records without the overrides from `setOverrides`. */
  #all: readonly T[] = []
  #held: ReadonlyMap<string, Partial<T>> = new Map()
  /** Logical clock: increases with each local change and each request. */
  #now = 0
  #lastAnswered = 0
  #orderedAt = 0
  /**
   * When records were changed, added or removed locally, as values of the logical clock `#now`. An entry is deleted
   * once a request that started after the change has been answered.
   */
  readonly #changedAt = new Map<string, Map<string, number>>()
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
    const shown = this.find(key)
    if (!shown) return undefined
    const fields = change(shown)
    this.#noteFields(key, fields, ++this.#now)
    this.#publish(this.#all.map(record => (this.keyOf(record) === key ? { ...record, ...fields } : record)))
    return this.find(key)
  }

  /** Overrides these fields of the records until the next call. */
  setOverrides(fields: ReadonlyMap<string, Partial<T>>): void {
    this.#held = fields
    if (this.#records.value) this.#publish(this.#all)
  }

  add(record: T, place = 0): void {
    const key = this.keyOf(record)
    this.#addedAt.set(key, ++this.#now)
    this.#removedAt.delete(key)
    const others = this.#all.filter(other => this.keyOf(other) !== key)
    this.#publish(others.toSpliced(place, 0, record))
  }

  remove(key: string): void {
    this.#removedAt.set(key, ++this.#now)
    this.#publish(this.#all.filter(record => this.keyOf(record) !== key))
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
    const askedAt = ++this.#now
    const isOld = () => askedAt < this.#lastAnswered
    return {
      replaceAll: (keys, toRecord) => {
        if (isOld()) return
        this.#putAll(keys, toRecord, askedAt)
        this.#lastAnswered = askedAt
        this.#forgetBefore(askedAt)
      },
      mergeFields: fields => {
        if (isOld()) return
        this.#publish(
          this.#all.map(record => {
            const key = this.keyOf(record)
            const told = fields.get(key)
            if (!told) return record
            const newest = this.#withoutNewer(key, told, askedAt)
            // Remember when the new values were requested. Otherwise, a late response to an earlier request would
            // replace them with older values.
            this.#noteFields(key, newest, askedAt)
            return this.#keepSame(record, { ...record, ...newest })
          }),
        )
      },
      put: (key, toRecord) => {
        if (isOld() || (this.#removedAt.get(key) ?? 0) > askedAt) return
        if (!toRecord) return this.remove(key)
        const known = this.#findOwn(key)
        const record = this.#newest(key, toRecord(known), known, askedAt)
        if (!known) return this.add(record, this.#all.length)
        // The response to an earlier list request must not overwrite this newer record.
        this.#noteFields(key, record, askedAt)
        this.#publish(this.#all.map(each => (each === known ? this.#keepSame(known, record) : each)))
      },
    }
  }

  #findOwn(key: string): T | undefined {
    return this.#all.find(record => this.keyOf(record) === key)
  }

  #putAll(keys: readonly string[], toRecord: (key: string, known: T | undefined) => T, askedAt: number): void {
    const isNewer = (at: number | undefined) => at !== undefined && at > askedAt
    const known = new Map(this.#all.map(record => [this.keyOf(record), record]))
    const listed = keys
      .filter(key => !isNewer(this.#removedAt.get(key)))
      .map(key => this.#newest(key, toRecord(key, known.get(key)), known.get(key), askedAt))
    const isListed = new Set(keys)
    const added = this.#all.filter(record => {
      const key = this.keyOf(record)
      return !isListed.has(key) && isNewer(this.#addedAt.get(key))
    })
    const all = [...added, ...listed]
    this.#publish(isNewer(this.#orderedAt) ? this.#inOrder(all, [...known.keys()]) : all)
  }

  #newest(key: string, told: T, known: T | undefined, askedAt: number): T {
    if (!known) return told
    const newer = Object.fromEntries(
      [...(this.#changedAt.get(key) ?? [])]
        .filter(([, at]) => at > askedAt)
        .map(([field]) => [field, known[field as keyof T]]),
    )
    return this.#keepSame(known, { ...told, ...newer })
  }

  #withoutNewer(key: string, fields: Partial<T>, askedAt: number): Partial<T> {
    const changedAt = this.#changedAt.get(key)
    if (!changedAt) return fields
    const isOlder = ([field]: [string, unknown]) => (changedAt.get(field) ?? 0) <= askedAt
    return Object.fromEntries(Object.entries(fields).filter(isOlder)) as Partial<T>
  }

  #keepSame(known: T, record: T): T {
    return this.isSame(known, record) ? known : record
  }

  #noteFields(key: string, fields: Partial<T>, at: number): void {
    const changedAt = this.#changedAt.get(key) ?? new Map<string, number>()
    for (const field of Object.keys(fields)) changedAt.set(field, Math.max(at, changedAt.get(field) ?? 0))
    this.#changedAt.set(key, changedAt)
  }

  /** Forgets local changes that are older than this request: all responses from now on include them. */
  #forgetBefore(askedAt: number): void {
    for (const [key, fields] of this.#changedAt) {
      for (const [field, at] of fields) if (at <= askedAt) fields.delete(field)
      if (fields.size === 0) this.#changedAt.delete(key)
    }
    for (const moments of [this.#addedAt, this.#removedAt]) {
      for (const [key, at] of moments) if (at <= askedAt) moments.delete(key)
    }
  }

  #inOrder(records: readonly T[], keys: readonly string[]): readonly T[] {
    const places = new Map(keys.map((key, place) => [key, place]))
    const placeOf = (record: T) => places.get(this.keyOf(record)) ?? keys.length
    return records.toSorted((a, b) => placeOf(a) - placeOf(b))
  }

  #publish(records: readonly T[]): void {
    this.#all = records
    const shown = this.#held.size > 0 ? records.map(record => this.#withHeld(record)) : records
    const former = this.#records.value
    const isSame = former?.length === shown.length && former.every((record, at) => record === shown[at])
    if (!isSame) this.#records.next(shown)
  }

  #withHeld(record: T): T {
    const key = this.keyOf(record)
    const held = this.#held.get(key)
    if (!held) return record
    const shown = this.#keepSame(record, { ...record, ...held })
    return this.#keepSame(this.find(key) ?? shown, shown)
  }
}
