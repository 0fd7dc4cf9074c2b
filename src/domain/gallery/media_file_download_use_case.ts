import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { makeGif } from '../../media/make_gif'
import { isExpiredUrlStatusCode } from '../../media/media_host'
import { NetworkImageLoader } from '../../media/network_image_loader'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo, isVideoShownAsPhotoSeries } from '../../models/gallery/media_kind_and_quality'
import { downloadExtension, getVideoUrl, isUnsupportedVideoUrl, mediaUrl } from '../../models/gallery/media_url'
import { isPanorama, zoneOfSegment } from '../../models/gallery/panorama_parts_and_directions'
import { toFullImageUrl } from '../../utils/full_image_url'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'

export const maxSharedMediaCount = 10

/** The version of a night photo: as taken (`none`), or one of the two that the server has colorized. */
type Colors = 'none' | 'enhanced' | 'colorized'

/**
 * Returns the converted version of a video that phones can't play. The converted version is shared instead of the
 * original.
 */
export type ConvertedVideoFinder = (item: GalleryItemModel) => Blob | undefined

interface Part {
  readonly url: string
  /** Appended to the item's file name. */
  readonly suffix: string
}

/** Downloads media as complete, named files, for sharing and for saving to the phone. */
export class MediaFileDownloadUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new MediaFileDownloadUseCase(get(CloudGalleryUseCase), get(NetworkImageLoader)),
  )

  constructor(
    private readonly cloud: CloudGalleryUseCase,
    private readonly loader: Pick<NetworkImageLoader, 'download'>,
  ) {}

  /**
   * Downloads the files. Rejects if one of them fails, since the user wouldn't notice that one of ten files is missing.
   */
  async prepare(
    items: readonly GalleryItemModel[],
    colors: Colors,
    signal: AbortSignal,
    converted: ConvertedVideoFinder = () => undefined,
  ): Promise<File[]> {
    const failure = new AbortController()
    const anyAborted = AbortSignal.any([signal, failure.signal])
    try {
      const files = await Promise.all(
        items.map(item => {
          const video = converted(item)
          return video ? [toFile(video, nameOf(item), '.mp4')] : this.#filesOf(item, colors, anyAborted)
        }),
      )
      return withUniqueNames(files.flat())
    } catch (error) {
      failure.abort()
      throw error
    }
  }

  async #filesOf(item: GalleryItemModel, colors: Colors, signal: AbortSignal): Promise<File[]> {
    try {
      return await this.#download(item, colors, signal)
    } catch (error) {
      if (!isExpiredUrlStatusCode(AppFailure.from(error).status)) throw error
      // The item's URL has expired, since the list has been open for long. Load a new one.
      const fresh = await this.cloud.loadItem(item.imageGuid, item.deviceId, signal)
      if (!fresh) throw error
      return this.#download(fresh, colors, signal)
    }
  }

  async #download(item: GalleryItemModel, colors: Colors, signal: AbortSignal): Promise<File[]> {
    const parts = partsOf(item, colors)
    if (parts.length === 0) throw new AppFailure('unexpected', `${item.imageGuid} has no file to share`)
    const blobs = await Promise.all(parts.map(({ url }) => this.loader.download(toFullImageUrl(url), signal)))
    const name = nameOf(item)
    if (isVideoShownAsPhotoSeries(item)) return [toFile(await makeGif(blobs), name, '.gif')]
    return blobs.map((blob, at) => {
      const { url, suffix } = parts[at] as Part
      return toFile(blob, name + suffix, isUnsupportedVideoUrl(url) ? '.avi' : downloadExtension(item, url))
    })
  }
}

function partsOf(item: GalleryItemModel, colors: Colors): readonly Part[] {
  const colored = { none: undefined, colorized: item.colorizedImageUrls, enhanced: item.enhancedColorizedImageUrls }
  const coloredUrls = colored[colors]
  const urlAt = (at: number) => coloredUrls?.[at] || mediaUrl(item, at)
  const colorSuffix = colors === 'none' ? '' : `_${colors}`
  const all: readonly Part[] = isVideo(item)
    ? [{ url: getVideoUrl(item) ?? '', suffix: '' }]
    : isPanorama(item)
      ? item.imageUrls.map((_, at) => ({ url: urlAt(at), suffix: `_${zoneOfSegment(item, at)}${colorSuffix}` }))
      : isVideoShownAsPhotoSeries(item)
        ? item.imageUrls.map(url => ({ url, suffix: '' }))
        : [{ url: coloredUrls?.[0] || mediaUrl(item), suffix: colorSuffix }]
  return all.filter(({ url }) => url !== '')
}

/** The file name that the camera has given, or else the camera's name and the time. */
function nameOf({ filename, device, deviceName, createdDateTime }: GalleryItemModel): string {
  const time = createdDateTime?.slice(0, 16).replace('T', '_')
  const name = filename || [device?.name ?? deviceName, time].filter(Boolean).join('_') || 'photo'
  return name.replace(/\s+/g, '_').replace(/[\\/:*?"<>|]/g, '-')
}

const types: Readonly<Record<string, string>> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.mp4': 'video/mp4',
  '.avi': 'video/x-msvideo',
}

/** File extensions for videos whose format differs from what their URL suggests. */
const extensionsByType: Readonly<Record<string, string>> = {
  'video/webm': '.webm',
  'video/x-msvideo': '.avi',
  'video/quicktime': '.mov',
}

/** Creates a file whose name and MIME type agree, since other apps rely on both. */
function toFile(blob: Blob, name: string, extension: string): File {
  const type = /^(image|video)\//.test(blob.type) ? blob.type : (types[extension.toLowerCase()] ?? blob.type)
  return new File([blob], name + (extensionsByType[blob.type] ?? extension), { type })
}

/**
 * Renames files so that all names are different. Cameras number their photos independently, so photos of two cameras
 * can have the same name.
 */
function withUniqueNames(files: readonly File[]): File[] {
  const taken = new Set<string>()
  return files.map(file => {
    const dot = file.name.lastIndexOf('.')
    let { name } = file
    for (let count = 2; taken.has(name); count++) name = `${file.name.slice(0, dot)}(${count})${file.name.slice(dot)}`
    taken.add(name)
    return name === file.name ? file : new File([file], name, { type: file.type })
  })
}
