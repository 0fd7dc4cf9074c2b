import { expect, it } from 'vitest'
import type {
  FeederProgramModel,
  FeederProgramStatus,
  FeederProgramTimeSlot,
} from '../../models/feeders/feeder_program'
import { getCurrentDeviceTime, getDawnOrDuskTime } from '../devices/device_clock'
import { convertProgramColorToCss, defaultColor, getCalendarFeedingDots } from './feeding_calendar_dots'

const date = (text: string) => Temporal.PlainDate.from(text)
const wednesday = date('2024-05-15')

const slot = (more: Partial<FeederProgramTimeSlot> = {}): FeederProgramTimeSlot => ({
  id: 'a',
  hours: 8,
  minutes: 0,
  sunPosition: undefined,
  duration: 8,
  speed: 'mid',
  days: ['wednesday', 'sunday'],
  isEnabled: true,
  ...more,
})
const program = (id: number, color: string, isActive = true, slots = [slot()]): FeederProgramModel => ({
  id,
  name: '',
  timeSlots: slots,
  feeders: [{ feederId: 9, foreignUserId: undefined, color, isActive }],
})
const status = (programId: number | undefined, isFinished: boolean, color = '0xFF0000FF'): FeederProgramStatus => ({
  feederId: 9,
  programId,
  color,
  day: '2024-05-15T00:00:00.000-05:00',
  isFinished,
})
const blue = '0xFF0000FF'
const red = '0x80EB3843'

it.each<[string, FeederProgramModel[], FeederProgramStatus[], string]>([
  ['still to come', [program(1, blue)], [status(1, false)], '#0000ff open'],
  ['fed, twice a day', [program(1, blue)], [status(1, true), status(1, true)], '#0000ff done'],
  ['switched off before it fed', [program(1, blue, false)], [status(1, false)], ''],
  ['switched off after it has fed', [program(1, blue, false)], [status(1, true)], '#0000ff done'],
  ['no status of the day', [program(1, blue)], [], ''],
  ['no longer on this weekday', [program(1, blue, true, [slot({ isEnabled: false })])], [status(1, false)], ''],
  ['fed before its times were changed', [program(1, blue, true, [])], [status(1, true)], '#0000ff done'],
  ['a deleted program', [program(2, blue, true, [])], [status(undefined, true, red)], '#eeeeee done'],
  [
    'the default color first',
    [program(1, blue), program(2, red)],
    [status(1, true), status(2, false)],
    '#eeeeee open, #0000ff done',
  ],
  ['no program at all', [], [], '#7b7c81 bar'],
])('shows a dot for each program of a day: %s', (_, programs, statuses, shown) => {
  const dots = getCalendarFeedingDots(wednesday, 9, wednesday, programs, statuses)
  const look = dots.map(
    ({ color, isCompleted, isEnabled }) => `${color} ${isCompleted ? 'done' : isEnabled ? 'open' : 'bar'}`,
  )
  expect(look.join(', ')).toBe(shown)
})

it('shows no bar for past days without a program', () => {
  expect(getCalendarFeedingDots(wednesday.subtract({ days: 1 }), 9, wednesday, [], [])).toEqual([])
})

it.each([
  ['0x80EB3843', defaultColor],
  ['Color(0x8048CAE4)', '#48cae4'],
  ['EB3843', '#000000'],
])('converts the color %s', (text, color) => expect(convertProgramColorToCss(text)).toBe(color))

const texas = { timezone: 'America/Chicago', lat: 30.27, lon: -97.74 }

it('uses the date in the feeder’s time zone, not the phone’s', () => {
  const now = Date.parse('2024-05-12T03:00:00Z')
  expect(`${getCurrentDeviceTime(texas, now).toPlainDate()}`).toBe('2024-05-11')
  expect(`${getCurrentDeviceTime({ timezone: 'Pacific/Auckland' }, now).toPlainDate()}`).toBe('2024-05-12')
  expect(getCurrentDeviceTime({ timezone: 'Mars/Olympus' }, now).epochMilliseconds).toBe(now)
})

it.each([
  ['dawn', texas, '2024-03-10', '07:22'],
  ['dusk', texas, '2024-03-10', '20:00'],
  ['dusk', texas, '2024-03-09', '18:59'],
  ['dawn', { timezone: 'Europe/Berlin', lat: 52.52, lon: 13.4 }, '2024-12-21', '07:33'],
  ['dawn', { timezone: 'Europe/Oslo', lat: 69.6, lon: 18.9 }, '2024-06-21', undefined],
  ['dawn', { timezone: 'America/Chicago', lat: 32, lon: -100 }, '2024-06-21', undefined],
] as const)('calculates the time of %s for %j on %s', (position, feeder, day, time) => {
  expect(getDawnOrDuskTime(position, feeder, date(day))?.toString({ smallestUnit: 'minute' })).toBe(time)
})
