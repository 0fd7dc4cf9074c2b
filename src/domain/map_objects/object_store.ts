import type { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import { deleteMapObject, filterMapObjects, type MapObjects } from '../../cloud/operations/map_objects'
import { AppFailure } from '../../kernel/failure'
import { LiveList } from '../../kernel/live_list'
import { allObjects } from '../../models/map_objects/map_object_categories'
import type { KeyValueStore } from '../../storage/key_value_store'
import { sameValue } from '../../utils/same_value'

interface Stored {
  readonly markerId: string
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
  readonly listOf: (all: MapObjects) => readonly T[]
  readonly toRecord: (object: T) => Readonly<Record<string, unknown>>
  readonly fromRecord: (record: unknown) => T | undefined
}

/**
 * The user's markers, or their lines and areas. The cloud's word comes first, then the list follows. Each change may give
 * an object a new id, which holds from then on.
 */
export class ObjectStore<T extends Stored> {
  readonly list = new LiveList<T>(({ markerId }) => markerId, sameValue)

  constructor(
    private readonly kind: Kind<T>,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly details: Pick<KeyValueStore, 'get' | 'put' | 'delete'>,
  ) {}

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

  async create(object: T): Promise<T> {
    const known = new Set(this.list.records.value?.map(({ markerId }) => markerId))
    const isIt: IsIt<T> = listed => !known.has(listed.markerId) && this.kind.isSame(listed, object)
    const created = (await this.cloud.send(this.kind.create(object, isIt))) ?? (await this.#find(isIt))
    this.list.add(created, known.size)
    await this.#keep(created)
    return created
  }

  async update(object: T): Promise<T> {
    const isIt: IsIt<T> = listed => this.kind.isSame(listed, object)
    const { markerId } = (await this.cloud.send(this.kind.update(object, isIt))) ?? (await this.#find(isIt))
    const saved = { ...object, markerId }
    const place = this.list.records.value?.findIndex(each => each.markerId === object.markerId) ?? -1
    if (markerId !== object.markerId) {
      this.list.remove(object.markerId)
      await this.details.delete(this.kind.box, object.markerId)
    }
    this.list.add(saved, Math.max(0, place))
    await this.#keep(saved)
    return saved
  }

  async delete(id: string): Promise<void> {
    await this.cloud.send(deleteMapObject(id))
    this.list.remove(id)
    await this.details.delete(this.kind.box, id)
  }

  #keep(object: T): Promise<boolean> {
    return this.details.put(this.kind.box, object.markerId, this.kind.toRecord(object))
  }

  /** For a change whose answer got lost. */
  async #find(isIt: IsIt<T>): Promise<T> {
    const found = this.kind.listOf(await this.cloud.send(filterMapObjects(allObjects))).find(isIt)
    if (!found) throw new AppFailure('unclear', 'A map object was saved, and isn’t listed')
    return found
  }
}
