import * as z from 'zod/mini'
import { createSchemaWithFallback } from '../json_schemas'

const digits = /^#?([0-9a-f]{2})?([0-9a-f]{6})$/i

/**
 * Color of a map object: eight hexadecimal digits, beginning with the opacity: "ffff621b". Opaque if there are only
 * six.
 */
export const ArgbHexColor = z.pipe(
  z.string(),
  z.transform((written, context): string => {
    const [, alpha = 'ff', rgb] = digits.exec(written) ?? []
    if (rgb) return (alpha + rgb).toLowerCase()
    context.issues.push({ code: 'custom', message: 'not a colour', input: written })
    return z.NEVER
  }),
)

/** Like `ArgbHexColor`, but gray if the color is missing or invalid. */
export const mapObjectColorSchema = createSchemaWithFallback(ArgbHexColor, 'ff9e9e9e')

export function convertArgbToCssColor(argb: string, opacity = 1): string {
  const alpha = Math.round(Number.parseInt(argb.slice(0, 2), 16) * Math.min(1, Math.max(0, opacity)))
  return `#${argb.slice(2)}${alpha.toString(16).padStart(2, '0')}`
}

export const mapObjectColorPalette = [
  ...['fff29131', 'ffeb3843', 'ffe91e63', 'ffff1be9', 'ff9c27b0', 'ffa31bff', 'ff3f51b5', 'ff1b77ff'],
  ...['ff16a4f4', 'ff1bf1ff', 'ff009688', 'ff38751b', 'ff1bff88', 'ff77ff1b', 'ffe9fb1f', 'ffcddc39'],
  ...['ffffcd1b', 'ffff621b', 'ffa3161f', 'ffd66f6f', 'ff795548', 'ff9e9e9e', 'ff202020', 'ffffffff'],
] as const

export const recordedWalkPathColors = [
  ...['ffeb3843', 'ffb118d8', 'ff38751b', 'ffa3161f', 'ffffffff', 'ff16a4f4', 'ffe9fb1f', 'ffd66f6f'],
] as const
