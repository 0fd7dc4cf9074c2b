import type { MeasurementFormatter } from '../../utils/units'

export interface MetricRange {
  readonly from: number
  readonly to: number
}

/** Parses a number that the user has typed, also with a decimal comma. NaN if it's invalid. */
export function parseTypedNumber(text: string): number {
  const digits = text.trim().replace(',', '.').replace('−', '-')
  return /^-?(\d+\.?\d*|\.\d+)$/.test(digits) ? Number(digits) : Number.NaN
}

export const toggleMinusSign = (text: string): string => (/^\s*[-−]/.test(text) ? text.replace(/[-−]/, '') : `-${text}`)

/**
 * Checks the range that the user has entered. The bounds are rounded outwards to whole numbers: if the maximum is 49.2,
 * the user can also enter 50.
 */
export function getRangeInputError(
  { from, to }: MetricRange,
  bounds: MetricRange,
): 'noNumber' | 'outside' | 'order' | undefined {
  if (Number.isNaN(from) || Number.isNaN(to)) return 'noNumber'
  const isInside = (value: number) => value >= Math.floor(bounds.from) && value <= Math.ceil(bounds.to)
  if (!isInside(from) || !isInside(to)) return 'outside'
  return from > to ? 'order' : undefined
}

/** Converts the entered range to the stored unit. The result stays within `bounds` despite rounding. */
export function convertRangeToStoredUnit(
  entered: MetricRange,
  previous: MetricRange,
  bounds: MetricRange,
  formatter: MeasurementFormatter,
): MetricRange {
  const stored = (shown: number, before: number, atEnd: number) => {
    // The user sees rounded limits. If the entered number is such a rounded limit, use the exact limit.
    if (shown === formatter.toDisplayUnit(atEnd)) return atEnd
    return Math.min(bounds.to, Math.max(bounds.from, formatter.storedValue(shown, before)))
  }
  return { from: stored(entered.from, previous.from, bounds.from), to: stored(entered.to, previous.to, bounds.to) }
}
