export interface NumberRange {
  readonly min: number
  readonly max: number
  /** When only some numbers of the range can be had. */
  readonly values?: readonly number[] | undefined
}

export const numbersOf = ({ min, max, values }: NumberRange): readonly number[] =>
  values ?? Array.from({ length: max - min + 1 }, (_, index) => min + index)

/** A stored number may be one that can no longer be chosen. */
export function nearest(values: readonly number[], wanted: number): number {
  const distance = (each: number) => Math.abs(each - wanted)
  return values.reduce((best, each) => (distance(each) < distance(best) ? each : best), values[0] ?? wanted)
}
