import { getTimes } from 'suncalc'
import type { Random } from '../pictures/random'
import { dayMs, hourMs, instantAt, isoIn, minuteMs, wallClock } from './clock'
import type { Device } from './device'
import type { User } from './user'

export interface TimeSlot {
  readonly id: string
  readonly hours: number | null
  readonly minutes: number | null
  readonly sunPosition: 'Dawn' | 'Dusk' | null
  /** Duration of the feeding in seconds. */
  readonly duration: number
  readonly speed: string
  readonly days: readonly string[]
  readonly isEnabled: boolean
}

export interface FeederProgram {
  readonly id: number
  readonly owner: User
  name: string
  timeSlots: readonly TimeSlot[]
  /** The feeders that run this program, by device id. */
  readonly feeders: Map<number, { readonly color: string; isActive: boolean }>
}

interface Feeding {
  readonly at: number
  /** The program that started the feeding. Null if a user started it. */
  readonly programId: number | null
  readonly color: string
  readonly pounds: number
  readonly isFinished: boolean
}

export interface FeederState {
  state: string
  lastFeedStatus: string
  /** How full the hopper is, in percent. */
  feedLevel: number
  hopperPounds: number
  readonly calibration: { state: string; type: string | null; updatedAt: number }
  /** The history of feedings, oldest first. */
  feedings: readonly Feeding[]
  /**
   * The time up to which feedings were simulated. There are no timers. Instead, each request first runs the feedings
   * that have become due since that time.
   */
  livedUntil: number
  /** Results of the next feedings and measurements, to simulate errors. Empty if they should succeed. */
  readonly nextFeedings: string[]
  readonly nextMeasurings: string[]
}

const poundsPerSecond: Readonly<Record<string, number>> = { Slow: 0.06, Medium: 0.1, Fast: 0.16 }
const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
const historyMs = 100 * dayMs

export function newFeederState(traits: Device['traits'], now: number, random: Random): FeederState {
  return {
    state: traits.has('no signal') ? 'Disconnected' : 'Connected',
    lastFeedStatus: traits.has('motor jammed') ? 'Failed' : 'Success',
    feedLevel: traits.has('hopper empty') ? 0 : traits.has('hopper low') ? 12 : Math.floor(40 + random() * 55),
    hopperPounds: 300,
    calibration: { state: traits.has('not calibrated') ? 'NotCalibrated' : 'Calibrated', type: null, updatedAt: now },
    feedings: [],
    livedUntil: now,
    nextFeedings: [],
    nextMeasurings: [],
  }
}

interface DueFeeding extends TimeSlot {
  readonly at: number
  readonly program: FeederProgram
}

/**
 * Returns the feedings that are due in a period. Feeding programs define their times in the feeder's time zone, or as
 * dawn or dusk at the feeder's location.
 */
function dueBetween(device: Device, programs: readonly FeederProgram[], from: number, to: number): DueFeeding[] {
  const running = programs.filter(({ feeders }) => feeders.get(device.id)?.isActive)
  if (running.length === 0) return []
  const due: DueFeeding[] = []
  const firstDay = Math.floor(wallClock(from, device.timezone) / dayMs) * dayMs
  for (let day = firstDay; day <= wallClock(to, device.timezone); day += dayMs) {
    const weekday = weekdays[new Date(day).getUTCDay()] ?? ''
    for (const program of running) {
      for (const slot of program.timeSlots) {
        if (!slot.isEnabled || !slot.days.includes(weekday)) continue
        const at = momentOf(slot, day, device)
        if (at > from && at <= to) due.push({ ...slot, at, program })
      }
    }
  }
  return due.sort((one, other) => one.at - other.at)
}

