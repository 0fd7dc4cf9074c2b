import * as z from 'zod/mini'

/**
 * Time of a sighting, in UTC or in local time, depending on how the server stores it. The time isn't converted to the
 * phone's time zone, since that could change the date.
 */
export interface SightingDateTime {
  readonly wall: Temporal.PlainDateTime
  readonly isUtc: boolean
}

const zone = /(Z|[+-]\d\d:?\d\d)$/i

export const SightingDateTime = z.pipe(
  z.string(),
  z.transform((text, context): SightingDateTime => {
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

export const formatSightingDateTimeAsIso = ({ wall, isUtc }: SightingDateTime): string =>
  `${wall.toString({ fractionalSecondDigits: wall.microsecond > 0 ? 6 : 3 })}${isUtc ? 'Z' : ''}`

/** Midnight of a date that the user has picked. */
export const createSightingDateTimeFromDate = (day: Temporal.PlainDate): SightingDateTime => ({
  wall: day.toPlainDateTime(),
  isUtc: false,
})

export const createCurrentSightingDateTime = (): SightingDateTime => ({
  wall: Temporal.Now.plainDateTimeISO(),
  isUtc: false,
})
