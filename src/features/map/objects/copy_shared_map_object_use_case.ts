import { uploadSharedMarkerImages } from '../../../cloud/api_calls/map_markers_lines_and_areas'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { AppFailure } from '../../../kernel/failure'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { getMapShapeKind, type MapShape } from '../../../models/map_objects/map_shape'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import type { MapObjectStore } from './data/map_object_store'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import type { ReceivedSharedMapObject } from './map_object_editor_bloc'

type Outcome = 'copied' | 'copiedWithoutPhotos'

/** Saves a copy of another user's marker, line or area as the user's own. */
export class CopySharedMapObjectUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new CopySharedMapObjectUseCase(get(CloudProvider), get(MapObjectsUseCase)),
  )

  /**
   * Whether the server may have saved the last copy although the app got no clear response. The next attempt then
   * first checks for that copy, to avoid a duplicate.
   */
  #isOutcomeUnknown = false
  readonly #copying = new Map<MarkerModel | MapShape, Promise<Outcome>>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly objects: Pick<MapObjectsUseCase, 'markers' | 'tools'>,
  ) {}

  /**
   * Copies the object. Rejects if the copy wasn't saved, or if that is unknown. If the same object is already being
   * copied, returns the promise of that copy.
   */
  copy(shared: ReceivedSharedMapObject): Promise<Outcome> {
    const object = shared.marker ?? shared.tool
    const copying = this.#copying.get(object) ?? this.#copy(shared).finally(() => this.#copying.delete(object))
    this.#copying.set(object, copying)
    return copying
  }

  async #copy({ ownerId, marker, tool }: ReceivedSharedMapObject): Promise<Outcome> {
    if (tool) {
      const isPlainArea = getMapShapeKind(tool) === 'area' && tool.mapToolCategory !== 'soil'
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

  async #create<T extends MarkerModel | MapShape>(store: Pick<MapObjectStore<T>, 'create'>, copy: T): Promise<T> {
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
