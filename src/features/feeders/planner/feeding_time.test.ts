/*
 * Checks the summary text of feeding times, the ownership rule for programs, and the path of a
 * stored feeding time through the editor. The first two groups are tables whose rows feed one
 * function. The last test sends a single record through parsing, a JSON round trip, the form
 * values and back to the server's format.
 */
import { expect, it } from 'vitest'
import { FeederProgramTimeSlot, FeedingDay, serializeFeederTimeSlot } from '../../../models/feeders/feeder_program'
import { isOwnFeedingProgram, summarizeFeedingTimes } from './feeding_time'
import { buildTimeSlot, fillFromTimeSlot } from './feeding_time_form_values'

const weekend: readonly FeedingDay[] = ['saturday', 'sunday']
const weekdays = FeedingDay.members.filter(day => !weekend.includes(day))

/**
 * The minutes are fixed at 30, so hour 6 reads "6:30 am". With 'dusk' both clock fields are
 * undefined, which sorts the slot as 12:00, after the morning times.
 */
const slot = (hours: number | 'dusk', days: readonly FeedingDay[], isEnabled = true): FeederProgramTimeSlot => ({
  id: undefined,
  hours: hours === 'dusk' ? undefined : hours,
  minutes: hours === 'dusk' ? undefined : 30,
  sunPosition: hours === 'dusk' ? 'dusk' : undefined,
  duration: 5,
  speed: 'mid',
  days,
  isEnabled,
})

// Four times exceed the limit of three, so two are shown and two are counted. Three different sets
// of days exceed the limit of two lines, so the days are dropped.
it.each([
  [[slot(6, FeedingDay.members), slot('dusk', FeedingDay.members)], ['6:30 am, Dusk · Every day']],
  [
    [slot(6, weekdays), slot('dusk', weekend)],
    ['6:30 am · Weekdays', 'Dusk · Weekends'],
  ],
  [[slot(6, weekdays), slot(7, weekend, false)], ['6:30 am · Weekdays']],
  [[5, 6, 7, 8].map(hour => slot(hour, weekend)), ['5:30 am, 6:30 am, 2 more · Weekends']],
  [
    [slot(5, weekdays), slot(6, weekend), slot(7, FeedingDay.members)],
    ['5:30 am, 6:30 am, 7:30 am · On different days'],
  ],
])('summarizes feeding times and their days', (timeSlots, lines) => {
  expect(summarizeFeedingTimes({ timeSlots })).toEqual(lines)
})

it.each([
  ['without feeders', [], true],
  ['on the user’s feeder', [[1]], true],
  ['of a friend, on the friend’s feeder', [[2]], false],
  ['of the user, on a friend’s feeder', [[2, 70]], true],
  ['of the user, on both', [[2, 70], [1]], true],
  ['of a friend, on the user’s feeder', [[1, 80]], false],
  ['of a friend, on both', [[1, 80], [2]], false],
  ['of a friend, on the user’s feeder and one that the user can’t see', [[3], [1, 80]], false],
  ['of a friend, who has let the user assign it to another feeder of theirs', [[2], [4, 70]], false],
] as const)('only lets the owner of a program change it: a program %s', (_, assigned, isOwn) => {
  // Feeder 1 is the user's, 2 and 4 are foreign. Feeder 3 is missing here, so in its row the owner
  // ID 80 decides against user 70.
  const devices = [1, 2, 4].map(cloudId => ({ cloudId, isForeign: cloudId !== 1 }))
  const feeders = assigned.map(([feederId, foreignUserId]) => ({ feederId, foreignUserId, color: '', isActive: true }))
  expect(isOwnFeedingProgram({ feeders }, devices, 70)).toBe(isOwn)
})

it('keeps a speed and days that this version doesn’t know after a restart, and when the user changes something else', () => {
  const stored = { id: 'a', hours: 6, minutes: 0, duration: 8, speed: 'Turbo', days: ['Monday', 'Holiday'] }
  const loaded = FeederProgramTimeSlot.parse(stored)
  const slot = FeederProgramTimeSlot.parse(JSON.parse(JSON.stringify(loaded)))
  expect(slot).toEqual(loaded)
  // The form can't hold the unknown speed or day, so `buildTimeSlot` has to take both from `slot`.
  const changed = { ...fillFromTimeSlot(slot), seconds: 5 }
  expect(serializeFeederTimeSlot(buildTimeSlot(changed, slot))).toMatchObject({ ...stored, duration: 5 })
  expect(serializeFeederTimeSlot(buildTimeSlot({ ...changed, speed: 'low' }, slot)).speed).toBe('Slow')
})
