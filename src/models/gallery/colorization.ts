import type { GalleryItemModel } from './gallery_item_model'
import { isPanorama } from './panorama_parts_and_directions'

// Night photos are black and white. The server can colorize them, or enhance them to highlight animals.

/** Version of a night photo: `none` is the original in black and white. */
export type ColorizationType = 'none' | 'enhanced' | 'colorized'

const urlsOf = (item: GalleryItemModel, version: ColorizationType): readonly string[] =>
  (version === 'none'
    ? undefined
    : item[version === 'colorized' ? 'colorizedImageUrls' : 'enhancedColorizedImageUrls']) ?? []

/**
 * Returns the URL of the colorized or enhanced version of a photo, or of one part of a panorama. Empty if this
 * version doesn't exist.
 */
export const getColorizedPhotoUrl = (item: GalleryItemModel, version: ColorizationType, part = 0): string =>
  urlsOf(item, version)[isPanorama(item) ? part : 0] ?? ''

export const hasColorizedPhoto = (item: GalleryItemModel, version: 'enhanced' | 'colorized'): boolean =>
  urlsOf(item, version).some(url => url !== '')

/** Returns the photo's next available version, in this order: original, enhanced, colorized. */
export function getNextPhotoVersion(item: GalleryItemModel, shown: ColorizationType): ColorizationType {
  const versions = (['none', 'enhanced', 'colorized'] as const).filter(
    version => version === 'none' || hasColorizedPhoto(item, version),
  )
  return versions[(versions.indexOf(shown) + 1) % versions.length] ?? 'none'
}
