import type { MeasurementFormatter } from '../../utils/units'

export interface MetricRange {
  readonly from: number
  readonly to: number
}

/** A comma is a point where people write so. Anything else that isn't a number isn't one here either. */
export function readNumber(text: string): number {
  const digits = text.trim().replace(',', '.').replace('−', '-')
  return /^-?(\d+\.?\d*|\.\d+)$/.test(digits) ? Number(digits) : Number.NaN
}

export const withOtherSign = (text: string): string => (/^\s*[-−]/.test(text) ? text.replace(/[-−]/, '') : `-${text}`)

/** Bounds are told with all their digits, but what lies within the whole numbers around them may be entered. */
export function rangeFault(
  { from, to }: MetricRange,
  bounds: MetricRange,
): 'noNumber' | 'outside' | 'order' | undefined {
  if (Number.isNaN(from) || Number.isNaN(to)) return 'noNumber'
  const isInside = (value: number) => value >= Math.floor(bounds.from) && value <= Math.ceil(bounds.to)
  if (!isInside(from) || !isInside(to)) return 'outside'
  return from > to ? 'order' : undefined
}

/** What the user entered, as it is stored. Whatever the units round to, it stays within the bounds. */
export function storedRange(
  entered: MetricRange,
  former: MetricRange,
  bounds: MetricRange,
  formatter: MeasurementFormatter,
): MetricRange {
  const stored = (shown: number, before: number, atEnd: number) => {
    // The end of the scale is the end, also where the user's unit writes it with fewer digits.
    if (shown === formatter.toDisplayUnit(atEnd)) return atEnd
    return Math.min(bounds.to, Math.max(bounds.from, formatter.storedValue(shown, before)))
  }
  return { from: stored(entered.from, former.from, bounds.from), to: stored(entered.to, former.to, bounds.to) }
}
