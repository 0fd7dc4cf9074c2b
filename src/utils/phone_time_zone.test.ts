/*
 * Pins down that an ocean prefix doesn't decide: Atlantic/Azores is European through the list of
 * exceptions, Atlantic/Bermuda isn't.
 */
import { expect, it } from 'vitest'
import { isEuropeanTimeZone } from './phone_time_zone'

it.each([
  ['Europe/Berlin', true],
  ['Atlantic/Reykjavik', true],
  ['Atlantic/Azores', true],
  ['Asia/Nicosia', true],
  ['Asia/Dubai', false],
  ['Atlantic/Bermuda', false],
  ['America/Chicago', false],
  ['', false],
])('%s: European is %s', (timeZone, isEuropean) => {
  expect(isEuropeanTimeZone(timeZone)).toBe(isEuropean)
})
