import { describe, expect, it } from 'vitest'
import { findRotationZoneIndexAtPoint } from '../camera_zone_picker/camera_zone_angles'
import { createRoundedPolygonSvgPath } from './geometry'

describe('the zone under a finger', () => {
  it.each([
    { name: 'the first of six begins on the left', at: [-10, -1], count: 6, zone: 0 },
    { name: 'the last of six ends there', at: [-10, 1], count: 6, zone: 5 },
    { name: 'the first of three', at: [-10, -1], count: 3, zone: 0 },
    { name: 'three end exactly on the right', at: [10, 0], count: 3, zone: 2 },
    { name: 'nothing is behind three zones', at: [0, 10], count: 3, zone: -1 },
    { name: 'the exact center has no zone', at: [0, 0], count: 6, zone: undefined },
  ] as const)('$name', ({ at: [x, y], count, zone }) => {
    expect(findRotationZoneIndexAtPoint({ x, y }, count)).toBe(zone)
  })
})

it('rounds the corners of a polygon no further than half its edges', () => {
  const arrow = createRoundedPolygonSvgPath([
    { x: 0, y: 0 },
    { x: 4, y: 0 },
    { x: 4, y: 40 },
  ])
  expect(arrow).toContain('A2 2')
  expect(arrow).toContain('A3 3')
})
