/** One direction in which a camera has seen something. */
export interface HeatMapConeModel {
  /** Degrees clockwise from north. */
  readonly angle: number
  /** How often. */
  readonly value: number
  /** Its share of the camera's strongest direction, in steps. */
  readonly ratio: number
  readonly size: number
}

const steps = [0.12, 0.25, 0.32, 0.41, 0.54, 0.67, 0.8, 1]

/** A share, rounded up to the next of a few steps. */
function coneRatio(share: number): number {
  if (!(share > 0)) return 0.1
  return steps.find(step => step >= share) ?? 1
}

const coneSize = (ratio: number): number => Math.round((ratio * 0.7 + 0.3) * 1000) / 1000

/** Gives a camera's cones their ratio and size. A lone cone has nothing to be compared with. */
export function scaleCones(cones: readonly Pick<HeatMapConeModel, 'angle' | 'value'>[]): HeatMapConeModel[] {
  const strongest = cones.reduce((most, { value }) => Math.max(most, value), 0)
  return cones.map(({ angle, value }) => {
    if (cones.length === 1 && value === 0) return { angle, value, ratio: 0.1, size: 0 }
    const ratio = coneRatio(cones.length === 1 ? 0.1 : value / strongest)
    return { angle, value, ratio, size: coneSize(ratio) }
  })
}
