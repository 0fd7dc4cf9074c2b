import type { ApiCall } from '../../../../cloud/api_call'
import {
  deleteMapObject,
  filterMapObjects,
  type MarkersAndMapShapes,
} from '../../../../cloud/api_calls/map_markers_lines_and_areas'
import type { CloudProvider } from '../../../../cloud/cloud_provider'
import { AppLogger } from '../../../../diagnostics/app_logger'
import { AppFailure } from '../../../../kernel/failure'
import { OptimisticList } from '../../../../kernel/optimistic_list'
import { allMapObjectsFilter } from '../../../../models/map_objects/map_object_categories'
import type { KeyValueStore } from '../../../../storage/key_value_store'
import { isDeepEqual } from '../../../../utils/is_deep_equal'
import { findNewerMapObjectVersion, type MapObjectIdentifyingFields } from './find_newer_map_object_version'

interface MapObject {
  readonly markerId: string
  readonly category: string
  readonly advancedInfo: { readonly imageInfo: readonly unknown[] } | undefined
}

type Matcher<T> = (listed: T) => boolean

/** Functions that are different for markers and for drawings, such as their requests to the server. */
interface Kind<T extends MapObject> {
  readonly box: string
  readonly get: (id: string, ownerId?: number) => ApiCall<T>
  readonly create: (object: T, matches: Matcher<T>) => ApiCall<T | undefined>
  readonly update: (object: T, matches: Matcher<T>) => ApiCall<{ markerId: string } | undefined>
  /** Whether two objects have the same content, even if their IDs differ. */
  readonly isSame: (listed: T, object: T) => boolean
  readonly traitsOf: (object: T) => MapObjectIdentifyingFields
  readonly listOf: (all: MarkersAndMapShapes) => readonly T[]
  readonly toRecord: (object: T) => Readonly<Record<string, unknown>>
  readonly fromRecord: (record: unknown) => T | undefined
}

/**
 * Returns a map from the ID of each object to all IDs that the list contained when it last contained this object. Keeps
 * the entries of objects that disappear from the list.
 */
function recordIdsListedTogether<T extends MapObject>(
  list: OptimisticList<T>,
): ReadonlyMap<string, ReadonlySet<string>> {
  const byId = new Map<string, ReadonlySet<string>>()
  list.records.subscribe((objects = []) => {
    const ids = new Set(objects.map(({ markerId }) => markerId))
    for (const id of ids) byId.set(id, ids)
  })
  return byId
}

/**
 * Stores the user's markers, or the user's lines and areas, depending on `kind`. Changes are sent to the server first
 * and then applied to the lists. Each change may give an object a new ID.
 */
export class MapObjectStore<T extends MapObject> {
  /** The objects that match the filter. */
  readonly list = new OptimisticList<T>(({ markerId }) => markerId, isDeepEqual)
  /** All objects, independent of the filter. These are stored on the phone. */
  readonly all = new OptimisticList<T>(({ markerId }) => markerId, isDeepEqual)
  readonly #idsListedTogether = [this.all, this.list].map(recordIdsListedTogether)
  /**
   * IDs of the objects that were created or changed on this phone. `#removeDuplicates` never deletes these objects.
   */
  readonly #savedIds = new Set<string>()

  constructor(
    private readonly kind: Kind<T>,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly details: Pick<KeyValueStore, 'get' | 'put' | 'delete'>,
  ) {}

  /** Returns a function that applies the response to a list request. Call this just before sending the request. */
  startListRequest(isUnfiltered: boolean): (listed: readonly T[]) => void {
    const requests = (isUnfiltered ? [this.list, this.all] : [this.list]).map(list => list.startRequest())
    return listed => {
      for (const request of requests) request.replaceAll(listed)
    }
  }

  async loadStored(id: string): Promise<T | undefined> {
    const record = await this.details.get(this.kind.box, id).catch(() => undefined)
    return record && this.kind.fromRecord(record)
  }

  /** Loads the details of an object. `ownerId` is needed for objects of other users. */
  async load(id: string, ownerId?: number): Promise<T> {
    const object = await this.cloud.send(this.kind.get(id, ownerId))
    if (ownerId === undefined) await this.#storeDetails(object)
    return object
  }

