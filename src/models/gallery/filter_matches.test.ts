import { expect, it } from 'vitest'
import { filterMatches } from './filter_matches'
import { type FilterModel, initialFilter } from './filter_model'
import { GalleryItemModel } from './gallery_item_model'

const item = (fields: object = {}) =>
  GalleryItemModel.parse({ imageGuid: 'a', deviceId: 7, type: 'CameraPhoto', imageUrls: [], ...fields })
const takenAt = (time: string) => item({ createdDateTime: `2024-05-01T${time}-06:00` })
const time = (text: string) => Temporal.PlainTime.from(text)
const day = { startTime: time('06:00'), endTime: time('18:00') }

it.each<[string, Partial<FilterModel>, GalleryItemModel, boolean]>([
  ['no filter takes what says nothing of itself', {}, item(), true],
  ['a window is told in whole minutes', day, takenAt('18:00:59'), true],
  ['and ends with its last', day, takenAt('18:01:00'), false],
  ['no window goes past midnight', { startTime: time('22:00'), endTime: time('04:00') }, takenAt('23:00:00'), false],
  [
    'days are those at the camera',
    { endDate: Temporal.PlainDateTime.from('2024-05-01T23:59:59') },
    takenAt('23:30:00'),
    true,
  ],
  ['a time is wanted, none is known', day, item(), false],
  ['one bound has moved, so the other counts', { temperatureFrom: 40 }, item({ temperature: 110.5 }), false],
  ['both bounds belong to a range', { temperatureFrom: 40 }, item({ temperature: 110 }), true],
  ['no value is outside of every range', { temperatureFrom: 40 }, item(), false],
  ['wind from north', { windDirections: ['north', 'northeast'] }, item({ windDirection: 350 }), true],
  ['wind from beside it', { windDirections: ['north', 'northeast'] }, item({ windDirection: 30 }), false],
  ['no moon phase chosen is none excluded', { moonPhase: [] }, item({ moonPhase: 'FullMoon' }), true],
  ['one of the tags is enough', { tags: ['Deer', 'Hog'] }, item({ imageTags: [{ name: 'Deer' }] }), true],
  ['tags are told apart by capitals', { tags: ['deer'] }, item({ imageTags: [{ name: 'Deer' }] }), false],
  ['places are those on the map', { locations: [{ lat: 32.0000004, lon: -100 }] }, at(32, -100), true],
  ['other places', { locations: [{ lat: 32, lon: -100 }] }, at(32.1, -100), false],
  ['videos', { onlyVideo: true }, item({ type: 'CameraVideo' }), true],
  ['no photos among them', { onlyVideo: true }, item(), false],
])('matches what is known already: %s', (_, changes, known, isMatch) => {
  expect(filterMatches({ ...initialFilter, ...changes }, known)).toBe(isMatch)
})

function at(latitude: number, longitude: number): GalleryItemModel {
  return item({ latitude, longitude })
}
