import type { MeasurementUnit } from '../models/display_options'
import { dateAndMeasurementTexts } from './format_texts'

/** How to write a unit. This only makes a difference for inches of rain and for inches of mercury. */
type UnitStyle = 'defaultStyle' | 'title' | 'symbolWithNoSpace' | 'none'

/**
 * Formats values of one quantity, such as temperature. The values are stored in a fixed unit and shown in the unit that
 * the user has chosen.
 */
export abstract class MeasurementFormatter {
  constructor(readonly unit: MeasurementUnit) {}

  abstract unitLabel(style?: UnitStyle): string
  abstract toDisplayUnit(stored: number): number
  abstract fromDisplayUnit(shown: number): number
  abstract formatNumber(shown: number): string

  /** "10.5 °C" */
  format(stored: number, style?: UnitStyle): string {
    return this.formatShown(this.toDisplayUnit(stored), style)
  }

  /** Formats a value that is already in the user's unit, as in charts. */
  formatShown(shown: number, style?: UnitStyle): string {
    return this.withUnit(this.formatNumber(shown), style)
  }

  /** "10 - 20 °C", or "10 °C - 20 °C" if `unitOnce` is false. */
  formatRange(from: number, to: number, unitOnce = true): string {
    const [low, high] = [from, to].map(each => this.formatNumber(this.toDisplayUnit(each)))
    return unitOnce ? this.withUnit(`${low} - ${high}`) : `${this.withUnit(`${low}`)} - ${this.withUnit(`${high}`)}`
  }

  protected withUnit(number: string, style?: UnitStyle): string {
    const label = this.unitLabel(style)
    return label === dateAndMeasurementTexts.inchSymbol ? `${number}${label}` : `${number} ${label}`.trimEnd()
  }
}

/** Formats temperatures, which are stored in degrees Fahrenheit. */
export class TemperatureFormatter extends MeasurementFormatter {
  constructor(
    unit: MeasurementUnit,
    private readonly hasSpace = true,
  ) {
    super(unit)
  }

  unitLabel(): string {
    return this.unit === 'metric' ? dateAndMeasurementTexts.celsius : dateAndMeasurementTexts.fahrenheit
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? truncateToPlaces(1, (stored - 32) / 1.8) : stored
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? (shown * 9) / 5 + 32 : shown
  }
  formatNumber(shown: number): string {
    return String(roundToPlaces(1, shown))
  }
  protected override withUnit(number: string): string {
    return `${number}${this.hasSpace ? ' ' : ''}${this.unitLabel()}`
  }
}

const millibarsInInchHg = 33.8639

/** Formats air pressure, which is stored in inches of mercury. */
export class PressureFormatter extends MeasurementFormatter {
  constructor(
    unit: MeasurementUnit,
    private readonly imperialDigits = 1,
  ) {
    super(unit)
  }

  unitLabel(style?: UnitStyle): string {
    if (this.unit === 'metric') return dateAndMeasurementTexts.mbar
    if (style === 'none') return ''
    return style === 'symbolWithNoSpace' ? dateAndMeasurementTexts.inchSymbol : dateAndMeasurementTexts.inchHg
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric'
      ? truncateToPlaces(0, stored * millibarsInInchHg)
      : truncateToPlaces(this.imperialDigits, stored)
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? shown / millibarsInInchHg : shown
  }
  formatNumber(shown: number): string {
    return shown.toFixed(this.unit === 'metric' ? 0 : this.imperialDigits)
  }
}

const metersInSecondPerMph = 0.44704

/**
 * Formats wind speeds, which are stored in miles per hour, or in meters per second for the user's own weather stations.
 */
export class WindFormatter extends MeasurementFormatter {
  constructor(
    unit: MeasurementUnit,
    readonly baseUnit: MeasurementUnit = 'imperial',
  ) {
    super(unit)
  }

  unitLabel(): string {
    return this.unit === 'metric' ? dateAndMeasurementTexts.metersInSecond : dateAndMeasurementTexts.milesInHour
  }
  /** Rounds to whole numbers, except below 1, so that a light wind isn't shown as 0. */
  toDisplayUnit(stored: number): number {
    const speed = convertWind(stored, this.baseUnit, this.unit)
    return roundToPlaces(speed > 0 && speed < 1 ? 1 : 0, speed)
  }
  fromDisplayUnit(shown: number): number {
    return convertWind(shown, this.unit, this.baseUnit)
  }
  formatNumber(shown: number): string {
    return String(shown)
  }
}

