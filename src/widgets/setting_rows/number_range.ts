export interface NumberRange {
  readonly min: number
  readonly max: number
  /** The valid numbers, if not all numbers of the range are valid. */
  readonly values?: readonly number[] | undefined
}

export const getValidNumbersInRange = ({ min, max, values }: NumberRange): readonly number[] =>
  values ?? Array.from({ length: max - min + 1 }, (_, index) => min + index)

/** Returns the valid number that is nearest to a stored one, which may no longer be valid. */
export function findNearestValidNumber(values: readonly number[], stored: number): number {
  const distance = (each: number) => Math.abs(each - stored)
  return values.reduce((best, each) => (distance(each) < distance(best) ? each : best), values[0] ?? stored)
}
