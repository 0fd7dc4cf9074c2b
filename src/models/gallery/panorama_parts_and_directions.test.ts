import { expect, it } from 'vitest'
import * as z from 'zod/mini'
import { GalleryItemModel } from './gallery_item_model'
import {
  clampZonePosition,
  firstVisibleZone,
  normalizePanoramicSegments,
  segmentOffsetForZone,
  zoneOfSegment,
} from './panorama_parts_and_directions'

const panorama = (more: object) => z.parse(GalleryItemModel, { imageGuid: 'a', deviceId: 1, imageUrls: [], ...more })
const of180 = (pirZone?: number) => panorama({ type: 'Panoramic180', pirZone })
const ofThreeZones = panorama({
  type: 'Panoramic180',
  pirZone: 3,
  device: {
    name: 'Creek',
    physicalDeviceIdentifier: '528_1',
    deviceType: { category: 'Camera', deviceTypeName: 'x', isAllInOneSim: false, model: '528' },
  },
})

it('puts the images of a panorama in the positions of their zones', () => {
  const item = normalizePanoramicSegments(
    panorama({
      type: 'Panoramic360',
      imageUrls: ['https://media/x_y/a_1.jpg?v=8_8', 'https://media/a_16.jpg', 'https://media/a_64.jpg'],
      hqImageUrls: ['https://media/hq_8.jpg', 'https://media/hq_16.jpg'],
      imageDirections: ['North', 'East', 'South'],
    }),
  )
  expect(item.imageUrls).toEqual([
    'https://media/x_y/a_1.jpg?v=8_8',
    '',
    'https://media/a_16.jpg',
    '',
    'https://media/a_64.jpg',
    '',
  ])
  expect(item.thumbnailUrls).toEqual(['', '', '', '', '', ''])
  expect(item.hqImageUrls).toEqual(['', '', 'https://media/hq_16.jpg', '', '', ''])
  expect(item.imageDirections).toEqual(['north', 'unknown', 'east', 'unknown', 'south', 'unknown'])
})

it.each([
  ['a_7.jpg', 5],
  ['a_128_2.jpg', 5],
  ['plain.jpg', 0],
  ['a_b.jpg', 0],
  ['a_2.jpg', 1],
])('places %s at %i', (url, at) => {
  const { imageUrls } = normalizePanoramicSegments(panorama({ type: 'Panoramic360', imageUrls: [url] }))
  expect(imageUrls.indexOf(url)).toBe(at)
})

it('keeps complete panoramas and other media unchanged, and never drops an image', () => {
  const photo = panorama({ type: 'CameraPhoto', imageUrls: ['a_64.jpg'] })
  expect(normalizePanoramicSegments(photo)).toBe(photo)
  const complete = ['a_64.jpg', 'a_1.jpg', 'b.jpg']
  const normalize180 = (imageUrls: string[]) =>
    normalizePanoramicSegments(panorama({ type: 'Panoramic180', imageUrls })).imageUrls
  expect(normalize180(complete)).toEqual(complete)
  expect(normalize180(['a_64.jpg'])).toEqual(['a_64.jpg', '', ''])
})

it.each([
  ['180 of zone 1', of180(1), [6, 1, 2], 1],
  ['180 of zone 4', of180(4), [3, 4, 5], 1],
  ['180 of zone 6', of180(6), [5, 6, 1], 1],
  ['180 without a zone', of180(), [6, 1, 2], 1],
  ['180 of a camera with three zones', ofThreeZones, [1, 2, 3], 2],
  ['360 of zone 4', panorama({ type: 'Panoramic360', pirZone: 4 }), [1, 2, 3, 4, 5, 6], 3],
])('returns the zones of a %s', (_, item, zones, triggered) => {
  expect(zones.map((_, index) => zoneOfSegment(item, index))).toEqual(zones)
  expect(firstVisibleZone(item)).toBe(zones[0])
  expect(segmentOffsetForZone(item)).toBe(triggered)
  expect(zones.map(zone => segmentOffsetForZone(item, zone))).toEqual(zones.map((_, index) => index))
})

it.each([
  [4.5, 6],
  [6.5, 6.5],
  [7, 1],
  [0.5, 1],
  [3, 2],
])('keeps the position %f of a view across zone 6 at %f', (position, kept) => {
  expect(clampZonePosition(of180(1), position)).toBe(kept)
})
