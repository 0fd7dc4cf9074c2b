import { expect, it } from 'vitest'
import { activeCriteriaCount } from '../../models/gallery/available_filters'
import { type FilterModel, isSameGalleryFilter, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { heatMapCalendarPeriod } from '../../models/gallery/heat_map_and_chart_filters'
import { getActiveFilterConditions } from './active_filter_conditions'

const camera = (id: string, isForeign = false) => ({ id, name: id, isForeign })
const filtered = (changes: Partial<FilterModel>): FilterModel => ({ ...unrestrictedGalleryFilter, ...changes })
const withoutFullMoon = unrestrictedGalleryFilter.moonPhase.filter(phase => phase !== 'fullMoon')

const busy = filtered({
  startTime: Temporal.PlainTime.from('05:00'),
  endTime: Temporal.PlainTime.from('11:00'),
  temperatureFrom: 40,
  onlyVideo: true,
  cameras: [camera('Creek'), camera('Ridge')],
  groups: [{ id: 4, name: 'Plots', devices: [] }],
  moonPhase: withoutFullMoon,
  windDirections: ['north', 'east'],
  tags: ['Bear Black', 'my own'],
})

it('lists the restrictions of a filter, each with the filter without it', () => {
  const parts = getActiveFilterConditions(busy, 'imperial')
  expect(parts.map(({ label }) => label)).toEqual([
    expect.stringMatching(/^0?5:00.* – 11:00/),
    '40 - 110 °F',
    'Videos',
    'Creek',
    'Ridge',
    'Plots',
    expect.stringContaining('New moon'),
    'North, East',
    'Black Bear',
    'my own',
  ])
  let rest: FilterModel = busy
  while (!isSameGalleryFilter(rest, unrestrictedGalleryFilter))
    rest = getActiveFilterConditions(rest, 'metric')[0]?.without ?? unrestrictedGalleryFilter
  expect(getActiveFilterConditions(rest, 'metric')).toEqual([])
})

it('leaves out the camera whose gallery is shown', () => {
  const ofCreek = filtered({ cameras: [camera('Creek')] })
  expect(getActiveFilterConditions(ofCreek, 'imperial', ofCreek)).toEqual([])
})

it('counts the active restrictions', () => {
  const four = filtered({
    cameras: [camera('a'), camera('b'), camera('c', true)],
    groups: busy.groups,
    moonPhase: withoutFullMoon,
  })
  expect([activeCriteriaCount(unrestrictedGalleryFilter), activeCriteriaCount(four)]).toEqual([0, 4])
})

it.each([
  [4, 'day'],
  [5, 'week'],
  [20, 'week'],
  [21, 'month'],
  [41, 'quarter'],
])('opens the calendar for %d days with a %s', (days, period) => {
  const start = Temporal.PlainDateTime.from('2024-05-01')
  expect(heatMapCalendarPeriod('day', start, start.add({ days }))).toBe(period)
})
