/*
 * Checks that the gallery item schema tolerates odd or absent server data, and that its own output
 * can be parsed again.
 */
import { expect, it } from 'vitest'
import * as z from 'zod/mini'
import { GalleryItemModel } from './gallery_item_model'

/**
 * Includes values that the schema has to repair or drop: a null URL, an unknown tendency and
 * direction, a tag without a name, and the undeclared key `size`.
 */
const wire = {
  imageGuid: 'a1',
  deviceId: 7,
  imageUrls: ['one.jpg', null],
  type: 'Panoramic180',
  imageSource: 'MobileApp',
  hqPhotoStatus: 'Completed',
  moonPhase: 'FullMoon',
  pressureTendency: 'Sideways',
  imageDirections: ['North_NorthEast', 'Upwards', 'South'],
  imageTags: [{ name: 'Deer' }, { tagId: 3 }],
  createdDateTime: '2024-05-01T10:30:00-05:00',
  pirZone: 3,
  thumbnailUrl: null,
  device: {
    name: 'Creek',
    physicalDeviceIdentifier: '528_1',
    isForeign: true,
    lifecycleState: 'Active',
    accessRights: 'FullRights',
  },
  size: 12,
}

it('parses the server’s data, and the same item from storage', () => {
  const item = z.parse(GalleryItemModel, wire)
  expect(item).toMatchObject({
    imageUrls: ['one.jpg', ''],
    type: 'panoramic180',
    imageSource: 'mobile',
    hqPhotoStatus: 'completed',
    moonPhase: 'fullMoon',
    pressureTendency: 'unknown',
    imageDirections: ['northNortheast', 'south'],
    imageTags: [{ name: 'Deer' }],
    device: { name: 'Creek', lifecycleState: 'active', accessRights: 'fullRights' },
  })
  // The parsed item holds the app's names, such as `fullMoon`, so the enums have to accept these
  // besides the server's. JSON drops undefined fields, which `toEqual` treats like absent ones.
  expect(z.parse(GalleryItemModel, JSON.parse(JSON.stringify(item)))).toEqual(item)
})

it('uses neutral defaults for missing values', () => {
  const item = z.parse(GalleryItemModel, { imageGuid: 'a1', deviceId: 7, imageUrls: [] })
  expect(item).toMatchObject({ hqPhotoStatus: 'disabled', imageSource: 'unknown', imageTags: [], is4KSupported: false })
  expect([item.type, item.moonPhase, item.animalRecognitionResults]).toEqual([undefined, undefined, undefined])
  // An unknown type becomes a photo, whereas a missing one stays undefined, as checked above.
  expect(z.parse(GalleryItemModel, { ...wire, type: 'Hologram' }).type).toBe('cameraPhoto')
  // `deviceId` has no default, so an item without it is rejected.
  expect(z.safeParse(GalleryItemModel, { imageGuid: 'a1', imageUrls: [] }).success).toBe(false)
})
