import { afterAll, beforeAll, expect, it } from 'vitest'
import { getMediaCount } from '../src/cloud/api_calls/gallery'
import { getTrackerGroups } from '../src/cloud/api_calls/photo_count_tracker'
import { login } from '../src/cloud/api_calls/session'
import { HttpClient } from '../src/cloud/http_client'
import { calculatePhotoCountsForCharts, photoCountChartKinds } from '../src/features/photo_count_tracker/photo_counts'
import { type FilterModel, unrestrictedGalleryFilter } from '../src/models/gallery/filter_model'
import { createGalleryFilterRequest } from '../src/models/gallery/filter_request_model'
import { CalendarPeriodPagination } from '../src/utils/calendar_period_pagination'
import type { TrackerType } from '../src/utils/tracker_and_calendar_periods'
import { accounts, password } from './accounts'
import { startCloud } from './start_cloud'

// The charts of photo counts have to count the same photos that the gallery shows.

const cloud = await startCloud()
afterAll(cloud.stop)
const client = new HttpClient(() => cloud.url)
beforeAll(async () => {
  client.accessToken = (await client.send(login(accounts.ranch.email, password))).accessToken
})

const filters: Readonly<Record<string, Partial<FilterModel>>> = {
  'all photos': {},
  'a cold wind from the north': { temperatureTo: 45, windDirections: ['north', 'northNorthWest', 'northwest'] },
  'mornings with bucks': {
    tags: ['White-tailed Buck', 'Buck', 'Deer'],
    startTime: Temporal.PlainTime.from('05:30'),
    endTime: Temporal.PlainTime.from('10:00'),
  },
}

it.each(Object.keys(filters))('counts as many photos as the gallery: %s', async name => {
  const first = Temporal.Now.plainDateISO().subtract({ months: 10 })
  for (const type of ['day24h', 'week', 'month', 'quarter'] as const satisfies readonly TrackerType[]) {
    for (const page of [0, 3]) {
      const range = CalendarPeriodPagination.latest(type, first).range(page)
      const days = { startDate: range.startsAt, endDate: range.endsAt }
      const request = createGalleryFilterRequest({ ...unrestrictedGalleryFilter, ...filters[name], ...days })
      const granularity = type === 'day24h' ? 'h' : 'd'
      const groups = await client.send(getTrackerGroups({ ...request, granularity }))
      const counts = calculatePhotoCountsForCharts(groups, { type, start: range.start, unit: 'metric' })
      expect(counts.total).toBe(await client.send(getMediaCount(request)))
      const sums = photoCountChartKinds.map(kind => counts[kind].counts.reduce((sum, count) => sum + count, 0))
      expect(new Set(sums)).toEqual(new Set([counts.total]))
    }
  }
})
