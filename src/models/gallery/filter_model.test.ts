/*
 * Checks how filters become server requests and when two filters count as the same. Both parts
 * start from the unrestricted filter and change a few criteria, so a restriction in the request,
 * or a difference in the comparison, comes from the change under test.
 */
import { expect, it } from 'vitest'
import { type FilterModel, isSameGalleryFilter, unrestrictedGalleryFilter } from './filter_model'
import { createGalleryFilterRequest } from './filter_request_model'

const camera = (id: string) => ({ id, name: id, isForeign: false })
/**
 * With an ID of -1, the devices are still sent, but the name is left out of the request.
 */
const group = (id: number, ...devices: string[]) => ({ id, name: `Group ${id}`, devices })
const filtered = (changes: Partial<FilterModel>): FilterModel => ({ ...unrestrictedGalleryFilter, ...changes })

it('sends all keys without restrictions by default', () => {
  const request = createGalleryFilterRequest(unrestrictedGalleryFilter, { takeCount: 50, imageOrder: 'createdTime' })
  // The count catches a dropped key, which the next check can't see because it removes those with
  // null.
  expect(Object.keys(request)).toHaveLength(35)
  const restrictions = Object.entries(request).filter(([, value]) => value !== null)
  expect(Object.fromEntries(restrictions)).toEqual({
    takeCount: 50,
    tags: [],
    physicalDeviceIdentifier: [],
    onlyFavorites: false,
    onlyHqPhotos: false,
    onlyOnDemandPhotos: false,
    onlyVideo: false,
    sharedFilter: 'All',
    cameraGroup: [],
    imagesOrderField: 'CreatedTime',
    only4kHqPhotos: false,
    isTrashed: false,
  })
})

// Chosen options are sent in the order of the unrestricted filter, not of the selection, so new
// and full moon swap places. Camera A is both selected and in group 4, yet is sent once, ahead of
// B and C.
it.each<[string, Partial<FilterModel>, object]>([
  [
    'only the changed bound of a range',
    { temperatureFrom: 40 },
    { temperatureRangeFrom: 40, temperatureRangeTo: null },
  ],
  ['times without leading zeros', { startTime: Temporal.PlainTime.from('06:05') }, { startTimeOfDay: '6:5' }],
  [
    'dates without a time zone',
    { startDate: Temporal.PlainDateTime.from('2024-05-01') },
    { startDate: '2024-05-01T00:00:00.000+00:00', endDate: null },
  ],
  ['some moon phases', { moonPhase: ['newMoon', 'fullMoon'] }, { moonPhase: ['fullMoon', 'newMoon'] }],
  ['no moon phase at all', { moonPhase: [] }, { moonPhase: null }],
  ['pressure tendencies', { pressureTendencies: ['falling', 'rising'] }, { pressureTendencies: ['Rising', 'Falling'] }],
  ['wind', { windDirections: ['east'] }, { windDirectionRange: [{ from: 79, to: 101 }] }],
  ['locations', { locations: [{ lat: 32.5, lon: -100 }] }, { location: [[32.5, -100]] }],
  ['photos without animals', { detectedObjects: 'nothing' }, { photosType: 'Nothing' }],
  [
    'each camera once, and the names of real groups',
    { cameras: [camera('A')], groups: [group(4, 'A', 'B'), group(-1, 'C')] },
    { physicalDeviceIdentifier: ['A', 'B', 'C'], cameraGroup: ['Group 4'] },
  ],
])('sends %s', (_, changes, expected) => {
  // Compares only the keys that a row names, but their arrays in full, including the order.
  expect(createGalleryFilterRequest(filtered(changes))).toMatchObject(expected)
})

// Options are sorted before the comparison and cameras count by ID alone, so another order or name
// changes nothing. Switches are compared by position, so one that is on in each filter doesn't
// make them equal.
it.each<[string, Partial<FilterModel>, Partial<FilterModel>, boolean]>([
  [
    'another order of the options',
    { moonPhase: ['newMoon', 'fullMoon'] },
    { moonPhase: ['fullMoon', 'newMoon'] },
    true,
  ],
  ['the name of a camera', { cameras: [camera('A')] }, { cameras: [{ ...camera('A'), name: 'Creek' }] }, true],
  ['another camera', { cameras: [camera('A')] }, { cameras: [camera('B')] }, false],
  ['another time', { endTime: Temporal.PlainTime.from('06:05') }, { endTime: Temporal.PlainTime.from('06:06') }, false],
  ['a switch', { onlyHq: true }, { onlyVideo: true }, false],
])('compares filters that differ in %s', (_, a, b, isSame) => {
  expect(isSameGalleryFilter(filtered(a), filtered(b))).toBe(isSame)
})

it('can ignore cameras in the comparison, but not groups', () => {
  const withoutCameras = { considerCamera: false }
  expect(isSameGalleryFilter(filtered({ cameras: [camera('A')] }), unrestrictedGalleryFilter, withoutCameras)).toBe(
    true,
  )
  // The group differs from the default even though the option leaves cameras out, because groups
  // are compared separately with their devices.
  expect(isSameGalleryFilter(filtered({ groups: [group(4, 'A')] }), unrestrictedGalleryFilter, withoutCameras)).toBe(
    false,
  )
})
