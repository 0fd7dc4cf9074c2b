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

/**
 * Converts the entered range to the stored unit. Photos show rounded values, so the result includes all values that are
 * shown as one of the entered limits: "5 m/s" stands for 10.1 to 12.3 mph. It stays within `bounds`.
 */
export function convertRangeToStoredUnit(
  entered: MetricRange,
  bounds: MetricRange,
  formatter: MeasurementFormatter,
): MetricRange {
  const getShownNumber = (stored: number) => Number(formatter.formatNumber(formatter.toDisplayUnit(stored)))
  // The user may have entered more decimals than photos show.
  const from = getShownNumber(formatter.fromDisplayUnit(entered.from))
  const to = getShownNumber(formatter.fromDisplayUnit(entered.to))
  return {
    from: findLastMatch(bounds.to, bounds.from, stored => getShownNumber(stored) >= from),
    to: findLastMatch(bounds.from, bounds.to, stored => getShownNumber(stored) <= to),
  }
}

/** Finds the last number on the way from `start` to `end` that matches. All numbers before it have to match as well. */
function findLastMatch(start: number, end: number, isMatch: (value: number) => boolean): number {
  if (isMatch(end)) return end
  let [match, mismatch] = [start, end]
  while (true) {
    const middle = (match + mismatch) / 2
    if (middle === match || middle === mismatch) return match
    if (isMatch(middle)) match = middle
    else mismatch = middle
  }
}
