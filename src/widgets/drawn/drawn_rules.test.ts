import { describe, expect, it } from 'vitest'
import { zoneAt } from './chamomile_rules'
import { wholeDegrees } from './compass_widget'
import { roundedPolygon } from './geometry'
import { rulerLabels } from './ruler_rules'

describe('the zone under a finger', () => {
  it.each([
    { name: 'the first of six begins on the left', at: [-10, -1], count: 6, zone: 0 },
    { name: 'the last of six ends there', at: [-10, 1], count: 6, zone: 5 },
    { name: 'the first of three', at: [-10, -1], count: 3, zone: 0 },
    { name: 'three end exactly on the right', at: [10, 0], count: 3, zone: 2 },
    { name: 'three see nothing behind them', at: [0, 10], count: 3, zone: -1 },
    { name: 'the very middle has no direction', at: [0, 0], count: 6, zone: undefined },
  ] as const)('$name', ({ at: [x, y], count, zone }) => {
    expect(zoneAt({ x, y }, count)).toBe(zone)
  })
})

it.each([
  { unit: 'metric', yards: 40, labels: ['37 m', '74 m', '111 m', '148 m'] },
  { unit: 'metric', yards: 400, labels: ['366 m', '732 m', '1.10 km', '1.46 km'] },
  { unit: 'metric', yards: 1200, labels: ['1.10 km', '2.20 km', '3.30 km', '4.40 km'] },
  { unit: 'imperial', yards: 1000, labels: ['1000 yd', '1.14 mi', '1.70 mi', '2.27 mi'] },
  { unit: 'imperial', yards: 1760, labels: ['1.00 mi', '2.00 mi', '3.00 mi', '4.00 mi'] },
] as const)('a ruler with $yards yards between its labels, $unit', ({ unit, yards, labels }) => {
  expect(rulerLabels(unit, yards)).toEqual(labels)
})

it('reads any direction as whole degrees of one turn', () => {
  expect([359.6, -0.4, 725].map(wholeDegrees)).toEqual([0, 0, 5])
})

it('rounds the corners of a polygon no further than half its edges', () => {
  const arrow = roundedPolygon([
    { x: 0, y: 0 },
    { x: 4, y: 0 },
    { x: 4, y: 40 },
  ])
  expect(arrow).toContain('A2 2')
  expect(arrow).toContain('A3 3')
})
