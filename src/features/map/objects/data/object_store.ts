import type { CloudProvider } from '../../../../cloud/cloud_provider'
import type { Operation } from '../../../../cloud/operation'
import { deleteMapObject, filterMapObjects, type MapObjects } from '../../../../cloud/operations/map_objects'
import { AppLogger } from '../../../../diagnostics/app_logger'
import { AppFailure } from '../../../../kernel/failure'
import { LiveList } from '../../../../kernel/live_list'
import { allObjects } from '../../../../models/map_objects/map_object_categories'
import type { KeyValueStore } from '../../../../storage/key_value_store'
import { sameValue } from '../../../../utils/same_value'
import { heirOf, type Traits } from './heir'

interface Stored {
  readonly markerId: string
  readonly category: string
  readonly advancedInfo: { readonly imageInfo: readonly unknown[] } | undefined
}

type IsIt<T> = (listed: T) => boolean

/** What differs between markers and what is drawn. */
interface Kind<T extends Stored> {
  readonly box: string
  readonly get: (id: string, ownerId?: number) => Operation<T>
  readonly create: (object: T, isIt: IsIt<T>) => Operation<T | undefined>
  readonly update: (object: T, isIt: IsIt<T>) => Operation<{ markerId: string } | undefined>
  /** Whether a listed one is this one, whatever its id. */
  readonly isSame: (listed: T, object: T) => boolean
  readonly traitsOf: (object: T) => Traits
  readonly listOf: (all: MapObjects) => readonly T[]
  readonly toRecord: (object: T) => Readonly<Record<string, unknown>>
  readonly fromRecord: (record: unknown) => T | undefined
}

/**
 * The user's markers, or their lines and areas. The cloud's word comes first, then the list follows. Each change may give
 * an object a new id, which holds from then on.
 */
export class ObjectStore<T extends Stored> {
  /** What the filter lets through. */
  readonly list = new LiveList<T>(({ markerId }) => markerId, sameValue)
  /** Whatever the filter says. The phone keeps these. */
  readonly all = new LiveList<T>(({ markerId }) => markerId, sameValue)
  /** The ids of what was made and changed here. */
  readonly #own = new Set<string>()

  constructor(
    private readonly kind: Kind<T>,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly details: Pick<KeyValueStore, 'get' | 'put' | 'delete'>,
  ) {}

  /** To be called before the cloud is asked for a list. Gives what takes the answer. */
  ask(isOfAll: boolean): (told: readonly T[]) => void {
    const answers = (isOfAll ? [this.list, this.all] : [this.list]).map(list => list.ask())
    return told => {
      const byId = new Map(told.map(object => [object.markerId, object]))
      for (const answer of answers) answer.putAll([...byId.keys()], id => byId.get(id) as T)
    }
  }

  /** What the phone has kept of it. */
  async known(id: string): Promise<T | undefined> {
    const record = await this.details.get(this.kind.box, id).catch(() => undefined)
    return record && this.kind.fromRecord(record)
  }

  /** With all that the cloud has of it. That of another user is found by their number. */
  async load(id: string, ownerId?: number): Promise<T> {
    const object = await this.cloud.send(this.kind.get(id, ownerId))
    if (ownerId === undefined) await this.#keep(object)
    return object
  }

