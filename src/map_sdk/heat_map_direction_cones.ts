/** A direction in which a camera takes photos, shown as a cone on the heat map. */
export interface HeatMapConeModel {
  /** Direction in degrees clockwise from north. */
  readonly angle: number
  /** Number of photos in this direction. */
  readonly value: number
  /**
   * This direction's number of photos, divided by the camera's highest number for any direction. Rounded up to one of
   * a few values.
   */
  readonly ratio: number
  readonly size: number
}

const steps = [0.12, 0.25, 0.32, 0.41, 0.54, 0.67, 0.8, 1]

/** Rounds a number between 0 and 1 up to the next value in `steps`. Returns 0.1 for 0. */
function coneRatio(share: number): number {
  if (!(share > 0)) return 0.1
  return steps.find(step => step >= share) ?? 1
}

const coneSize = (ratio: number): number => Math.round((ratio * 0.7 + 0.3) * 1000) / 1000

/**
 * Calculates how large to draw the cones that show how many photos a camera has taken in each direction. A single
 * cone is drawn small, since there is nothing to compare it with.
 */
export function scaleCones(cones: readonly Pick<HeatMapConeModel, 'angle' | 'value'>[]): HeatMapConeModel[] {
  const strongest = cones.reduce((most, { value }) => Math.max(most, value), 0)
  return cones.map(({ angle, value }) => {
    if (cones.length === 1 && value === 0) return { angle, value, ratio: 0.1, size: 0 }
    const ratio = coneRatio(cones.length === 1 ? 0.1 : value / strongest)
    return { angle, value, ratio, size: coneSize(ratio) }
  })
}
