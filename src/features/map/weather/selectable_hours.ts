const hourMs = 3_600_000
const shownDays = 5

/**
 * The start of each hour from the current one to the end of the fifth day. Days on which the clocks change have 23 or
 * 25 hours.
 */
export function getSelectableWeatherHours(now = Temporal.Now.zonedDateTimeISO()): readonly number[] {
  const first = now.round({ smallestUnit: 'hour', roundingMode: 'floor' }).epochMilliseconds
  const end = now.startOfDay().add({ days: shownDays }).epochMilliseconds
  return Array.from({ length: Math.ceil((end - first) / hourMs) }, (_, hour) => first + hour * hourMs)
}
