import { defineTexts } from '../../kernel/texts'
import type { WindDirection } from './wind_direction'

interface CompassText {
  readonly long: string
  readonly short: string
}

export const compassDirectionTexts = defineTexts({
  north: { long: 'North', short: 'N' },
  northNorthEast: { long: 'North-northeast', short: 'NNE' },
  northeast: { long: 'Northeast', short: 'NE' },
  eastNorthEast: { long: 'East-northeast', short: 'ENE' },
  east: { long: 'East', short: 'E' },
  eastSouthEast: { long: 'East-southeast', short: 'ESE' },
  southeast: { long: 'Southeast', short: 'SE' },
  southSouthEast: { long: 'South-southeast', short: 'SSE' },
  south: { long: 'South', short: 'S' },
  southSouthWest: { long: 'South-southwest', short: 'SSW' },
  southwest: { long: 'Southwest', short: 'SW' },
  westSouthWest: { long: 'West-southwest', short: 'WSW' },
  west: { long: 'West', short: 'W' },
  westNorthWest: { long: 'West-northwest', short: 'WNW' },
  northwest: { long: 'Northwest', short: 'NW' },
  northNorthWest: { long: 'North-northwest', short: 'NNW' },
}) satisfies Readonly<Record<WindDirection, CompassText>>
