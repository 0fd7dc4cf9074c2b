/*
 * Tells a scope how to build the gallery's objects; each factory fetches its dependencies through
 * `get`. The shared use cases are bound first, followed by a list with the initial filter. A scope
 * that needs another list calls `bindGalleryOf` alone, provided that its `get` can find those
 * shared use cases.
 */
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { Get, Scope } from '../../kernel/scope'
import { type FilterModel, initialFilter } from '../../models/gallery/filter_model'
import { ChannelProvider } from '../../platform/channel_provider'
import { SecureStore } from '../../platform/secure_store'
import { GalleryInitialPageDBProvider } from '../../storage/gallery_initial_page_db_provider'
import { KeyValueStore } from '../../storage/key_value_store'
import { LocalCamerasUseCase } from '../cameras/local_cameras_use_case'
import { CloudGalleryUseCase, type GalleryCameras } from './cloud_gallery_use_case'
import { GalleryBloc } from './gallery_bloc'
import { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import { GalleryNewMediaUseCase } from './gallery_new_media_use_case'

/** For the home: what all galleries share, and the list of the tab. */
export function bindGallery(scope: Scope): void {
  scope
    .bind(
      GalleryInitialPageCacheUseCase,
      get => new GalleryInitialPageCacheUseCase(get(SecureStore), new GalleryInitialPageDBProvider(get(KeyValueStore))),
    )
    .bind(GalleryNewMediaUseCase, get => new GalleryNewMediaUseCase(get(SecureStore), get(Gatekeeper)))
    .bind(CloudGalleryUseCase, get => new CloudGalleryUseCase(get(CloudProvider), get(Gatekeeper), camerasOf(get)))
  bindGalleryOf(scope, initialFilter)
}

/** A list of its own, for the page or home that the scope belongs to. */
export function bindGalleryOf(scope: Scope, filter: FilterModel): void {
  scope.bind(
    GalleryBloc,
    get =>
      new GalleryBloc(
        get(CloudGalleryUseCase),
        get(GalleryInitialPageCacheUseCase),
        get(GalleryNewMediaUseCase),
        get(AnalyticsUseCase),
        get(ChannelProvider),
        filter,
      ),
  )
}

/**
 * Adapts the cameras stored on the phone to the two calls that the cloud gallery makes. Both use
 * the same `local` instance.
 */
function camerasOf(get: Get): GalleryCameras {
  const local = get(LocalCamerasUseCase)
  return {
    getCameras: () => local.getCameras(),
    async resetNewPhotoCounters(ids) {
      for (const id of ids) {
        const camera = await local.getCamera(id)
        // Skips ids without a stored camera and counters that are already zero or unset, which
        // saves a write. A counter of 3 is stored as 0, and the spread keeps the camera's other
        // fields. The camera is read just before, so the copy builds on its current state.
        if (camera?.newPhotoCounter) await local.cacheCamera({ ...camera, newPhotoCounter: 0 })
      }
    },
  }
}
