import { expect, it } from 'vitest'
import { dayMs, hourMs } from './clock'
import { skyAt } from './sky'

it('has no moment that is warmer or colder than its day', () => {
  const firstMidnight = Date.UTC(2026, 11, 28, 6)
  for (let midnight = firstMidnight; midnight < firstMidnight + 14 * dayMs; midnight += dayMs) {
    const { highest, lowest } = skyAt(midnight, 'America/Chicago')
    for (let at = midnight; at < midnight + dayMs; at += hourMs / 4) {
      const sky = skyAt(at, 'America/Chicago')
      expect(sky).toMatchObject({ highest, lowest })
      expect(sky.temperature).toBeLessThanOrEqual(highest)
      expect(sky.temperature).toBeGreaterThanOrEqual(lowest)
    }
  }
})
