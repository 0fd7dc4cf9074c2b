/*
 * Checks the generated world as a whole: that it is reproducible, how its media are spread over
 * time, and that scenes, sites, seasons and local dates agree. Most tests read one shared world
 * with a fixed seed and time, so they must not change it. The test that needs a changed world
 * creates its own.
 */
import { expect, it } from 'vitest'
import { accounts } from '../accounts'
import { dayMs, isoIn, minuteMs } from './clock'
import { devicesOf } from './device'
import { isPrintedTimeTrue, uploadedAt } from './media'
import { filterMedia } from './media_filter'
import { pathOf } from './media_json'
import { createWorld } from './world'

const now = Date.UTC(2026, 10, 18, 15, 20)
const world = createWorld('seed', now)

/**
 * Reduces a world to plain values that can be compared. Reading `media` here also makes the world
 * generate it.
 */
const summaryOf = ({ devices, media }: typeof world) => ({
  devices: devices.map(({ key, battery, latitude, plan }) => [key, battery, latitude, plan]),
  media: media.map(({ guid, takenAt, scene, device }) => [guid, takenAt, scene.name, device.key]),
})

it('creates the same data from the same seed, even after an earlier world was changed', () => {
  const changed = createWorld('seed', now)
  changed.devices.pop()
  expect(summaryOf(createWorld('seed', now))).toEqual(summaryOf(world))
  expect(summaryOf(createWorld('another seed', now))).not.toEqual(summaryOf(world))
})

// Trashed items are left out, so that the number matches the 20,000 that `createWorld` requests
// for this user. The list is sorted from newest to oldest, so its two ends give the age range.
// With a precision of -1, `toBeCloseTo` accepts a difference of less than 5 days from 365. The two
// sets prove that no two items share a time.
it('has the media of one year, the newest a few minutes old', () => {
  const walt = world.users.get(accounts.ranch.email)
  const devices = new Set(walt && devicesOf(walt, world.devices))
  const media = world.media.filter(({ device, isTrashed }) => devices.has(device) && !isTrashed)
  expect([devices.size, media.length]).toEqual([60, 20_000])
  expect((now - (media[0]?.takenAt ?? 0)) / minuteMs).toBeLessThan(10)
  expect((now - (media.at(-1)?.takenAt ?? 0)) / dayMs).toBeCloseTo(365, -1)
  expect(new Set(media.map(({ takenAt }) => takenAt)).size).toBe(20_000)
  expect(new Set(media.map(uploadedAt)).size).toBe(20_000)
})

it('gives each camera scenes of its own site, at the time in their information bar', () => {
  expect(world.media.filter(({ device, scene }) => scene.site !== device.site)).toEqual([])
  const withWrongTime = world.media.filter(media => !isPrintedTimeTrue(media))
  // Only a few items may show a wrong time: the newest ones, and those in the hour that is skipped when daylight saving
  // time starts.
  expect(withWrongTime.length).toBeLessThan(20)
  // Both sides keep the same photos in the same order, so each photo with a wrong time is matched
  // against the path without a bar. Videos and panoramas are left out.
  expect(withWrongTime.filter(media => media.scene.kind === 'photo').map(media => pathOf(media, 'image'))).toEqual(
    withWrongTime.flatMap(media =>
      media.scene.kind === 'photo' ? expect.stringContaining('/image-without-bar/') : [],
    ),
  )
})

it('filters days by the local time of each camera', () => {
  const walt = world.users.get(accounts.ranch.email)
  if (!walt) throw new Error('no such user')
  // The bounds are written with a zero offset but stand for local days. A photo taken at 23:30 US
  // Central time on November 10 is from 05:30 UTC on November 11 and still belongs to this day.
  const day = { startDate: '2026-11-10T00:00:00.000+00:00', endDate: '2026-11-10T23:59:59.999+00:00' }
  const found = filterMedia(world.media, devicesOf(walt, world.devices), walt, day)
  const days = found.map(({ takenAt, device }) => isoIn(device.timezone, takenAt).slice(0, 10))
  // An empty result would fail here too, because the set would have no day in it.
  expect([...new Set(days)]).toEqual(['2026-11-10'])
})

// The cases cover summer time, winter time and a zone in which the local date is already one day
// ahead of UTC.
it.each([
  ['US/Central', Date.UTC(2026, 6, 4, 12), '2026-07-04T07:00:00.000-05:00'],
  ['US/Central', Date.UTC(2026, 11, 4, 12), '2026-12-04T06:00:00.000-06:00'],
  ['Europe/Berlin', Date.UTC(2026, 11, 4, 23, 30), '2026-12-05T00:30:00.000+01:00'],
])('formats timestamps in the time zone %s', (zone, at, text) => {
  expect(isoIn(zone, at)).toBe(text)
})

it('has scenes of only one season on each day', () => {
  const seasons = new Map<string, Set<string>>()
  for (const { device, scene, takenAt } of world.media) {
    const key = `${device.owner.email} ${isoIn(device.timezone, takenAt).slice(0, 10)}`
    // Spring counts as summer because `scenesFor` mixes the scenes of both. The key contains the
    // owner, so different owners may have different seasons on the same date.
    seasons.set(key, (seasons.get(key) ?? new Set()).add(scene.season === 'spring' ? 'summer' : scene.season))
  }
  expect([...seasons].filter(([, shown]) => shown.size > 1)).toEqual([])
})
