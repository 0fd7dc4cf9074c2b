/*
 * Checks the map's pure calculations and parsers by comparing their results with fixed values:
 * cone sizes, marker categories, compass headings, magnetic declination, service URLs and land
 * parcels. Nearly all cases pass plain values in and open no map. The exception is the compass
 * controller, which keeps state between headings, so its test feeds it through a subject, sets the
 * clock by hand and records the moves it asks for.
 */
import { Subject } from 'rxjs'
import { describe, expect, it } from 'vitest'
import * as z from 'zod/mini'
import { markerSubtypeKeys, parseMarkerKind } from '../models/map_objects/marker_types'
import { getHeadingFromCompassEvent } from './compass_sensor'
import { createCircleSectorOutline, getHeatMapConeLengthFeet, getHeatMapScaleForZoom } from './drawing/heat_map_cones'
import { resolveMapServiceUrl } from './engine/map_services'
import { getMagneticDeclination } from './geometry/magnetic_declination'
import { scaleCones } from './heat_map_direction_cones'
import { createPrivateLandInfo, landParcelListSchema } from './land_info'
import { MapCompassModeController } from './map_compass_mode_controller'

describe('heat map cones', () => {
  it('scales cones relative to the camera’s strongest direction, in steps', () => {
    // The angle is the same for all cones because these checks depend only on the values.
    const scaled = (...values: number[]) => scaleCones(values.map(value => ({ angle: 0, value })))
    // The expected sizes fit 0.3 + 0.7 × ratio: a ratio of 0.54 gives 0.678, and the lowest ratio,
    // 0.1, gives 0.37. So a zero next to stronger directions still has a visible cone.
    expect(scaled(10, 5, 0).map(({ ratio, size }) => [ratio, size])).toEqual([
      [1, 1],
      [0.54, 0.678],
      [0.1, 0.37],
    ])
    // A lone direction is its own maximum, yet it must not get the full ratio of 1.
    expect(scaled(7)).toMatchObject([{ ratio: 0.12, size: 0.384 }])
    expect(scaled(0)).toMatchObject([{ ratio: 0.1, size: 0 }])
    // With a maximum of zero, a plain division would give NaN. The ratio has to be 0.1 instead.
    expect(scaled(0, 0)).toMatchObject([{ ratio: 0.1 }, { ratio: 0.1 }])
  })

  it('computes the length of cones from their ratio, and enlarges them at high zooms', () => {
    expect(getHeatMapConeLengthFeet(100, 0.5, 1)).toBeCloseTo(46.48)
    expect(getHeatMapConeLengthFeet(100, 0.5, 8)).toBe(50)
    expect(getHeatMapConeLengthFeet(100, 1, 1)).toBe(100)
    // Enlarging starts at zoom 17, but the second argument counts too: with 0.05, the scale is
    // still 1 at zoom 20.
    expect(getHeatMapScaleForZoom(16.9, 0.6).cone).toBe(1)
    expect(getHeatMapScaleForZoom(17, 0.6).cone).toBeGreaterThan(1)
    expect(getHeatMapScaleForZoom(20, 0.05).cone).toBe(1)
    expect(createCircleSectorOutline({ lon: 0, lat: 0 }, 80, 90)).toHaveLength(23)
  })
})

describe('marker categories', () => {
  // Upper and lower case are treated alike, a known type without a subtype gets `other`, and an
  // unknown type falls back to `other` with `agricultureField`.
  it.each([
    ['trailCams_standard', 'trailCams', 'trailCam'],
    ['trailCams_cellularCam', 'trailCams', 'cellularCam'],
    ['trailCams_trailCam360', 'trailCams', 'trailCam'],
    ['turkey_tracks', 'turkey', 'turkeyTracks'],
    ['HARVESTS_BUCK', 'harvests', 'buck'],
    ['sightings_doe', 'sightings', 'doe'],
    ['harvests', 'harvests', 'other'],
    ['pond_x', 'other', 'agricultureField'],
  ])('%s', (category, type, subtype) => expect(parseMarkerKind(category)).toEqual({ type, subtype }))

  it('lists custom markers first in the category of all markers', () => {
    expect(markerSubtypeKeys('all').all?.slice(0, 3)).toEqual(['custom1', 'agricultureField', 'alligator'])
  })
})