  /** `attempts` are what was sent for the same object before, when nobody could tell whether it was saved. */
  async create(object: T, attempts: readonly T[] = [], signal?: AbortSignal): Promise<T> {
    const made = await this.#madeBy(attempts)
    if (made) return this.update({ ...object, markerId: made.markerId }, [], signal)
    const known = new Set(
      [this.list, this.all].flatMap(({ records }) => records.value?.map(({ markerId }) => markerId)),
    )
    const isIt: IsIt<T> = listed => !known.has(listed.markerId) && this.kind.isSame(listed, object)
    const created = (await this.cloud.send(this.kind.create(object, isIt), { signal })) ?? (await this.#find(isIt))
    const wasListed = this.list.records.value !== undefined
    this.#own.add(created.markerId)
    for (const list of [this.list, this.all]) list.add(created, list.records.value?.length)
    await this.#keep(created)
    if (wasListed) void this.#removeTwins(created, isIt)
    return created
  }

  async update(object: T, attempts: readonly T[] = [], signal?: AbortSignal): Promise<T> {
    const made = await this.#madeBy(attempts)
    if (made && made.markerId !== object.markerId) {
      await this.#forget(object.markerId)
      return this.update({ ...object, markerId: made.markerId }, [], signal)
    }
    const isIt: IsIt<T> = listed => this.kind.isSame(listed, object)
    const { markerId } = (await this.cloud.send(this.kind.update(object, isIt), { signal })) ?? (await this.#find(isIt))
    this.#own.add(markerId)
    const saved = { ...object, markerId }
    await this.#replace(object.markerId, saved)
    await this.#keep(saved)
    return saved
  }

  /**
   * For an object that the cloud doesn't know any more by its id: gives it as another phone has left it, or nothing when
   * it was deleted.
   */
  async follow(former: T): Promise<T | undefined> {
    const heir = heirOf(former, (await this.#listed()).filter(this.#mayBe(former)), this.kind.traitsOf)
    if (!heir) {
      await this.#forget(former.markerId)
      return undefined
    }
    const object = await this.load(heir.markerId)
    await this.#replace(former.markerId, object)
    return object
  }

  /** Those that were listed beside it are others. */
  #mayBe({ markerId }: T): IsIt<T> {
    const lists = [this.list, this.all].filter(list => list.find(markerId))
    return listed => listed.markerId === markerId || !lists.some(list => list.find(listed.markerId))
  }

  async #replace(id: string, object: T): Promise<void> {
    const places = [this.list, this.all].map(list => ({
      list,
      place: list.records.value?.findIndex(({ markerId }) => markerId === id) ?? -1,
    }))
    if (id !== object.markerId) await this.#forget(id)
    for (const { list, place } of places) {
      // A list that was asked for before must not bring the former words back.
      if (!list.change(object.markerId, () => object)) list.add(object, Math.max(0, place))
    }
  }

  /** Fails for one that another phone has changed: whoever deletes it should know what it is now. */
  async delete(id: string, attempts: readonly T[] = []): Promise<void> {
    const made = await this.#madeBy(attempts)
    const former = made ?? this.all.find(id) ?? this.list.find(id)
    const isOther = former && this.#mayBe(former)
    const isLeft = (listed: T) =>
      listed.markerId === (made?.markerId ?? id) ||
      Boolean(former && isOther?.(listed) && heirOf(former, [listed], this.kind.traitsOf))
    await this.cloud.send(deleteMapObject(made?.markerId ?? id, all => this.kind.listOf(all).some(isLeft)))
    if (made) await this.#forget(made.markerId)
    await this.#forget(id)
  }

  /**
   * Browsers send again by themselves what breaks off before its answer: then a new object is there twice. Only one that
   * stands beside ours in the same list is a twin. With photos it stays: both have the same, which may go with either.
   */
  async #removeTwins(created: T, isIt: IsIt<T>): Promise<void> {
    if (created.advancedInfo?.imageInfo.length) return
    try {
      const listed = this.kind.listOf(await this.cloud.send(filterMapObjects({ categories: [created.category] })))
      if (!listed.some(({ markerId }) => markerId === created.markerId)) return
      for (const twin of listed.filter(isIt)) if (!this.#own.has(twin.markerId)) await this.delete(twin.markerId)
    } catch (error) {
      AppLogger.d(`A twin stays: ${error}`)
    }
  }

  async #forget(id: string): Promise<void> {
    for (const list of [this.list, this.all]) list.remove(id)
    await this.details.delete(this.kind.box, id)
  }

  #keep(object: T): Promise<boolean> {
    return this.details.put(this.kind.box, object.markerId, this.kind.toRecord(object))
  }

  async #madeBy(attempts: readonly T[]): Promise<T | undefined> {
    if (attempts.length === 0) return undefined
    return (await this.#listed()).find(listed => attempts.some(attempt => this.kind.isSame(listed, attempt)))
  }

  /** For a change whose answer got lost. */
  async #find(isIt: IsIt<T>): Promise<T> {
    const listed = await this.#listed().catch(cause => {
      throw new AppFailure('unclear', 'A map object was saved, and nobody tells its id', { cause })
    })
    const found = listed.find(isIt)
    if (!found) throw new AppFailure('unclear', 'A map object was saved, and isn’t listed')
    return found
  }

  async #listed(): Promise<readonly T[]> {
    return this.kind.listOf(await this.cloud.send(filterMapObjects(allObjects)))
  }
}
