/*
 * Builds call definitions without sending them, then compares their method, path, query and body
 * with expected values and feeds made-up responses to `responseSchema.parse`. The tests share one
 * unrestricted filter request and one image ID, and cover API version selection, the older
 * GUID-only bodies, invalid or empty responses, and how high-quality URLs end up in a list.
 */
import { expect, it } from 'vitest'
import { unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { createGalleryFilterRequest } from '../../models/gallery/filter_request_model'
import * as gallery from './gallery'
import * as highQuality from './high_quality_versions'
import * as tags from './tags_and_recognized_animals'

const request = createGalleryFilterRequest(unrestrictedGalleryFilter)
/**
 * The slash in the GUID shows that paths are encoded: it must come out as `a%2Fb`, or it would
 * split the path into an extra segment.
 */
const image = { imageGuid: 'a/b', deviceId: 7 }

// When both options are set, `shortUrls` wins over `cursorBased`, hence v8 rather than v7. With
// `oldApi`, the device ID 7 disappears from the path.
it.each([
  [gallery.getImages(request), 'POST /api/v6/file-manager/images'],
  [gallery.getImages(request, { cursorBased: true }), 'POST /api/v7/file-manager/images'],
  [gallery.getImagesList(request, { cursorBased: true, shortUrls: true }), 'POST /api/v8/file-manager/images-list'],
  [gallery.getMediaById(image), 'GET /api/v2/file-manager/images/a%2Fb/7'],
  [gallery.getMediaById(image, { shortUrls: true, oldApi: true }), 'GET /api/v3/file-manager/images/a%2Fb'],
  [highQuality.requestHq(image, false), 'PATCH /api/v1/file-manager/images/a%2Fb/7/hq/request'],
  [gallery.getLatestPanoramic(7, 'Type180', {}), 'GET /api/v3/file-manager/images/latest/7/panoramic'],
])('uses the right version of the API', ({ method, path }, expected) => {
  expect(`${method} ${path}`).toBe(expected)
})

it('sends only GUIDs to the older API', () => {
  // The newer API gets update objects here, in which an unset favorite flag and unset tags are
  // sent as null.
  expect(gallery.deleteImages([image]).body).toEqual([{ ...image, isFavorite: null, tags: null }])
  expect(gallery.deleteImages([image], { oldApi: true }).body).toEqual(['a/b'])
  expect(tags.setTags([image], ['Deer']).body).toEqual({
    imageIds: [image],
    tagNames: ['Deer'],
  })
  expect(tags.setTags([image], ['Deer'], { oldApi: true }).body).toEqual({
    imageGuids: ['a/b'],
    tagNames: ['Deer'],
  })
  expect(tags.getTagBoxes([image], { oldApi: true }).query).toEqual({ 'imageGuids[]': ['a/b'] })
})

it('drops an invalid item, but keeps the other items of the response', () => {
  const { responseSchema } = gallery.getImages(request)
  const page = {
    images: [{ imageGuid: 'a' }, { imageGuid: 'b', deviceId: 1, imageUrls: ['x_1'], type: 'Panoramic180' }],
  }
  // The first item has no `deviceId` and is dropped. The panorama's single URL is padded to three
  // entries, one for each part.
  expect(responseSchema?.parse(page)).toMatchObject([{ imageGuid: 'b', imageUrls: ['x_1', '', ''] }])
  expect(responseSchema?.parse({ pageNumber: 1 })).toEqual([])
  // Unlike a response without `images`, a list in which no item is valid is an error, so it can't
  // pass for an empty gallery.
  expect(() => responseSchema?.parse({ images: [{ imageGuid: 'a' }] })).toThrow()
  expect(() => responseSchema?.parse('<html>')).toThrow()
})

it('accepts an empty response only where a result is optional', () => {
  expect(gallery.getMediaById(image).responseSchema?.parse(undefined)).toBeUndefined()
  expect(gallery.getMediaCount(request).responseSchema?.parse(undefined)).toBeUndefined()
  expect(tags.getUserTags().responseSchema?.parse(undefined)).toEqual([])
  expect(() => gallery.getLatest().responseSchema?.parse(undefined)).toThrow()
  expect(tags.getTagBoxes([image]).responseSchema?.parse('none')).toEqual({})
})

it('finds the high-quality version if the response contains its URL, but no list', () => {
  const media = { ...image, imageUrls: ['still'], hqImageUrl: 'hq', hqPhotoStatus: 'Completed' }
  const parse = (more: object) => gallery.getMediaById(image).responseSchema?.parse({ ...media, ...more })
  expect(parse({ type: 'AnimatedThumbnails' })?.hqImageUrls).toEqual(['hq'])
  // A list sent by the server takes precedence over the single URL.
  expect(parse({ type: 'CameraPhoto', hqImageUrls: ['listed'] })?.hqImageUrls).toEqual(['listed'])
  // The URL could belong to any part of a panorama.
  expect(parse({ type: 'Panoramic180' })?.hqImageUrls).toEqual(['', '', ''])
})
