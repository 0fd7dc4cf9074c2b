import { expect, it } from 'vitest'
import { calculatePhoneCameraHeading } from './rear_camera_compass'

const held = (alpha: number | null, beta: number, gamma = 0) => ({ alpha, beta, gamma, absolute: true })

it.each([
  ['upright, looking north', held(0, 90), 0],
  ['upright, looking east', held(270, 90), 90],
  ['tilted back a little', held(270, 70), 90],
  ['upright, turned on its side', held(180, 0, -90), 270],
  ['lying on its back, nearly', held(90, 10), 270],
])('calculates the direction of the rear camera: %s', (_, orientation, heading) => {
  expect(calculatePhoneCameraHeading(orientation)).toBeCloseTo(heading, 3)
})

it('returns undefined if the event has no absolute direction', () => {
  expect(calculatePhoneCameraHeading({ ...held(10, 90), absolute: false })).toBeUndefined()
  expect(calculatePhoneCameraHeading(held(null, 90))).toBeUndefined()
  expect(calculatePhoneCameraHeading({ ...held(10, 90), webkitCompassHeading: 12 })).toBe(12)
})
