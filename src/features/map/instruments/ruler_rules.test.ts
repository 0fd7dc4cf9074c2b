import { expect, it } from 'vitest'
import { normalizeCompassDegrees } from './compass_widget'
import { getMapRulerDistanceLabels } from './ruler_rules'

it.each([
  { unit: 'metric', yards: 40, labels: ['37 m', '74 m', '111 m', '148 m'] },
  { unit: 'metric', yards: 400, labels: ['366 m', '732 m', '1.10 km', '1.46 km'] },
  { unit: 'metric', yards: 1200, labels: ['1.10 km', '2.20 km', '3.30 km', '4.40 km'] },
  { unit: 'imperial', yards: 1000, labels: ['1000 yd', '1.14 mi', '1.70 mi', '2.27 mi'] },
  { unit: 'imperial', yards: 1760, labels: ['1.00 mi', '2.00 mi', '3.00 mi', '4.00 mi'] },
] as const)('labels a ruler with $yards yards between its labels, $unit', ({ unit, yards, labels }) => {
  expect(getMapRulerDistanceLabels(unit, yards)).toEqual(labels)
})

it('normalizes directions to whole degrees from 0 to 359', () => {
  expect([359.6, -0.4, 725].map(normalizeCompassDegrees)).toEqual([0, 0, 5])
})
