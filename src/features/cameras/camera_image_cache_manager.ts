import { combineLatest, debounceTime, distinctUntilChanged, filter, map } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import { cacheKey } from '../../media/media_address'
import { NetworkImageLoader } from '../../media/network_image_loader'
import type { RequestPriority } from '../../media/request_priority'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { Choices } from '../../storage/choices'
import { camerasViewMode } from '../../storage/view_choices'
import { viewModeOf } from './list/view_modes'

/** The list changes several times while it loads. */
const quietMs = 1000
const priority: RequestPriority = { group: 'prefetch', order: 0 }

interface CardPictures {
  /** The device's. */
  readonly id: string
  readonly urls: readonly string[]
}

/**
 * Fetches the pictures of cards that the user hasn't scrolled to, so that they are there without a network too. One at a
 * time, since the line may be a thin one and what the user looks at goes first.
 */
export class CameraImageCacheManager {
  static readonly provided = inHome(
    get => new CameraImageCacheManager(get(CamerasBloc), get(Choices), get(NetworkImageLoader)),
  )

  readonly #opened = new Disposables()
  readonly #kept = new Set<string>()
  #run = new AbortController()
  #shown: readonly CardPictures[] = []

  constructor(
    cameras: CamerasBloc,
    choices: Choices,
    private readonly loader: NetworkImageLoader,
  ) {
    const lists = [cameras.container, choices.of(camerasViewMode)] as const
    const wanted = combineLatest(lists).pipe(
      filter(() => cameras.container.value.status === 'ready'),
      map(() => {
        const devices = cameras.container.value.data?.cameras ?? []
        const { layout } = viewModeOf(choices.of(camerasViewMode).value, devices.length)
        return devices.map(camera => ({
          id: camera.id,
          urls: picturesOf(camera, layout),
        }))
      }),
      // Most that changes in the list are other things.
      distinctUntilChanged((a, b) => keysOf(a) === keysOf(b)),
      debounceTime(quietMs),
    )
    this.#opened.add(() => this.#run.abort())
    this.#opened.add(wanted.subscribe(pictures => void this.sync(pictures)))
  }

  /** A newer list takes the place of the one that is being fetched. */
  async sync(pictures: readonly CardPictures[]): Promise<void> {
    this.#run.abort()
    this.#run = new AbortController()
    const { signal } = this.#run
    const ids = new Set(pictures.map(({ id }) => id))
    for (const { id, urls } of this.#shown) if (!ids.has(id)) this.#forget(urls)
    this.#shown = pictures

    for (const url of pictures.flatMap(({ urls }) => urls)) {
      if (signal.aborted) return
      if (this.#kept.has(cacheKey(url))) continue
      try {
        await this.loader.load(url, priority, signal)
        this.#kept.add(cacheKey(url))
      } catch (error) {
        const { kind } = AppFailure.from(error)
        // Without a connection the others don't come either. The next list is another try.
        if (kind === 'cancelled' || kind === 'unreachable') return
        AppLogger.d(`A picture for later didn't come: ${kind}`)
      }
    }
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** Of a device that the user no longer has. */
  #forget(urls: readonly string[]): void {
    for (const url of urls) {
      this.#kept.delete(cacheKey(url))
      void this.loader.forget(url)
    }
  }
}

/** What its card shows. A large one needs the small picture as well, until the large one is there. */
function picturesOf({ imagePaths = [], thumbnailPaths = imagePaths }: AppCameraModel, layout: 'list' | 'item') {
  const small = thumbnailPaths.slice(0, 1)
  return layout === 'list' ? small : [...new Set([...small, ...imagePaths])]
}

const keysOf = (pictures: readonly CardPictures[] | undefined): string | undefined =>
  pictures?.map(({ id, urls }) => [id, ...urls.map(cacheKey)].join()).join()
