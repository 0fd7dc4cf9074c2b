import { describe, expect, it } from 'vitest'
import { convertPolygonToWkt, readWkt } from '../../utils/wkt'
import {
  getLineTapToleranceMeters,
  getMercatorDistanceToLine,
  getMercatorDistanceToOutline,
  metersPerPixel,
} from './distances'
import {
  containsPoint,
  convertPolygonRingsToGeoJson,
  holesInsideOuterRing,
  isOutlineSelfCrossing,
  polygonArea,
} from './measurer'

const ring = (...corners: [lon: number, lat: number][]) => corners.map(([lon, lat]) => ({ lon, lat }))
const square = (from: number, to: number) => ring([from, from], [to, from], [to, to], [from, to])

describe('well-known text', () => {
  it.each([
    ['POINT (30 10)', { type: 'Point', coordinates: [30, 10] }],
    ['MULTILINESTRING ((10 10, 20 20), (40 40, 30 30))', { type: 'MultiLineString' }],
    ['POLYGON ((35 10, 45 45, 15 40, 35 10),(20 30, 35 35, 30 20, 20 30))', { type: 'Polygon' }],
    ['MULTIPOLYGON (((30 20, 45 40, 10 40, 30 20)), ((15 5, 40 10, 10 20, 15 5)))', { type: 'MultiPolygon' }],
    [
      'GEOMETRYCOLLECTION (POINT (40 10), LINESTRING (10 10, 20 20))',
      {
        geometries: [
          { type: 'Point', coordinates: [40, 10] },
          {
            type: 'LineString',
            coordinates: [
              [10, 10],
              [20, 20],
            ],
          },
        ],
      },
    ],
  ])('reads %s', (text, geometry) => expect(readWkt(text)).toMatchObject(geometry))

  it.each([
    '',
    'point (1 2)',
    'POINT Z (1 2 3)',
    'POINT (1 2 3)',
    'POINT (1 north)',
    'POLYGON ((1 2, 3 4)',
    'POINT (1 2) x',
  ])('rejects "%s"', text => expect(() => readWkt(text)).toThrow(/^Invalid/))

  it('writes polygons that it can parse again', () => {
    const text = convertPolygonToWkt([square(1, 2.5)])
    expect(text).toBe('POLYGON ((1.0 1.0, 2.5 1.0, 2.5 2.5, 1.0 2.5))')
    expect(readWkt(text).type).toBe('Polygon')
  })
})

describe('areas', () => {
  const bowTie = ring([0, 0], [2, 2], [2, 0], [0, 2])

  it('adds both halves of a self-crossing outline, and subtracts its hole', () => {
    expect(polygonArea([bowTie]) / 2.472e10).toBeCloseTo(1, 2)
    const hole = ring([0.1, 0.9], [0.3, 0.9], [0.3, 1.1], [0.1, 1.1])
    expect(polygonArea([bowTie, hole])).toBeCloseTo(polygonArea([bowTie]) - polygonArea([hole]), -3)
  })

  it('counts land once that the outline goes around twice, and leaves out a hole that is connected to the outline', () => {
    const field = polygonArea([square(0, 2)])
    const twoLaps = ring([0, 0], [2, 0], [2, 2], [0, 2], [0.1, 0.1], [1.9, 0], [1.9, 1.9], [0, 1.9])
    expect(polygonArea([twoLaps]) / field).toBeCloseTo(1, 1)
    const pond = ring(
      [0, 0],
      [2, 0],
      [2, 2],
      [0, 2],
      [0, 0],
      [0.5, 0.5],
      [0.5, 1.5],
      [1.5, 1.5],
      [1.5, 0.5],
      [0.5, 0.5],
    )
    expect(polygonArea([pond]) / field).toBeCloseTo(0.75, 2)
  })

  it.each([
    ['visits a corner twice', 2.5, ring([3, 1], [1, 1], [0, 0], [1, 2], [3, 3], [0, 0])],
    ['has a corner on another edge', 1, ring([2, 1], [3, 0], [2, 0], [2, 2], [1, 2])],
    ['runs out and back on the same line', 1.5, ring([0, 0], [1, 3], [0, 3], [3, 1], [0, 3])],
    ['runs out and back, and crosses itself there', 4, ring([3, 0], [1, 3], [3, 0], [2, 3], [0, 1])],
    ['goes around twice on the same line', 1, ring([0, 0], [1, 0], [1, 1], [0, 1], [0, 0], [1, 0], [1, 1], [0, 1])],
    ['is only a line', 0, ring([0, 0], [1, 1], [0, 0], [2, 2], [1, 1])],
  ])('measures an outline that %s', (_, squares, outline) => {
    const unit = polygonArea([square(0, 1)])
    expect(polygonArea([outline]) / unit).toBeCloseTo(squares, 2)
    expect(polygonArea([outline.toReversed()]) / unit).toBeCloseTo(squares, 2)
  })

  it('measures an outline with a million crossings', () => {
    // Multiples of irrational numbers are spread evenly over the square.
    const corners = Array.from({ length: 3000 }, (_, n) => ({ lon: (n * Math.SQRT2) % 1, lat: (n * n * Math.E) % 1 }))
    expect(polygonArea([corners]) / polygonArea([square(0, 1)])).toBeCloseTo(0.95, 1)
  })

  it('splits a self-crossing outline into two polygons', () => {
    expect(convertPolygonRingsToGeoJson([bowTie])).toMatchObject({ type: 'MultiPolygon', coordinates: { length: 2 } })
    expect(convertPolygonRingsToGeoJson([square(0, 1)]).type).toBe('Polygon')
  })

  it('detects outlines that cross themselves', () => {
    expect([bowTie, square(0, 1), ring([0, 0], [1, 1], [1, 0])].map(isOutlineSelfCrossing)).toEqual([
      true,
      false,
      false,
    ])
  })

  it('contains points inside and on the outline, but not in holes', () => {
    const rings = [square(0, 10), square(4, 6)]
    const places = [
      { lon: 1, lat: 1 },
      { lon: 0, lat: 5 },
      { lon: 5, lat: 5 },
      { lon: 11, lat: 5 },
    ] as const
    expect(places.map(place => containsPoint(rings, place))).toEqual([true, true, false, false])
    expect(holesInsideOuterRing(rings)).toBe(true)
    expect(holesInsideOuterRing([square(4, 6), square(5, 7)])).toBe(false)
  })
})

describe('distances', () => {
  it('accepts taps up to two meters from a line at zoom 20, and further away at lower zooms', () => {
    const tap = { lon: 0, lat: 0 }
    const lineAt = (lat: number) => ring([-0.001, lat], [0.001, lat])
    expect(getMercatorDistanceToLine(tap, lineAt(0.0000135))).toBeLessThan(getLineTapToleranceMeters(20))
    expect(getMercatorDistanceToLine(tap, lineAt(0.000027))).toBeGreaterThan(getLineTapToleranceMeters(20))
    expect(getLineTapToleranceMeters(10)).toBeCloseTo(806.9, 1)
    expect(getMercatorDistanceToLine(tap, [])).toBe(Number.POSITIVE_INFINITY)
  })

  it('measures the distance to the nearest edge, including the one that closes the ring', () => {
    expect(getMercatorDistanceToOutline({ lon: 0.001, lat: 0.5 }, [square(0, 1)])).toBeCloseTo(111.3, 0)
  })

  it('halves the meters per pixel at 60° north', () => {
    expect(metersPerPixel(60, 0) / metersPerPixel(0, 0)).toBeCloseTo(0.5)
  })
})
