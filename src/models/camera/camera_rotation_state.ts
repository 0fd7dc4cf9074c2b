import * as z from 'zod/mini'

/** Parses the number of a zone after a prefix, such as 3 in "Zone3". */
const numbered = (prefix: string) =>
  z.pipe(
    z.optional(z.unknown()),
    z.transform(text => {
      const number = typeof text === 'string' && text.startsWith(prefix) ? text.slice(prefix.length) : ''
      return /^\d+$/.test(number) ? Number(number) : undefined
    }),
  )

/**
 * The direction in which a rotating camera looks, and the direction to which it's turning. Such a camera has a few
 * fixed directions, called zones. Both fields contain the number of a zone, such as 3.
 */
export const RotationStateModel = z.object({
  currentZone: numbered('Zone'),
  rotationState: numbered('RotatingToZone'),
})
export type RotationStateModel = z.infer<typeof RotationStateModel>
