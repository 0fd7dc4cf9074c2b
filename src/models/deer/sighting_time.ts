import * as z from 'zod/mini'

/**
 * Time of a sighting, in UTC or in local time, depending on how the server stores it. The time isn't converted to the
 * phone's time zone, since that could change the date.
 */
export interface SightingTime {
  readonly wall: Temporal.PlainDateTime
  readonly isUtc: boolean
}

const zone = /(Z|[+-]\d\d:?\d\d)$/i

export const SightingTime = z.pipe(
  z.string(),
  z.transform((text, context): SightingTime => {
    try {
      const isUtc = zone.test(text)
      const wall = isUtc
        ? Temporal.Instant.from(text).toZonedDateTimeISO('UTC').toPlainDateTime()
        : Temporal.PlainDateTime.from(text)
      return { wall, isUtc }
    } catch {
      context.issues.push({ code: 'custom', message: 'not a time', input: text })
      return z.NEVER
    }
  }),
)

export const formatSightingTimeAsIso = ({ wall, isUtc }: SightingTime): string =>
  `${wall.toString({ fractionalSecondDigits: wall.microsecond > 0 ? 6 : 3 })}${isUtc ? 'Z' : ''}`

/** Midnight of a date that the user has picked. */
export const createSightingTimeFromDate = (day: Temporal.PlainDate): SightingTime => ({
  wall: day.toPlainDateTime(),
  isUtc: false,
})

export const createSightingTimeFromPhoneClock = (): SightingTime => ({
  wall: Temporal.Now.plainDateTimeISO(),
  isUtc: false,
})
