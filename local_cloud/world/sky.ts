import { getTimes } from 'suncalc'
import { dayMs, hourMs, instantAt, isoIn, moonPhaseAt, wallClock } from './clock'
import { moonPhases, weatherAt } from './media_json'

const round = (value: number, digits = 0) => Number(value.toFixed(digits))
const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** Returns the temperature in °F without the warmth of the sun. It changes with the season and from day to day. */
function coldestAt(at: number): number {
  const yearPart = (((at / dayMs - 10) % 365.25) / 365.25) * 2 * Math.PI
  const variation = 5 * Math.sin(at / dayMs / 1.3) + 3 * Math.sin(at / dayMs / 2.9)
  return 56 - 18 * Math.cos(yearPart) + variation
}

const sunWarmth = 17

/**
 * Returns the simulated weather at any time, past or future, in the units of the weather service. The measurements of
 * weather stations are also based on this weather.
 */
export function skyAt(at: number, zone: string) {
  const { wind, windDirection, pressure, pressureTendency } = weatherAt(at)
  const hour = (wallClock(at, zone) % dayMs) / hourMs
  const sun = Math.max(0, Math.sin(((hour - 6.5) / 12) * Math.PI))
  // Keeps the temperature within the range that the forecast reports for the whole day.
  const lowest = coldestAt(at + (12 - hour) * hourMs)
  const highest = lowest + sunWarmth
  const temperature = clamp(coldestAt(at) + sun * sunWarmth, lowest, highest)
  const cloud = round(clamp(45 + (29.95 - pressure) * 170, 4, 100))
  const chance = round(clamp((cloud - 48) * 1.8, 0, 95))
  const isFreezing = temperature < 33
  const rainIn = chance > 60 ? round((chance - 60) / 400, 2) : 0
  const isNight = sun === 0
  const [icon, summary] =
    chance > 85
      ? ['tstorm', 'Thunderstorms']
      : chance > 60
        ? isFreezing
          ? ['snow', 'Snow']
          : ['rain', 'Rain']
        : cloud > 65
          ? ['mcloudy', 'Mostly cloudy']
          : cloud > 35
            ? ['pcloudy', 'Partly cloudy']
            : [isNight ? 'clear' : 'sunny', 'Clear']
  return {
    wind,
    gust: round(wind * 1.6, 1),
    windDirection,
    pressure,
    pressureTendency,
    temperature: round(temperature, 1),
    highest: round(highest, 1),
    lowest: round(lowest, 1),
    humidity: round(88 - sun * 40),
    sun,
    uvi: round(sun * 4, 1),
    cloud,
    chance,
    rainIn,
    snowIn: isFreezing ? rainIn * 10 : 0,
    icon: `${icon}.png`,
    summary,
  }
}

const points = 'N NNE NE ENE E ESE SE SSE S SSW SW WSW W WNW NW NNW'.split(' ')
export const compassPoint = (degrees: number) => points[Math.round(degrees / 22.5) % 16]

export interface Place {
  readonly lat: number
  readonly lon: number
  readonly zone: string
}

/** Returns sunrise and sunset of a day at a place. Undefined if the sun doesn't rise or set there. */
export function sunTimesAt(at: number, { lat, lon, zone }: Place) {
  const wall = wallClock(at, zone)
  const noon = instantAt(wall - (wall % dayMs) + dayMs / 2, zone)
  const { sunrise, sunset } = getTimes(new Date(noon), lat, lon)
  return { sunrise: sunrise?.getTime(), sunset: sunset?.getTime() }
}

/** Returns the data about sun and moon for a day, in the local time of the place. */
export function sunAndMoonAt(at: number, place: Place) {
  const { zone } = place
  const wall = wallClock(at, zone)
  const midnight = wall - (wall % dayMs)
  const { sunrise, sunset } = sunTimesAt(at, place)
  const time = (hour: number) => isoIn(zone, instantAt(midnight + (((hour % 24) + 24) % 24) * hourMs, zone))
  const phase = moonPhaseAt(at)
  const overhead = 12 + phase * 3
  const words = (moonPhases[phase] ?? '').replace(/(?<=[a-z])(?=[A-Z])/, ' ')
  return {
    sunrise: sunrise && isoIn(zone, sunrise),
    sunset: sunset && isoIn(zone, sunset),
    moonrise: time(overhead - 6.2),
    moonset: time(overhead + 6.2),
    moonOverhead: time(overhead),
    moonUnderfoot: time(overhead + 12.4),
    moonPhase: words,
    moonIllumination: round((1 - Math.cos((phase / 8) * 2 * Math.PI)) * 50),
    moonAge: round(phase * 3.69, 1),
    peakActivity: {
      amMinorL: time(6),
      amMinorU: time(7),
      pmMinorL: time(17),
      pmMinorU: time(18),
      amMajorL: time(9),
      amMajorU: time(11),
      pmMajorL: time(21),
      pmMajorU: time(23),
    },
  }
}
