import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import { makeGif } from '../../media/make_gif'
import { isExpiredStatus } from '../../media/media_address'
import { NetworkImageLoader } from '../../media/network_image_loader'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { downloadExtension, isNeverPlayed, isSeries, isVideo, mediaUrl, videoUrl } from '../../models/gallery/media_url'
import { isPanoramic, zoneOfSegment } from '../../models/gallery/panorama'
import { toFullImageUrl } from '../../utils/full_image_url'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'

/** Other apps take so many files at once. */
export const mostShared = 10

/** Which version of a night photo is meant: as the camera took it, or one of those that the cloud has coloured. */
type Colors = 'none' | 'enhanced' | 'colorized'

/** A video that had to be converted for this phone is shared as it was converted: others can't play the old one either. */
export type FindConverted = (item: GalleryItemModel) => Blob | undefined

interface Part {
  readonly url: string
  /** Comes after the item's own name. */
  readonly suffix: string
}

/** Makes files of media, for other apps and for the phone's downloads: each complete, and named after its photo. */
export class ShareFilesUseCase {
  static readonly provided = inHome(
    get => new ShareFilesUseCase(get(CloudGalleryUseCase), get(NetworkImageLoader), get(Gatekeeper)),
  )

  constructor(
    private readonly cloud: CloudGalleryUseCase,
    private readonly loader: Pick<NetworkImageLoader, 'download'>,
    private readonly gatekeeper: Gatekeeper,
  ) {}

  /** All of them, or it fails: nobody notices one that is missing among ten. */
  async prepare(
    items: readonly GalleryItemModel[],
    colors: Colors,
    signal: AbortSignal,
    converted: FindConverted = () => undefined,
  ): Promise<File[]> {
    const oneFails = new AbortController()
    const until = AbortSignal.any([signal, oneFails.signal])
    try {
      const files = await Promise.all(
        items.map(item => {
          const video = converted(item)
          return video ? [toFile(video, nameOf(item), '.mp4')] : this.#filesOf(item, colors, until)
        }),
      )
      return withOwnNames(files.flat())
    } catch (error) {
      oneFails.abort()
      throw error
    }
  }

  async #filesOf(item: GalleryItemModel, colors: Colors, signal: AbortSignal): Promise<File[]> {
    try {
      return await this.#download(item, colors, signal)
    } catch (error) {
      if (!isExpiredStatus(AppFailure.from(error).status)) throw error
      // The list has been open for longer than its addresses last.
      const fresh = await this.cloud.loadItem(item.imageGuid, item.deviceId, signal)
      if (!fresh) throw error
      return this.#download(fresh, colors, signal)
    }
  }

  async #download(item: GalleryItemModel, colors: Colors, signal: AbortSignal): Promise<File[]> {
    const parts = partsOf(item, colors)
    if (parts.length === 0) throw new AppFailure('unexpected', `${item.imageGuid} has no file to share`)
    const hasShortUrls = this.gatekeeper.isOn('cloudFrontShortenURL')
    const blobs = await Promise.all(
      parts.map(({ url }) => this.loader.download(toFullImageUrl(hasShortUrls, url), signal)),
    )
    const name = nameOf(item)
    if (isSeries(item)) return [toFile(await makeGif(blobs), name, '.gif')]
    return blobs.map((blob, at) => {
      const { url, suffix } = parts[at] as Part
      return toFile(blob, name + suffix, isNeverPlayed(url) ? '.avi' : downloadExtension(item, url))
    })
  }
}

function partsOf(item: GalleryItemModel, colors: Colors): readonly Part[] {
  const colored = { none: undefined, colorized: item.colorizedImageUrls, enhanced: item.enhancedColorizedImageUrls }
  const coloredUrls = colored[colors]
  const urlAt = (at: number) => coloredUrls?.[at] || mediaUrl(item, at)
  const end = colors === 'none' ? '' : `_${colors}`
  const all: readonly Part[] = isVideo(item)
    ? [{ url: videoUrl(item) ?? '', suffix: '' }]
    : isPanoramic(item)
      ? item.imageUrls.map((_, at) => ({ url: urlAt(at), suffix: `_${zoneOfSegment(item, at)}${end}` }))
      : isSeries(item)
        ? item.imageUrls.map(url => ({ url, suffix: '' }))
        : [{ url: coloredUrls?.[0] || mediaUrl(item), suffix: end }]
  return all.filter(({ url }) => url !== '')
}

/** As the camera has named it, or after the camera and the time. */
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

/** Some cameras film in other ways than their files are usually called after. */
const otherFilms: Readonly<Record<string, string>> = {
  'video/webm': '.webm',
  'video/x-msvideo': '.avi',
  'video/quicktime': '.mov',
}

/** Apps take a file for what its name and type say, and both have to agree. */
function toFile(blob: Blob, name: string, extension: string): File {
  const type = /^(image|video)\//.test(blob.type) ? blob.type : (types[extension.toLowerCase()] ?? blob.type)
  return new File([blob], name + (otherFilms[blob.type] ?? extension), { type })
}

/** Cameras count alike, so two photos may have the same name. */
function withOwnNames(files: readonly File[]): File[] {
  const taken = new Set<string>()
  return files.map(file => {
    const dot = file.name.lastIndexOf('.')
    let { name } = file
    for (let count = 2; taken.has(name); count++) name = `${file.name.slice(0, dot)}(${count})${file.name.slice(dot)}`
    taken.add(name)
    return name === file.name ? file : new File([file], name, { type: file.type })
  })
}
