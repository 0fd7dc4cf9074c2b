/*
 * Builds the font faces for the map style: two weights of one font, each split into a Latin and an
 * extended Latin file with the character ranges it covers.
 */
import latin500 from '@fontsource/montserrat/files/montserrat-latin-500-normal.woff2?url'
import latin600 from '@fontsource/montserrat/files/montserrat-latin-600-normal.woff2?url'
import latinExt500 from '@fontsource/montserrat/files/montserrat-latin-ext-500-normal.woff2?url'
import latinExt600 from '@fontsource/montserrat/files/montserrat-latin-ext-600-normal.woff2?url'
import type { StyleSpecification } from 'maplibre-gl'

const file = (url: string, ...ranges: string[]) => ({
  url: new URL(url, document.baseURI).href,
  'unicode-range': ranges,
})
/**
 * The ranges overlap: U+0131 and U+0152-0153 are listed for the Latin file, but also lie within
 * U+0100-02BA of the other.
 */
const face = (latin: string, latinExt: string) => [
  file(latin, 'U+0000-00FF', 'U+0131', 'U+0152-0153', 'U+02BB-02DC', 'U+2000-206F', 'U+20AC', 'U+2122', 'U+2212'),
  file(latinExt, 'U+0100-02BA', 'U+1E00-1E9F', 'U+1EF2-1EFF', 'U+20A0-20AB'),
]

/**
 * The name must equal a key in `getMapFontFaces`, which ties it to its files.
 */
export const mediumWeightMapFont = ['Montserrat Medium']
export const boldMapFont = ['Montserrat SemiBold']

/** The app's font for names and numbers on the map. Third-party styles also load their own fonts. */
export const getMapFontFaces = (): StyleSpecification['font-faces'] => ({
  'Montserrat Medium': face(latin500, latinExt500),
  'Montserrat SemiBold': face(latin600, latinExt600),
})
