// Made-up photo counts of the demo's cameras. They are deterministic, and the total is the same however the photos are
// grouped.

const rising = ['NewMoon', 'WaxingCrescent', 'FirstQuarter', 'WaxingGibbous']
const sinking = ['FullMoon', 'WaningGibbous', 'LastQuarter', 'WaningCrescent']
/**
 * Degrees from "0" to "337.5", one for each of 16 compass directions.
 */
const directions = Array.from({ length: 16 }, (_, at) => String(at * 22.5))
/**
 * Includes both ends: 26.5 to 31 in steps of 0.5 gives 9 steps and thus 10 values. Rounding keeps
 * a small floating-point error in the division from changing the length.
 */
const steps = (from: number, to: number, step: number) =>
  Array.from({ length: Math.round((to - from) / step) + 1 }, (_, at) => String(from + at * step))

/**
 * The keys are the names of aggregations in requests. Another name gets an empty list in partedBy.
 */
const values: Readonly<Record<string, readonly string[]>> = {
  SunPhase: ['Dawn', 'Daytime', 'Dusk', 'Night'],
  Direction: directions,
  WindDirection: directions,
  Tags: ['Fox', 'Deer', 'Elk bull', 'Gator', 'Moose bull', 'Possum', 'Ram'],
  AirPressure: steps(26.5, 31, 0.5),
  Temperature: steps(-5, 100, 5),
  MoonPhase: [...rising, ...sinking],
}

const hourMs = 3_600_000

/** Pseudorandom number from 0 to 199, always the same for the same text. */
function chance(text: string): number {
  // The remainder keeps the intermediate numbers small enough for exact integer arithmetic. For
  // "A", mixed is 7 * 31 + 65 = 282, and 282 * 7919 = 2233158 leaves 158.
  let mixed = 7
  for (let at = 0; at < text.length; at++) mixed = (mixed * 31 + text.charCodeAt(at)) % 99_991
  return (mixed * 7919) % 200
}

interface Counted {
  readonly startDate?: string | null
  readonly endDate?: string | null
  readonly granularity?: string | null
}

/**
 * Counts per time have a start date and no value, counts per property the reverse. The unused
 * field is null.
 */
const info = (
  count: number,
  { startDate = null, value = null }: { startDate?: string | null; value?: string | null },
) => ({
  startDate,
  endDate: null,
  value,
  count,
})

function perTime({ startDate, endDate, granularity }: Counted, device: string) {
  const stepMs = granularity === 'h' ? hourMs : 24 * hourMs
  // Local wall-clock time, written as if it were UTC. At UTC-6 the offset is 360 minutes, so six
  // hours are subtracted.
  const now = Date.now() - new Date().getTimezoneOffset() * 60_000
  // No counts are made for the future. A missing date parses to NaN, which makes the loop
  // condition false at once, so the result is empty.
  const end = Math.min(Date.parse(endDate ?? ''), now)
  const infos = []
  for (let at = Date.parse(startDate ?? ''); at <= end; at += stepMs) {
    const time = new Date(at).toISOString()
    infos.push(info(chance(time + device), { startDate: time }))
  }
  return infos
}

/** Distributes the total number of photos among the values of one property, such as the temperature. */
function partedBy(kind: string, total: number, seed: string) {
  const members = values[kind] ?? []
  // Adding 1 keeps each share above zero, so the sum below can't be zero for a known property.
  const shares = members.map(value => 1 + chance(kind + value + seed))
  const all = shares.reduce((sum, share) => sum + share, 0)
  let passed = 0
  let given = 0
  return members.map((value, at) => {
    passed += shares[at] ?? 0
    // Rounds the running total and subtracts what was already given, so rounding errors don't add
    // up. With a total of 10 and three equal shares, the running totals 3, 7 and 10 give counts of
    // 3, 4 and 3.
    const count = Math.round((total * passed) / all) - given
    given += count
    return info(count, { value })
  })
}

export function createDemoPhotoCounts(counted: Counted, aggregations: readonly string[], device = '') {
  const times = perTime(counted, device)
  const total = times.reduce((sum, { count }) => sum + count, 0)
  // Leaves out the end date, so the proportions within a property stay the same when only the end
  // of the period changes.
  const seed = `${counted.startDate}${device}`
  return aggregations.map(aggregation => ({
    aggregation,
    trackerInfos: aggregation === 'PerDay' ? times : partedBy(aggregation, total, seed),
  }))
}
