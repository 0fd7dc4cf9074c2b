import { BehaviorSubject } from 'rxjs'
import type { Value } from './state'

/** An answer of the cloud that was asked for at a certain moment. What has changed here since then is newer. */
interface ListAnswer<T> {
  /** All records there are, in their order. `toRecord` joins what the answer tells with what is known already. */
  putAll(keys: readonly string[], toRecord: (key: string, known: T | undefined) => T): void
  /** Some fields of some records: those that aren't in the list are left out. */
  join(fields: ReadonlyMap<string, Partial<T>>): void
  /** One record alone. Undefined when the cloud doesn't have it any more. */
  put(key: string, toRecord: ((known: T | undefined) => T) | undefined): void
}

/**
 * Records that many change while the cloud's own word of them may still be on its way. A change names the fields that it
 * means, so that two never undo each other; and an answer brings in everything but what was changed, added, removed or
 * put in order after it had been asked for. An answer older than the last one is dropped.
 */
export class LiveList<T extends object> {
  readonly #records = new BehaviorSubject<readonly T[] | undefined>(undefined)
  /** The same without what is held. */
  #all: readonly T[] = []
  #held: ReadonlyMap<string, Partial<T>> = new Map()
  /** Counts the moments: each change and each question is one. */
  #now = 0
  #lastAnswered = 0
  #orderedAt = 0
  /** When each field, and each record's coming and going, was changed here. Forgotten when a newer answer has come. */
  readonly #changedAt = new Map<string, Map<string, number>>()
  readonly #addedAt = new Map<string, number>()
  readonly #removedAt = new Map<string, number>()

  constructor(
    private readonly keyOf: (record: T) => string,
    /** Whether two records say the same: then the former object stays, and nobody has to draw it again. */
    private readonly isSame: (a: T, b: T) => boolean = Object.is,
  ) {}

  /** Undefined until there is a first word of them. */
  get records(): Value<readonly T[] | undefined> {
    return this.#records
  }

  find(key: string): T | undefined {
    return this.#records.value?.find(record => this.keyOf(record) === key)
  }

  /** What the phone has kept. It never goes before an answer. */
  restore(records: readonly T[]): void {
    if (this.#records.value === undefined) this.#publish(records)
  }

  /** Changes the fields that the function gives. Gives the record as it is then. */
  change(key: string, change: (record: T) => Partial<T>): T | undefined {
    const shown = this.find(key)
    if (!shown) return undefined
    const fields = change(shown)
    this.#noteFields(key, fields, ++this.#now)
    this.#publish(this.#all.map(record => (this.keyOf(record) === key ? { ...record, ...fields } : record)))
    return this.find(key)
  }

  /** These fields are shown in place of the records' own, until they are held no longer. */
  hold(fields: ReadonlyMap<string, Partial<T>>): void {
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

  /** Records that aren't named keep their order, behind the others. */
  order(keys: readonly string[]): void {
    this.#orderedAt = ++this.#now
    this.#publish(this.#inOrder(this.#all, keys))
  }

  /** To be called before the cloud is asked. */
  ask(): ListAnswer<T> {
    const askedAt = ++this.#now
    const isOld = () => askedAt < this.#lastAnswered
    return {
      putAll: (keys, toRecord) => {
        if (isOld()) return
        this.#putAll(keys, toRecord, askedAt)
        this.#lastAnswered = askedAt
        this.#forgetBefore(askedAt)
      },
      join: fields => {
        if (isOld()) return
        this.#publish(
          this.#all.map(record => {
            const key = this.keyOf(record)
            const told = fields.get(key)
            if (!told) return record
            const newest = this.#withoutNewer(key, told, askedAt)
            // A slow answer to an earlier request must not undo these.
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
        // A list that was asked for earlier must not bring back what this one knew better.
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

  /** Who asks from now on is told of these changes by the cloud itself. */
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
