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

/** The differences between markers and drawings. */
interface Kind<T extends Stored> {
  readonly box: string
  readonly get: (id: string, ownerId?: number) => Operation<T>
  readonly create: (object: T, isIt: IsIt<T>) => Operation<T | undefined>
  readonly update: (object: T, isIt: IsIt<T>) => Operation<{ markerId: string } | undefined>
  /** Whether two objects have the same content, even if their IDs differ. */
  readonly isSame: (listed: T, object: T) => boolean
  readonly traitsOf: (object: T) => Traits
  readonly listOf: (all: MapObjects) => readonly T[]
  readonly toRecord: (object: T) => Readonly<Record<string, unknown>>
  readonly fromRecord: (record: unknown) => T | undefined
}

/**
 * The user's markers, or their lines and areas. Changes are sent to the server first and then applied to the lists. Each
 * change may give an object a new ID.
 */
export class ObjectStore<T extends Stored> {
  /** The objects that match the filter. */
  readonly list = new LiveList<T>(({ markerId }) => markerId, sameValue)
  /** All objects, independent of the filter. These are stored on the phone. */
  readonly all = new LiveList<T>(({ markerId }) => markerId, sameValue)
  /** IDs of the objects that were created or changed on this phone. */
  readonly #own = new Set<string>()

  constructor(
    private readonly kind: Kind<T>,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly details: Pick<KeyValueStore, 'get' | 'put' | 'delete'>,
  ) {}

  /** Call this just before requesting a list. Returns a function that applies the response. */
  ask(isOfAll: boolean): (told: readonly T[]) => void {
    const answers = (isOfAll ? [this.list, this.all] : [this.list]).map(list => list.ask())
    return told => {
      const byId = new Map(told.map(object => [object.markerId, object]))
      for (const answer of answers) answer.putAll([...byId.keys()], id => byId.get(id) as T)
    }
  }

  /** Returns the stored details of an object. */
  async known(id: string): Promise<T | undefined> {
    const record = await this.details.get(this.kind.box, id).catch(() => undefined)
    return record && this.kind.fromRecord(record)
  }

  /** Loads the details of an object. `ownerId` is needed for objects of other users. */
  async load(id: string, ownerId?: number): Promise<T> {
    const object = await this.cloud.send(this.kind.get(id, ownerId))
    if (ownerId === undefined) await this.#keep(object)
    return object
  }

  /**
   * Creates an object. `attempts` are earlier versions of it that were sent with an unknown outcome: if the server has one
   * of them, that is updated instead.
   */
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
   * Finds an object whose ID is no longer valid because another phone has changed it, and updates the lists. Resolves to the
   * new version, or to undefined if the object was deleted.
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

  /**
   * Returns a check whether a listed object can be a newer version of this one. Objects that were in the same list can't.
   */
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
      // `change` also keeps a response that was requested earlier from restoring the previous version.
      if (!list.change(object.markerId, () => object)) list.add(object, Math.max(0, place))
    }
  }

  /** Rejects if another phone has changed the object: the user should see its new version before deleting it. */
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
   * Deletes duplicates of a new object. Browsers repeat a request by themselves if the connection breaks before the
   * response, which creates the object twice. Objects with photos are left alone: both copies refer to the same photos,
   * which might be deleted with either.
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

  /** Finds a saved object whose ID is unknown because the response was lost. */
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
