import { CloudProvider } from '../../../cloud/cloud_provider'
import { uploadSharedMarkerImages } from '../../../cloud/operations/map_objects'
import { AppLogger } from '../../../diagnostics/app_logger'
import { AppFailure } from '../../../kernel/failure'
import { homeScoped } from '../../../kernel/scope'
import { kindOfTool, type MapToolModel } from '../../../models/map_objects/map_tool_model'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import type { ObjectStore } from './data/object_store'
import type { SharedObject } from './map_work_bloc'

type Outcome = 'copied' | 'copiedWithoutPhotos'

/** Saves a copy of another user's marker, line or area as the user's own. */
export class CopySharedUseCase {
  static readonly provided = homeScoped(get => new CopySharedUseCase(get(CloudProvider), get(MapObjectsUseCase)))

  /**
   * Whether it's unknown if the server has saved the last copy. The next attempt then first checks for that copy, to
   * avoid a duplicate.
   */
  #isOutcomeUnknown = false
  readonly #copying = new Map<MarkerModel | MapToolModel, Promise<Outcome>>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly objects: Pick<MapObjectsUseCase, 'markers' | 'tools'>,
  ) {}

  /**
   * Copies the object. Rejects if nothing was saved. If the same object is already being copied, returns the promise of
   * that copy.
   */
  copy(shared: SharedObject): Promise<Outcome> {
    const object = shared.marker ?? shared.tool
    const copying = this.#copying.get(object) ?? this.#copy(shared).finally(() => this.#copying.delete(object))
    this.#copying.set(object, copying)
    return copying
  }

  async #copy({ ownerId, marker, tool }: SharedObject): Promise<Outcome> {
    if (tool) {
      const isPlainArea = kindOfTool(tool) === 'area' && tool.mapToolCategory !== 'soil'
      await this.#create(this.objects.tools, {
        ...tool,
        markerId: '',
        ...(isPlainArea && { soilsList: undefined }),
      })
      return 'copied'
    }
    const images = marker.advancedInfo?.imageInfo ?? []
    const advancedInfo = marker.advancedInfo && { ...marker.advancedInfo, imageInfo: [] }
    const created = await this.#create(this.objects.markers, { ...marker, markerId: '', advancedInfo })
    if (images.length === 0) return 'copied'
    try {
      const imageIds = images.map(({ imageId }) => imageId)
      const to = created.markerId
      const copies = await this.cloud.send(uploadSharedMarkerImages({ from: marker.markerId, ownerId, to, imageIds }))
      await this.objects.markers.update({
        ...created,
        weatherInfo: marker.weatherInfo,
        advancedInfo: marker.advancedInfo && { ...marker.advancedInfo, imageInfo: copies },
      })
      return copies.length === images.length ? 'copied' : 'copiedWithoutPhotos'
    } catch (error) {
      AppLogger.d(`Failed to copy the photos of a shared marker: ${error}`)
      return 'copiedWithoutPhotos'
    }
  }

  async #create<T extends MarkerModel | MapToolModel>(store: Pick<ObjectStore<T>, 'create'>, copy: T): Promise<T> {
    try {
      const created = await store.create(copy, this.#isOutcomeUnknown ? [copy] : [])
      this.#isOutcomeUnknown = false
      return created
    } catch (error) {
      this.#isOutcomeUnknown ||= AppFailure.from(error).kind === 'unclear'
      throw error
    }
  }
}
