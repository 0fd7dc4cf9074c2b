import type { NetworkImageLoader } from '../../media/network_image_loader'
import { type ColorizationType, colorizedUrl } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { downloadExtension, isVideo, mediaUrl, videoUrl } from '../../models/gallery/media_url'
import { isPanoramic, zoneOfSegment } from '../../models/gallery/panorama'
import { toFullImageUrl } from '../../utils/full_image_url'

interface NamedUrl {
  readonly url: string
  readonly name: string
}

/** What is handed on of an item: its best version, or the one that the user looks at; all parts of a panorama. */
export function filesToShare(item: GalleryItemModel, version: ColorizationType): readonly NamedUrl[] {
  const name = item.filename || item.imageGuid
  const named = (url: string, part = '') => ({ url, name: `${name}${part}${downloadExtension(item, url)}` })
  if (isVideo(item)) return [named(videoUrl(item) ?? '')].filter(({ url }) => url !== '')
  const urlOf = (part: number) => colorizedUrl(item, version, part) || mediaUrl(item, part)
  if (!isPanoramic(item)) return [named(urlOf(0))].filter(({ url }) => url !== '')
  return item.imageUrls.map((_, part) => named(urlOf(part), `_${zoneOfSegment(item, part)}`)).filter(({ url }) => url)
}

/** Complete files, or none: a part that doesn't come fails the whole. */
export function loadFiles(
  loader: Pick<NetworkImageLoader, 'load'>,
  urls: readonly NamedUrl[],
  hasShortUrls: boolean,
  signal: AbortSignal,
): Promise<readonly File[]> {
  const load = async ({ url, name }: NamedUrl) => {
    const file = await loader.load(toFullImageUrl(hasShortUrls, url), { group: 'mediaDetails', order: 2 }, signal)
    return new File([file], name, { type: file.type })
  }
  return Promise.all(urls.map(load))
}

/**
 * To the phone's share sheet, or among its downloads where there is none. `tapNeeded`: the phone lets an app share only
 * with a tap, and the last one is too long ago.
 */
export async function handOver(files: readonly File[]): Promise<'done' | 'tapNeeded'> {
  const share = { files: [...files] }
  if (!navigator.canShare?.(share)) {
    for (const file of files) saveFile(file)
    return 'done'
  }
  try {
    await navigator.share(share)
  } catch (error) {
    const reason = error instanceof DOMException ? error.name : ''
    if (reason === 'NotAllowedError') return 'tapNeeded'
    // Who closes the sheet has thought better of it.
    if (reason !== 'AbortError') throw error
  }
  return 'done'
}

function saveFile(file: File): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  // The browser reads it after this moment.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
