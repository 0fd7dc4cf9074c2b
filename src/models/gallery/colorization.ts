import type { GalleryItemModel } from './gallery_item_model'
import { isPanoramic } from './panorama'

// Night pictures are grey. The cloud can guess their colours, or make the animals stand out.

/** Which version of a picture is shown. */
export type ColorizationType = 'none' | 'enhanced' | 'colorized'

const urlsOf = (item: GalleryItemModel, version: ColorizationType): readonly string[] =>
  (version === 'none'
    ? undefined
    : item[version === 'colorized' ? 'colorizedImageUrls' : 'enhancedColorizedImageUrls']) ?? []

/** The picture in that version, or that of one part of a panorama. An empty text when there is none. */
export const colorizedUrl = (item: GalleryItemModel, version: ColorizationType, part = 0): string =>
  urlsOf(item, version)[isPanoramic(item) ? part : 0] ?? ''

export const hasVersion = (item: GalleryItemModel, version: 'enhanced' | 'colorized'): boolean =>
  urlsOf(item, version).some(url => url !== '')

/** In turn as it is, enhanced and coloured, without those that the item doesn't have. */
export function nextColorization(item: GalleryItemModel, shown: ColorizationType): ColorizationType {
  const versions = (['none', 'enhanced', 'colorized'] as const).filter(
    version => version === 'none' || hasVersion(item, version),
  )
  return versions[(versions.indexOf(shown) + 1) % versions.length] ?? 'none'
}