describe('compass', () => {
  it('rotates the map at most every 300 ms, not while the compass trembles, and back to north when stopped', () => {
    const headings = new Subject<number>()
    const moves: number[] = []
    let now = 0
    // A move without a bearing would be recorded as NaN and fail the comparison below.
    const follow = new MapCompassModeController(
      headings,
      ({ bearing = Number.NaN }) => moves.push(bearing),
      () => now,
    )
    follow.start({ currentPosition: { lon: 0, lat: 0 } })
    // After the move at 0 ms, 300 ms is still too early, so 20 is dropped and 30 is taken at 301
    // ms. Then 31.5 and 28.5 are each only 1.5 degrees away from 30 and cause no move, although
    // enough time has passed.
    for (const [time, heading] of [
      [0, 10],
      [300, 20],
      [301, 30],
      [700, 31.5],
      [701, 28.5],
      [800, 40],
      [900, 60],
      [1200, 60.5],
    ] as const) {
      // The clock must be set before the heading is sent, since a subject calls its subscribers
      // synchronously.
      now = time
      headings.next(heading)
    }
    follow.stop()
    // A heading after `stop` must add nothing: the list has to end with the 0 that turns the map
    // north.
    headings.next(40)
    expect(moves.map(Math.round)).toEqual([10, 30, 40, 60, 0])
  })

  it('converts sensor events to degrees clockwise from north', () => {
    const event = (values: object) => values as DeviceOrientationEvent
    // `alpha` grows counterclockwise, so 90 becomes 360 − 90 = 270.
    expect(getHeadingFromCompassEvent(event({ alpha: 90, absolute: true }))).toBe(270)
    expect(getHeadingFromCompassEvent(event({ alpha: 0, absolute: true }))).toBe(0)
    expect(getHeadingFromCompassEvent(event({ alpha: 90, absolute: false }))).toBeUndefined()
    expect(getHeadingFromCompassEvent(event({ alpha: 5, absolute: false, webkitCompassHeading: 12 }))).toBe(12)
    // The phone lies on its left or right side, so its top edge points to the left or right of the user.
    expect([90, -90].map(angle => getHeadingFromCompassEvent(event({ alpha: 90, absolute: true }), angle))).toEqual([
      0, 180,
    ])
  })
})

it('knows how far magnetic north is from real north', () => {
  // Each entry holds latitude, longitude and declination in degrees, where east is positive and
  // west negative.
  const places = { seattle: [47.6, -122.3, 15], maine: [46.9, -68, -15.5], arkansas: [34.6, -94.2, 1] } as const
  for (const [lat, lon, degrees] of Object.values(places))
    expect(Math.abs(getMagneticDeclination({ lat, lon }) - degrees)).toBeLessThan(1)
})

describe('URLs of the map service', () => {
  const services = { host: 'https://maps.example', accessToken: 'key', rasterToken: 'other' }
  // A URL that has its own token keeps it. The last host merely begins with the service's host
  // name, so it must not receive the key.
  it.each([
    ['mapbox://styles/a/b', 'https://maps.example/styles/v1/a/b?access_token=key'],
    ['mapbox://a.terrain', 'https://maps.example/v4/a.terrain.json?secure&access_token=key'],
    ['mapbox://sprites/a/b@2x.png', 'https://maps.example/styles/v1/a/b/sprite@2x.png?access_token=key'],
    ['https://maps.example/v4/1/2/3.png', 'https://maps.example/v4/1/2/3.png?access_token=key'],
    ['https://maps.example/1?access_token=own', 'https://maps.example/1?access_token=own'],
    ['https://maps.example.evil.org/1', 'https://maps.example.evil.org/1'],
  ])('%s', (url, resolved) => expect(resolveMapServiceUrl(url, services)).toBe(resolved))
})

it('parses a parcel with unexpected or missing fields', () => {
  // The first of two fields with the same name wins, a label can identify a field whatever its
  // case, and a number becomes text.
  const [land, plain] = z.parse(landParcelListSchema, [
    {
      id: 12.0,
      label: 'Ada Lindqvist',
      color: 'mauve',
      geometry: 'POLYGON ((0 0, 0.01 0, 0.01 0.01, 0 0.01, 0 0))',
      fields: [
        { name: 'state', label: 'State', display_value: 'Arkansas' },
        { name: 'state', label: 'State 2', display_value: 'Ohio' },
        { name: 'x', label: 'PROVINCE', display_value: 5 },
        { display_value: null },
      ],
    },
    { label: 'No outline', geometry: 'somewhere' },
  ])
  if (!land || !plain) throw new Error('Both can be read')
  // This is a corner of the first parcel's outline.
  const point = { lon: 0, lat: 0 }
  expect(land.color).toBeUndefined()
  expect(createPrivateLandInfo(land, point)).toMatchObject({ owner: 'Ada Lindqvist', state: 'Arkansas', province: '5' })
  expect(createPrivateLandInfo(plain, point)).toBeUndefined()
})
