/*
 * Builds three example programs for the feeders in the given device list, then fills each feeder's
 * feeding history from them. The programs must exist first, because the history is computed from
 * their time slots and from which feeders have them active.
 */
import type { Device } from './device'
import { createFeedingHistory, type FeederProgram, type TimeSlot } from './feeder'

const colors = ['0xFFEB3843', '0xFF48CAE4', '0xFFFFB020', '0xFF63ED00', '0xFFBF5AF2', '0xFF5083F7']
/**
 * Program 60 gets the first color, as 60 % 6 is 0, and program 61 gets the second.
 */
export const colorOf = (programId: number): string => colors[programId % colors.length] ?? '0xFFEB3843'

const everyDay = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

const slot = (id: string, more: Partial<TimeSlot>): TimeSlot => ({
  id,
  hours: null,
  minutes: null,
  sunPosition: null,
  duration: 8,
  speed: 'Medium',
  days: everyDay,
  isEnabled: true,
  ...more,
})

/**
 * Creates the feeding programs of the test account `ranch`, with a history of three months. Feeders with a low or
 * empty hopper have no programs. Otherwise the app would show an alert after every sign-in.
 */
export function firstPrograms(devices: readonly Device[], now: number): FeederProgram[] {
  // A feeder with a jammed motor stays in, and its feedings of the last two days are then recorded
  // as unfinished.
  const hasNoPrograms = ({ traits }: Device) =>
    traits.has('not calibrated') || traits.has('hopper low') || traits.has('hopper empty')
  const feeders = devices.filter(device => device.model.code === '527' && !hasNoPrograms(device))
  const [first] = feeders
  if (!first) return []
  const program = (id: number, name: string, on: readonly Device[], timeSlots: TimeSlot[], isActive = true) => ({
    id,
    name,
    owner: first.owner,
    timeSlots,
    feeders: new Map(on.map(device => [device.id, { color: colorOf(id), isActive }])),
  })
  const programs = [
    program(60, 'Morning and evening', feeders, [
      slot('60a', { hours: 6, minutes: 30 }),
      slot('60b', { sunPosition: 'Dusk', duration: 10 }),
    ]),
    program(
      61,
      'Weekend extra',
      [first],
      [slot('61a', { hours: 12, minutes: 0, duration: 6, speed: 'Slow', days: ['Saturday', 'Sunday'] })],
    ),
    program(62, 'Before the season', [first], [slot('62a', { hours: 18, minutes: 0, duration: 20 })], false),
  ]
  // Program 62 is inactive, so it adds no feedings. The 90 days stay below the 100 days after
  // which addToHistory drops old entries.
  for (const feeder of feeders) createFeedingHistory(feeder, programs, 90, now)
  return programs
}
