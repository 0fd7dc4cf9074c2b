import { expect, it } from 'vitest'
import { parseTimeSlots, serializeTimeSlots } from './time_slots'

it.each([
  ['12:00,8:05,12:00', '08:05,12:00'],
  ['', '12:00'],
  ['noon', '12:00'],
])('formats the times "%s" for the device', (text, written) => {
  expect(serializeTimeSlots(parseTimeSlots(text))).toBe(written)
})
