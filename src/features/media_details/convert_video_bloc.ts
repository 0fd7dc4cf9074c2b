/*
 * Downloads a video, converts it and keeps the result in memory as a blob with an object URL.
 * `convert` drives the whole path and publishes each step in `conversions`, from which `urlOf` and
 * `fileOf` read the finished result. One abort signal covers all conversions, and `dispose` uses
 * it to end them before it releases the URLs.
 */
import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import type { DependencyGetter } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { convertToPlayableVideo } from '../../media/convert_video'
import { NetworkImageLoader } from '../../media/network_image_loader'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { getVideoUrl } from '../../models/gallery/media_url'
import { toFullImageUrl } from '../../utils/full_image_url'

/**
 * A conversion moves from `loading` through `converting` to `converted`, and can end as `failed`
 * from either of the first two. `done` is a fraction: FailedVideo shows 0.42 as 42 percent.
 */
type Conversion =
  | { readonly status: 'loading' }
  | { readonly status: 'converting'; readonly done: number }
  | { readonly status: 'converted'; readonly url: string; readonly file: Blob }
  /** `download`: the download has failed. `video`: the file can't be converted. */
  | { readonly status: 'failed'; readonly cause: 'download' | 'video' }

/** Converts videos that this browser can't play. The results are available until the page closes. */
export class ConvertVideoBloc {
  static readonly of = (get: DependencyGetter) => new ConvertVideoBloc(get(NetworkImageLoader), convertToPlayableVideo)

  readonly #conversions = new BehaviorSubject<ReadonlyMap<string, Conversion>>(new Map())
  readonly #closed = new AbortController()

  constructor(
    private readonly loader: Pick<NetworkImageLoader, 'download'>,
    private readonly convertFile: typeof convertToPlayableVideo,
  ) {}

  /** The state of each conversion, by the video's GUID. */
  get conversions(): ObservableValue<ReadonlyMap<string, Conversion>> {
    return this.#conversions
  }

  urlOf({ imageGuid }: GalleryItemModel): string | undefined {
    const conversion = this.#conversions.value.get(imageGuid)
    return conversion?.status === 'converted' ? conversion.url : undefined
  }

  fileOf({ imageGuid }: GalleryItemModel): Blob | undefined {
    const conversion = this.#conversions.value.get(imageGuid)
    return conversion?.status === 'converted' ? conversion.file : undefined
  }

  /** Resolves to whether the video was converted by this call. `conversions` shows the progress. */
  async convert(item: GalleryItemModel): Promise<boolean> {
    const { imageGuid } = item
    const current = this.#conversions.value.get(imageGuid)
    // Only a failed conversion may start again. The new state is set before the first `await`, so
    // a second call in the meantime stops here.
    if (current && current.status !== 'failed') return false
    const { signal } = this.#closed
    this.#set(imageGuid, { status: 'loading' })
    try {
      const url = toFullImageUrl(getVideoUrl(item) ?? '')
      const video = await this.loader.download(url, signal)
      const converted = await this.convertFile(
        video,
        done => signal.aborted || this.#set(imageGuid, { status: 'converting', done }),
        signal,
      )
      // An object URL created after `dispose` would never be revoked, so the check must come
      // before `createObjectURL`.
      if (signal.aborted) return false
      this.#set(imageGuid, { status: 'converted', url: URL.createObjectURL(converted), file: converted })
      return true
    } catch (error) {
      if (!signal.aborted) {
        AppLogger.e('Failed to convert video', error)
        // Failures of the kind `unexpected` are blamed on the file, and all other kinds on the
        // download. For example, `unreachable` gives `download`, which FailedVideo lets the user
        // retry, whereas for `video` it offers the file itself.
        const cause = AppFailure.from(error).kind === 'unexpected' ? 'video' : 'download'
        this.#set(imageGuid, { status: 'failed', cause })
      }
      return false
    }
  }

  dispose(): void {
    // Aborting comes first, so that a conversion that is still running adds no URL after the loop
    // below.
    this.#closed.abort()
    for (const conversion of this.#conversions.value.values())
      if (conversion.status === 'converted') URL.revokeObjectURL(conversion.url)
  }

  #set(guid: string, conversion: Conversion): void {
    this.#conversions.next(new Map([...this.#conversions.value, [guid, conversion]]))
  }
}
