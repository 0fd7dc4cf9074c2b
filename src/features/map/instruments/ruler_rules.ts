import type { MeasurementUnit } from '../../../models/display_options'
import { DistanceMiAndKmFormatter, DistanceYdAndMetersFormatter } from '../../../utils/units'

const metersInYard = 0.9144
const yardsInMile = 1760
const round = (value: number, places: number): number => Math.round(value * 10 ** places) / 10 ** places

/** Returns the labels of the ruler's long ticks, from bottom to top. `yards` is the distance between two of them. */
export function getMapRulerDistanceLabels(unit: MeasurementUnit, yards: number): readonly string[] {
  const [long, short, inLong] =
    unit === 'metric'
      ? [(yards * metersInYard) / 1000, yards * metersInYard, 1000]
      : [yards / yardsInMile, yards, yardsInMile]
  const isLong = long >= 1
  const step = isLong ? round(long, 2) : round(short, 0)
  return [1, 2, 3, 4].map(tick => {
    const distance = step * tick
    if (isLong) return longText(unit, distance)
    return distance < inLong ? shortText(unit, distance) : longText(unit, distance / inLong)
  })
}

/** Formats a distance in yards or meters. The formatter expects yards, so meters are converted first. */
function shortText(unit: MeasurementUnit, distance: number): string {
  const formatter = new DistanceYdAndMetersFormatter(unit)
  return formatter.format(formatter.fromDisplayUnit(distance))
}

function longText(unit: MeasurementUnit, distance: number): string {
  const formatter = new DistanceMiAndKmFormatter(unit)
  return formatter.format(formatter.fromDisplayUnit(distance))
}