function momentOf({ hours, minutes, sunPosition }: TimeSlot, day: number, { timezone, latitude, longitude }: Device) {
  if (!sunPosition) return instantAt(day + (hours ?? 0) * hourMs + (minutes ?? 0) * minuteMs, timezone)
  const times = getTimes(new Date(instantAt(day + 12 * hourMs, timezone)), latitude, longitude)
  return (sunPosition === 'Dawn' ? times.dawn : times.dusk)?.getTime() ?? Number.POSITIVE_INFINITY
}

/**
 * Runs the feedings that were due since the last call. If the feeder is disconnected, runs them later, when it's
 * connected again.
 */
function runDueFeedings(device: Device, programs: readonly FeederProgram[], now = Date.now()): void {
  const { feeder } = device
  if (feeder.state === 'Disconnected') return
  for (const { at, program, duration, speed } of dueBetween(device, programs, feeder.livedUntil, now)) {
    const isFinished = dispenseFeed(device, duration, speed, { at, program }) === 'Success'
    feeder.lastFeedStatus = isFinished ? 'Success' : 'Failed'
    device.lastSyncAt = at
  }
  feeder.livedUntil = now
}

/** Runs the due feedings of all feeders among these devices, and returns the devices. */
export function updateFeeders(devices: readonly Device[], programs: readonly FeederProgram[]): readonly Device[] {
  for (const device of devices) if (device.model.code === '527') runDueFeedings(device, programs)
  return devices
}

/** Dispenses feed and returns the result. Fails if the motor is jammed or the hopper is empty. */
export function dispenseFeed(
  { feeder, traits }: Device,
  seconds: number,
  speed: string,
  { at, program }: { readonly at: number; readonly program?: FeederProgram },
): string {
  const canFeed = feeder.feedLevel > 0 && !traits.has('motor jammed')
  const result = feeder.nextFeedings.shift() ?? (canFeed ? 'Success' : 'Failed')
  const requestedPounds = seconds * (poundsPerSecond[speed] ?? 0.1)
  const pounds = result === 'Success' ? Math.min(requestedPounds, (feeder.feedLevel / 100) * feeder.hopperPounds) : 0
  feeder.feedLevel = Math.max(0, feeder.feedLevel - (pounds / feeder.hopperPounds) * 100)
  if (feeder.feedLevel < 0.2) feeder.feedLevel = 0
  addToHistory(feeder, { at, pounds, isFinished: result === 'Success', program })
  return result
}

function addToHistory(
  feeder: FeederState,
  {
    program,
    ...feeding
  }: Pick<Feeding, 'at' | 'pounds' | 'isFinished'> & { readonly program?: FeederProgram | undefined },
): void {
  const color = program?.feeders.values().next().value?.color ?? ''
  const recent = feeder.feedings.filter(({ at }) => at > feeding.at - historyMs)
  feeder.feedings = [...recent, { ...feeding, programId: program?.id ?? null, color }]
}

/** Creates the feeding history of a feeder, as if its hopper had always been refilled in time. */
export function createFeedingHistory(
  device: Device,
  programs: readonly FeederProgram[],
  days: number,
  now: number,
): void {
  const color = (program: FeederProgram) => program.feeders.get(device.id)?.color ?? ''
  device.feeder.feedings = dueBetween(device, programs, now - days * dayMs, now).map(
    ({ at, program, duration, speed }) => ({
      at,
      programId: program.id,
      color: color(program),
      pounds: duration * (poundsPerSecond[speed] ?? 0.1),
      isFinished: !device.traits.has('motor jammed') || now - at > 2 * dayMs,
    }),
  )
}

/** Simulates that days have passed for a feeder, by moving its history into the past. */
export function letDaysPass(device: Device, programs: readonly FeederProgram[], days: number): void {
  runDueFeedings(device, programs)
  const { feeder } = device
  feeder.feedings = feeder.feedings.map(feeding => ({ ...feeding, at: feeding.at - days * dayMs }))
  feeder.livedUntil -= days * dayMs
  runDueFeedings(device, programs)
}