  /**
   * Creates an object. `attempts` are earlier versions that the server may have saved, although their responses were
   * lost. If it has saved one, updates that object instead of creating a duplicate.
   */
  async create(object: T, attempts: readonly T[] = [], signal?: AbortSignal): Promise<T> {
    const savedAttempt = await this.#findAttempt(attempts)
    if (savedAttempt) return this.update({ ...object, markerId: savedAttempt.markerId }, [], signal)
    const existingIds = new Set(
      [this.list, this.all].flatMap(({ records }) => records.value?.map(({ markerId }) => markerId)),
    )
    const isCreated: Matcher<T> = listed => !existingIds.has(listed.markerId) && this.kind.isSame(listed, object)
    const created =
      (await this.cloud.send(this.kind.create(object, isCreated), { signal })) ?? (await this.#findSaved(isCreated))
    const wasListed = this.list.records.value !== undefined
    this.#savedIds.add(created.markerId)
    for (const list of [this.list, this.all]) list.add(created, list.records.value?.length)
    await this.#storeDetails(created)
    if (wasListed) void this.#removeDuplicates(created, isCreated)
    return created
  }

  async update(object: T, attempts: readonly T[] = [], signal?: AbortSignal): Promise<T> {
    const savedAttempt = await this.#findAttempt(attempts)
    if (savedAttempt && savedAttempt.markerId !== object.markerId) {
      await this.#removeLocally(object.markerId)
      return this.update({ ...object, markerId: savedAttempt.markerId }, [], signal)
    }
    const isUpdated: Matcher<T> = listed => this.kind.isSame(listed, object)
    const { markerId } =
      (await this.cloud.send(this.kind.update(object, isUpdated), { signal })) ?? (await this.#findSaved(isUpdated))
    this.#savedIds.add(markerId)
    const saved = { ...object, markerId }
    await this.#replace(object.markerId, saved)
    await this.#storeDetails(saved)
    return saved
  }

  /**
   * Finds an object whose ID is no longer valid because another phone has changed it, and updates the lists. Resolves
   * to the new version, or to undefined if the object was deleted.
   */
  async findNewerVersion(previous: T): Promise<T | undefined> {
    const newerVersion = findNewerMapObjectVersion(
      previous,
      (await this.#loadAll()).filter(this.#mayBeNewerVersionOf(previous)),
      this.kind.traitsOf,
    )
    if (!newerVersion) {
      await this.#removeLocally(previous.markerId)
      return undefined
    }
    const object = await this.load(newerVersion.markerId)
    await this.#replace(previous.markerId, object)
    return object
  }

  /**
   * Returns a function that checks whether an object from the server can be a newer version of the given object. A
   * newer version has either the same ID or one that was never listed together with the previous version. Otherwise,
   * they are two different objects.
   */
  #mayBeNewerVersionOf({ markerId }: T): Matcher<T> {
    return ({ markerId: id }) => id === markerId || !this.#idsListedTogether.some(ids => ids.get(markerId)?.has(id))
  }

  async #replace(id: string, object: T): Promise<void> {
    const places = [this.list, this.all].map(list => ({
      list,
      place: list.records.value?.findIndex(({ markerId }) => markerId === id) ?? -1,
    }))
    if (id !== object.markerId) await this.#removeLocally(id)
    for (const { list, place } of places) {
      // If the list contains the object, `change` replaces it. It also makes sure that the response to an earlier
      // request doesn't bring back the previous version.
      if (!list.change(object.markerId, () => object)) list.add(object, Math.max(0, place))
    }
  }

  /**
   * Deletes an object. Rejects if another phone has changed the object, since the user should see the new version
   * first.
   */
  async delete(object: T, attempts: readonly T[] = []): Promise<void> {
    const deleted = (await this.#findAttempt(attempts)) ?? object
    const mayBeNewerVersion = this.#mayBeNewerVersionOf(deleted)
    const isStillListed = (listed: T) =>
      listed.markerId === deleted.markerId ||
      (mayBeNewerVersion(listed) && findNewerMapObjectVersion(deleted, [listed], this.kind.traitsOf) !== undefined)
    await this.cloud.send(deleteMapObject(deleted.markerId, all => this.kind.listOf(all).some(isStillListed)))
    for (const { markerId } of new Set([deleted, object])) await this.#removeLocally(markerId)
  }

  /**
   * Deletes duplicates of a new object. If the connection breaks before the response, browsers may repeat the request
   * by themselves, which creates the object twice. Duplicates with photos are kept: both objects refer to the same
   * photos, which might be deleted together with one of them.
   */
  async #removeDuplicates(created: T, matches: Matcher<T>): Promise<void> {
    if (created.advancedInfo?.imageInfo.length) return
    try {
      const listed = this.kind.listOf(await this.cloud.send(filterMapObjects({ categories: [created.category] })))
      if (!listed.some(({ markerId }) => markerId === created.markerId)) return
      for (const duplicate of listed.filter(matches))
        if (!this.#savedIds.has(duplicate.markerId)) await this.delete(duplicate)
    } catch (error) {
      AppLogger.d(`A duplicate map object can't be deleted: ${error}`)
    }
  }

  async #removeLocally(id: string): Promise<void> {
    for (const list of [this.list, this.all]) list.remove(id)
    await this.details.delete(this.kind.box, id)
  }

  #storeDetails(object: T): Promise<boolean> {
    return this.details.put(this.kind.box, object.markerId, this.kind.toRecord(object))
  }

  async #findAttempt(attempts: readonly T[]): Promise<T | undefined> {
    if (attempts.length === 0) return undefined
    return (await this.#loadAll()).find(listed => attempts.some(attempt => this.kind.isSame(listed, attempt)))
  }

  /** Finds a saved object whose ID is unknown because the response was lost. */
  async #findSaved(matches: Matcher<T>): Promise<T> {
    const listed = await this.#loadAll().catch(cause => {
      throw new AppFailure('unclear', 'A map object was saved, but its ID can’t be loaded', { cause })
    })
    const found = listed.find(matches)
    if (!found) throw new AppFailure('unclear', 'A map object was saved, but isn’t listed')
    return found
  }

  async #loadAll(): Promise<readonly T[]> {
    return this.kind.listOf(await this.cloud.send(filterMapObjects(allMapObjectsFilter)))
  }
}
