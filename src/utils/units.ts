import type { MeasurementUnit } from '../models/view_choices'
import { formatTexts } from './format_texts'

/** Shows values of one kind, which are always stored in the same unit, in the unit that the user chose. */
export abstract class MeasurementFormatter {
  constructor(readonly unit: MeasurementUnit) {}

  abstract readonly unitLabel: string
  abstract toDisplayUnit(stored: number): number
  abstract fromDisplayUnit(shown: number): number
  protected abstract formatNumber(shown: number): string

  /** "10.5 °C" */
  format(stored: number): string {
    return `${this.formatNumber(this.toDisplayUnit(stored))} ${this.unitLabel}`
  }
}

/** Stored in degrees Fahrenheit. */
export class TemperatureFormatter extends MeasurementFormatter {
  get unitLabel(): string {
    return this.unit === 'metric' ? formatTexts.celsius : formatTexts.fahrenheit
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? truncateToPlaces(1, (stored - 32) / 1.8) : stored
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? (shown * 9) / 5 + 32 : shown
  }
  protected formatNumber(shown: number): string {
    return String(roundToPlaces(1, shown))
  }
}

const millibarsInInchHg = 33.8639

/** Stored in inches of mercury. */
export class PressureFormatter extends MeasurementFormatter {
  get unitLabel(): string {
    return this.unit === 'metric' ? formatTexts.mbar : formatTexts.inchHg
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? truncateToPlaces(0, stored * millibarsInInchHg) : truncateToPlaces(1, stored)
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? shown / millibarsInInchHg : shown
  }
  protected formatNumber(shown: number): string {
    return shown.toFixed(this.unit === 'metric' ? 0 : 1)
  }
}

const metersInSecondPerMph = 0.44704

/** Stored in miles per hour; those of the user's own weather stations in metres per second. */
export class WindFormatter extends MeasurementFormatter {
  constructor(
    unit: MeasurementUnit,
    readonly baseUnit: MeasurementUnit = 'imperial',
  ) {
    super(unit)
  }

  get unitLabel(): string {
    return this.unit === 'metric' ? formatTexts.metersInSecond : formatTexts.milesInHour
  }
  /** Whole numbers, but a light air is not called a calm. */
  toDisplayUnit(stored: number): number {
    const places = stored > 0 && stored < 1 ? 1 : 0
    return roundToPlaces(places, convertWind(stored, this.baseUnit, this.unit))
  }
  fromDisplayUnit(shown: number): number {
    return convertWind(shown, this.unit, this.baseUnit)
  }
  protected formatNumber(shown: number): string {
    return String(shown)
  }
}

function convertWind(speed: number, from: MeasurementUnit, to: MeasurementUnit): number {
  if (from === to) return speed
  return to === 'metric' ? speed * metersInSecondPerMph : speed / metersInSecondPerMph
}

const metersInYard = 0.9144

/** Distances on the ground, stored in yards. */
export class DistanceYdAndMetersFormatter extends MeasurementFormatter {
  get unitLabel(): string {
    return this.unit === 'metric' ? formatTexts.meter : formatTexts.yard
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? roundToPlaces(0, stored * metersInYard) : stored
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? shown / metersInYard : shown
  }
  protected formatNumber(shown: number): string {
    return shown.toFixed(0)
  }
}

const kilometersInMile = 1.6093435

/** Long distances, stored in miles. */
export class DistanceMiAndKmFormatter extends MeasurementFormatter {
  get unitLabel(): string {
    return this.unit === 'metric' ? formatTexts.km : formatTexts.mi
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? roundToPlaces(2, stored * kilometersInMile) : stored
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? shown / kilometersInMile : shown
  }
  protected formatNumber(shown: number): string {
    return shown.toFixed(2)
  }
}

function roundToPlaces(places: number, value: number): number {
  return Number(value.toFixed(places))
}

/** Cuts towards zero. What binary fractions add is wiped off first, or 33.8 °F, just 1 °C, would read 0.9 °C. */
function truncateToPlaces(places: number, value: number): number {
  const scale = 10 ** places
  return Math.trunc(Number((value * scale).toPrecision(12))) / scale
}