/** Returns the days of a period, each as its midnight in the feeder's local time. Weeks start on Monday. */
export function daysOfPeriod(range: string, wall: number, count = 1): number[] {
  const day = Math.floor(wall / dayMs) * dayMs
  const date = new Date(day)
  if (range === 'Day') return [day]
  if (range === 'Week') {
    const monday = day - ((date.getUTCDay() + 6) % 7) * dayMs
    return Array.from({ length: 7 }, (_, at) => monday + at * dayMs)
  }
  const first = Date.UTC(date.getUTCFullYear(), date.getUTCMonth(), 1)
  const end = Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + count, 1)
  return Array.from({ length: Math.round((end - first) / dayMs) }, (_, at) => first + at * dayMs)
}

/** Returns which programs feed on each of the given days, and whether they have finished. */
export function statusesOf(device: Device, programs: readonly FeederProgram[], days: readonly number[], now: number) {
  const { id, timezone, feeder } = device
  const first = instantAt(days[0] ?? 0, timezone)
  const end = instantAt((days.at(-1) ?? 0) + dayMs, timezone)
  const dayOf = (at: number) => Math.floor(wallClock(at, timezone) / dayMs) * dayMs
  const statuses = new Map<string, { programId: number | null; color: string; day: number; isFinished: boolean }>()
  for (const { at, programId, color, isFinished } of feeder.feedings) {
    if (programId === null || at < first || at >= end) continue
    const program = programs.find(each => each.id === programId)
    statuses.set(`${programId} ${dayOf(at)}`, {
      programId: program ? programId : null,
      color: program?.feeders.get(id)?.color ?? color,
      day: dayOf(at),
      isFinished,
    })
  }
  // Marks a program as unfinished on each day on which it still has feedings to come.
  for (const { at, program } of dueBetween(device, programs, Math.max(now, first - 1), end - 1)) {
    const color = program.feeders.get(id)?.color ?? ''
    statuses.set(`${program.id} ${dayOf(at)}`, { programId: program.id, color, day: dayOf(at), isFinished: false })
  }
  return [...statuses.values()].map(({ day, ...status }) => ({
    ...status,
    feederId: id,
    day: isoIn(timezone, instantAt(day, timezone)),
  }))
}

/** Returns how many pounds a feeder has dispensed, for each hour of a day or each day of a longer period. */
export function usageOf({ feeder, timezone }: Device, range: string, startDate: string) {
  const start = Date.parse(startDate.replace(/([+-]\d\d)(\d\d)$/, '$1:$2'))
  const days = daysOfPeriod(range === 'ThreeMonths' ? 'Month' : range, wallClock(start, timezone), 3)
  const end = range === 'Week' ? start + 7 * dayMs : instantAt((days.at(-1) ?? 0) + dayMs, timezone)
  const stepMs = range === 'Day' ? hourMs : dayMs
  const sums = new Map<number, number>()
  for (const { at, pounds } of feeder.feedings) {
    if (at < start || at >= end || pounds === 0) continue
    const step = Math.floor(wallClock(at, timezone) / stepMs) * stepMs
    sums.set(step, (sums.get(step) ?? 0) + pounds)
  }
  return [...sums].map(([step, pounds]) => {
    const at = instantAt(step, timezone)
    return { whenUTC: new Date(at).toISOString(), when: isoIn(timezone, at), consumpion: pounds }
  })
}

/** Returns how many days the feed will last. Undefined if no program is active. */
export function daysLeftOf(device: Device, programs: readonly FeederProgram[], now: number): number | undefined {
  const week = dueBetween(device, programs, now, now + 7 * dayMs)
  if (week.length === 0) return undefined
  const pounds = week.reduce((sum, { duration, speed }) => sum + duration * (poundsPerSecond[speed] ?? 0.1), 0)
  return Math.floor(((device.feeder.feedLevel / 100) * device.feeder.hopperPounds) / (pounds / 7))
}
