import { expect, it } from 'vitest'
import { type ColorizationType, getColorizedPhotoUrl, getNextPhotoVersion } from './colorization'
import { GalleryItemModel } from './gallery_item_model'

const photo = (more: object) => GalleryItemModel.parse({ imageGuid: 'a', deviceId: 1, imageUrls: ['a.jpg'], ...more })
const colorizedImageUrls = ['colors.jpg']
const enhancedColorizedImageUrls = ['enhanced.jpg']

it.each([
  ['both', { colorizedImageUrls, enhancedColorizedImageUrls }, ['enhanced', 'colorized', 'none']],
  ['colorized only', { colorizedImageUrls, enhancedColorizedImageUrls: [''] }, ['colorized', 'none']],
  ['enhanced only', { enhancedColorizedImageUrls }, ['enhanced', 'none']],
])('cycles through the available versions: %s', (_, more, expected) => {
  let shown: ColorizationType = 'none'
  const turn = expected.map(() => {
    shown = getNextPhotoVersion(photo(more), shown)
    return shown
  })
  expect(turn).toEqual(expected)
})

it('returns the colorized image of each part of a panorama', () => {
  const panorama = photo({ type: 'Panoramic180', colorizedImageUrls: ['1.jpg', '', '3.jpg'] })
  expect([0, 1, 2].map(part => getColorizedPhotoUrl(panorama, 'colorized', part))).toEqual(['1.jpg', '', '3.jpg'])
  expect(getColorizedPhotoUrl(photo({ colorizedImageUrls }), 'colorized', 2)).toBe('colors.jpg')
})