function convertWind(speed: number, from: MeasurementUnit, to: MeasurementUnit): number {
  if (from === to) return speed
  return to === 'metric' ? speed * metersInSecondPerMph : speed / metersInSecondPerMph
}

const metersInYard = 0.9144

/** Formats distances on the ground, which are stored in yards. */
export class DistanceYdAndMetersFormatter extends MeasurementFormatter {
  unitLabel(): string {
    return this.unit === 'metric' ? dateAndMeasurementTexts.meter : dateAndMeasurementTexts.yard
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? roundToPlaces(0, stored * metersInYard) : stored
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? shown / metersInYard : shown
  }
  formatNumber(shown: number): string {
    return shown.toFixed(0)
  }
}

const kilometersInMile = 1.6093435

/** Formats long distances, which are stored in miles. */
export class DistanceMiAndKmFormatter extends MeasurementFormatter {
  unitLabel(): string {
    return this.unit === 'metric' ? dateAndMeasurementTexts.km : dateAndMeasurementTexts.mi
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? roundToPlaces(2, stored * kilometersInMile) : stored
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? shown / kilometersInMile : shown
  }
  formatNumber(shown: number): string {
    return shown.toFixed(2)
  }
}

const millimetersInInch = 25.4
const inchesInMillimeter = 0.0393701

/** Formats short lengths, which are stored in inches by default. */
export class DistanceInchAndMmFormatter extends MeasurementFormatter {
  constructor(
    unit: MeasurementUnit,
    readonly sourceUnit: MeasurementUnit = 'imperial',
  ) {
    super(unit)
  }

  unitLabel(): string {
    return this.unit === 'metric' ? dateAndMeasurementTexts.mm : dateAndMeasurementTexts.inchSymbol
  }
  toDisplayUnit(stored: number): number {
    return this.unit === this.sourceUnit ? stored : roundToPlaces(1, stored * this.#factor)
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === this.sourceUnit ? shown : shown / this.#factor
  }
  formatNumber(shown: number): string {
    return String(roundToPlaces(2, shown))
  }

  get #factor(): number {
    return this.unit === 'metric' ? millimetersInInch : inchesInMillimeter
  }
}

/** Formats amounts of rain, which are stored in millimeters. */
export class RainfallInchAndMmFormatter extends MeasurementFormatter {
  unitLabel(style?: UnitStyle): string {
    if (this.unit === 'metric') return dateAndMeasurementTexts.mm
    return style === 'title' ? dateAndMeasurementTexts.inch : dateAndMeasurementTexts.inchSymbol
  }
  toDisplayUnit(stored: number): number {
    return this.unit === 'metric' ? stored : roundToPlaces(2, stored * inchesInMillimeter)
  }
  fromDisplayUnit(shown: number): number {
    return this.unit === 'metric' ? shown : shown / inchesInMillimeter
  }
  formatNumber(shown: number): string {
    return shown.toFixed(this.unit === 'metric' ? 1 : 2)
  }
}

/** Formats amounts of feed. They are in pounds for all users, even those who have chosen metric units. */
export class FeedFormatter extends MeasurementFormatter {
  unitLabel(): string {
    return dateAndMeasurementTexts.pounds
  }
  toDisplayUnit(stored: number): number {
    return stored
  }
  fromDisplayUnit(shown: number): number {
    return shown
  }
  formatNumber(shown: number): string {
    return String(roundToPlaces(1, shown))
  }
}

function roundToPlaces(places: number, value: number): number {
  return Number(value.toFixed(places))
}

/**
 * Truncates to some decimals. Removes floating-point errors first: otherwise 33.8 °F, exactly 1 °C, would become 0.9
 * °C.
 */
export function truncateToPlaces(places: number, value: number): number {
  const scale = 10 ** places
  return Math.trunc(Number((value * scale).toPrecision(12))) / scale
}
