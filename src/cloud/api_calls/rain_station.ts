import * as z from 'zod/mini'
import { createOptionalSchema } from '../../models/json_schemas'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { defineApiCall } from '../api_call'

const inches = createOptionalSchema(z.number())

/** Rainfall at a place, in inches: past amounts, forecasts and averages. */
export type RainStationResponseModel = z.infer<typeof RainStationResponseModel>
const RainStationResponseModel = z.object({
  last24h: inches,
  next72h: inches,
  yearToDate: inches,
  /** Rain on the past days of the requested range, and the forecast for its future days. */
  rangePast: inches,
  rangeFuture: inches,
  /** Average rainfall of ten years for the days of the requested range. */
  tenYearAverage: inches,
  thirtyYearAverage: inches,
})

export interface RainQuery {
  readonly point: LocationCoordinates
  readonly start: Temporal.PlainDate
  readonly end: Temporal.PlainDate
}

const midnightOf = (day: Temporal.PlainDate) => `${day}T00:00:00.000`

export const getRainStation = ({ point, start, end }: RainQuery) =>
  defineApiCall('POST', '/api/v1/marker-management/rainstation', {
    isReadOnly: true,
    body: { Latitude: point.lat, Longitude: point.lon, StartDate: midnightOf(start), EndDate: midnightOf(end) },
    responseSchema: RainStationResponseModel,
  })
