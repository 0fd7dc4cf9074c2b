import { combineLatest, debounceTime, distinctUntilChanged, filter, map } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { cacheKey } from '../../media/media_host'
import { isRetriedByImageLoader, NetworkImageLoader } from '../../media/network_image_loader'
import type { RequestPriority } from '../../media/request_priority'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { waitForUrgentDownloads } from '../../platform/urgent_downloads'
import { camerasViewMode } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import { getCameraListViewMode } from './list/view_modes'

/**
 * Preloading starts this long after the last change of the list, since the list changes several times while it loads.
 */
const debounceMs = 1000
const priority: RequestPriority = { group: 'prefetch', order: 0 }

interface CardPictures {
  /** The device's ID. */
  readonly id: string
  readonly urls: readonly string[]
}

/**
 * Preloads the photos of all cards, so that the whole list is available offline. Loads only one photo at a time, and
 * pauses while the user is waiting for something else.
 */
export class CameraImageCacheManager {
  static readonly provided = provideWhileSignedIn(
    get => new CameraImageCacheManager(get(CamerasBloc), get(PreferenceStore), get(NetworkImageLoader)),
  )

  readonly #disposables = new DisposableResources()
  readonly #loaded = new Set<string>()
  #currentRun = new AbortController()
  #current: readonly CardPictures[] = []

  constructor(
    cameras: CamerasBloc,
    preferences: PreferenceStore,
    private readonly loader: NetworkImageLoader,
  ) {
    const lists = [cameras.container, preferences.of(camerasViewMode)] as const
    const pictureLists = combineLatest(lists).pipe(
      filter(() => cameras.container.value.status === 'ready'),
      map(() => {
        const devices = cameras.container.value.data?.cameras ?? []
        const { layout } = getCameraListViewMode(preferences.of(camerasViewMode).value, devices.length)
        return devices.map(camera => ({
          id: camera.id,
          urls: picturesOf(camera, layout),
        }))
      }),
      // Ignore changes that don't concern the photos, such as a new battery level.
      distinctUntilChanged((a, b) => keysOf(a) === keysOf(b)),
      debounceTime(debounceMs),
    )
    this.#disposables.add(() => this.#currentRun.abort())
    this.#disposables.add(pictureLists.subscribe(pictures => void this.sync(pictures)))
  }

  /** Preloads these photos. Stops preloading the photos of the previous call. */
  async sync(pictures: readonly CardPictures[]): Promise<void> {
    this.#currentRun.abort()
    this.#currentRun = new AbortController()
    const { signal } = this.#currentRun
    const ids = new Set(pictures.map(({ id }) => id))
    for (const { id, urls } of this.#current) if (!ids.has(id)) this.#delete(urls)
    this.#current = pictures

    for (const url of pictures.flatMap(({ urls }) => urls)) {
      if (this.#loaded.has(cacheKey(url))) continue
      await waitForUrgentDownloads()
      if (signal.aborted) return
      try {
        await this.loader.load(url, priority, signal)
        this.#loaded.add(cacheKey(url))
      } catch (error) {
        const failure = AppFailure.from(error)
        // Without a connection, or if the server is in trouble, the other photos would fail to load, too. They are loaded
        // when the photos in the list change.
        if (failure.kind === 'cancelled' || failure.kind === 'unreachable' || isRetriedByImageLoader(failure)) return
        AppLogger.d(`Failed to preload a photo: ${failure.kind}`)
      }
    }
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /** Deletes the photos of a device that the user no longer has. */
  #delete(urls: readonly string[]): void {
    for (const url of urls) {
      this.#loaded.delete(cacheKey(url))
      void this.loader.forget(url)
    }
  }
}

/**
 * Returns the URLs of the photos on a device's card. A large card needs the large photos, and also the small photo to
 * show while the large ones are loading.
 */
function picturesOf({ imagePaths = [], thumbnailPaths = imagePaths }: AppCameraModel, layout: 'list' | 'item') {
  const small = thumbnailPaths.slice(0, 1)
  return layout === 'list' ? small : [...new Set([...small, ...imagePaths])]
}

const keysOf = (pictures: readonly CardPictures[] | undefined): string | undefined =>
  pictures?.map(({ id, urls }) => [id, ...urls.map(cacheKey)].join()).join()
