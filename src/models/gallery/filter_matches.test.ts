/*
 * Checks the matching of loaded items against a filter, one table row per rule. Each row changes a
 * few criteria of the unrestricted filter, so the others stay inactive and can't decide the
 * result. Items pass through the real parser, so rows give fields in the server's spelling, such
 * as `FullMoon`.
 */
import { expect, it } from 'vitest'
import { isMediaMatchingGalleryFilter } from './filter_matches'
import { type FilterModel, unrestrictedGalleryFilter } from './filter_model'
import { GalleryItemModel } from './gallery_item_model'

/**
 * The type is given because a missing one stays undefined after parsing, and undefined isn't among
 * the stills that a filter for videos rejects.
 */
const item = (fields: object = {}) =>
  GalleryItemModel.parse({ imageGuid: 'a', deviceId: 7, type: 'CameraPhoto', imageUrls: [], ...fields })
/**
 * The offset matters for the row on dates: 23:30 at -06:00 is already 05:30 of the next day in
 * UTC, past that row's end date.
 */
const takenAt = (time: string) => item({ createdDateTime: `2024-05-01T${time}-06:00` })
const time = (text: string) => Temporal.PlainTime.from(text)
const day = { startTime: time('06:00'), endTime: time('18:00') }

// At 23:00 the minute is 1380, past the start at 1320 but also past the end at 240, so a range
// over midnight rejects it.
it.each<[string, Partial<FilterModel>, GalleryItemModel, boolean]>([
  ['an item without data matches the default filter', {}, item(), true],
  ['the last minute belongs to a time range', day, takenAt('18:00:59'), true],
  ['the minute after its end is outside of a time range', day, takenAt('18:01:00'), false],
  [
    'a time range can’t include midnight',
    { startTime: time('22:00'), endTime: time('04:00') },
    takenAt('23:00:00'),
    false,
  ],
  [
    'dates are in the camera’s time zone',
    { endDate: Temporal.PlainDateTime.from('2024-05-01T23:59:59') },
    takenAt('23:30:00'),
    true,
  ],
  ['an item without a time is outside of a time range', day, item(), false],
  ['a changed lower bound also activates the upper one', { temperatureFrom: 40 }, item({ temperature: 110.5 }), false],
  ['a range includes its bounds', { temperatureFrom: 40 }, item({ temperature: 110 }), true],
  ['an item without a value is outside of every range', { temperatureFrom: 40 }, item(), false],
  ['wind from north', { windDirections: ['north', 'northeast'] }, item({ windDirection: 350 }), true],
  ['wind from another direction', { windDirections: ['north', 'northeast'] }, item({ windDirection: 30 }), false],
  ['no selected moon phase means no restriction', { moonPhase: [] }, item({ moonPhase: 'FullMoon' }), true],
  ['one of the tags is enough', { tags: ['Deer', 'Hog'] }, item({ imageTags: [{ name: 'Deer' }] }), true],
  ['tags are case-sensitive', { tags: ['deer'] }, item({ imageTags: [{ name: 'Deer' }] }), false],
  [
    'locations are compared with a small tolerance',
    { locations: [{ lat: 32.0000004, lon: -100 }] },
    at(32, -100),
    true,
  ],
  ['another location', { locations: [{ lat: 32, lon: -100 }] }, at(32.1, -100), false],
  ['videos', { onlyVideo: true }, item({ type: 'CameraVideo' }), true],
  ['a photo doesn’t match a filter for videos', { onlyVideo: true }, item(), false],
])('matches loaded items: %s', (_, changes, loadedItem, isMatch) => {
  expect(isMediaMatchingGalleryFilter({ ...unrestrictedGalleryFilter, ...changes }, loadedItem)).toBe(isMatch)
})

/**
 * Has to be a function declaration: the table above calls it while the module loads, before this
 * point is reached.
 */
function at(latitude: number, longitude: number): GalleryItemModel {
  return item({ latitude, longitude })
}
