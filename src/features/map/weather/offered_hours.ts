const hourMs = 3_600_000
const shownDays = 5

/** Each whole hour from the present one to the end of the fifth day. The days on which clocks change are no exception. */
export function offeredHours(now = Temporal.Now.zonedDateTimeISO()): readonly number[] {
  const first = now.round({ smallestUnit: 'hour', roundingMode: 'floor' }).epochMilliseconds
  const end = now.startOfDay().add({ days: shownDays }).epochMilliseconds
  return Array.from({ length: Math.ceil((end - first) / hourMs) }, (_, hour) => first + hour * hourMs)
}
