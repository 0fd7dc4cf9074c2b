/*
 * Finds the coordinates of a place in two steps: `suggestPlaces` returns IDs and names without
 * coordinates, then `getPlaceCoordinates` looks up the chosen ID. Pass the same `session` to both.
 * The schemas also reshape the responses, so callers don't see the service's own field names.
 */
import * as z from 'zod/mini'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { createLenientListSchema, createOptionalSchema } from '../../models/json_schemas'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { buildApiPath, defineApiCall } from '../api_call'

// Searches places by name with the maps service. All requests of one search page share a session token.

const host = { baseUrl: () => appBuildTimeSettings.mapHosts.maps }
/**
 * Read once when the module loads, unlike the base URL in `host`. It has the query parameter's
 * name so that the shorthand property works.
 */
const access_token = appBuildTimeSettings.mapBoxAccessToken
const types = 'region,district,postcode,locality,neighborhood,address,poi,street,country,place'
const idleTimeoutMs = 30_000

export type PlaceSuggestion = z.infer<typeof PlaceSuggestion>
/**
 * A place without `place_formatted` gets an empty `where`, so callers needn't handle undefined.
 */
const PlaceSuggestion = z.pipe(
  z.object({ name: z.string(), place_formatted: createOptionalSchema(z.string()), mapbox_id: z.string() }),
  z.transform(({ name, place_formatted: where = '', mapbox_id: id }) => ({ id, name, where })),
)

/** Suggestions, nearest first. */
export const suggestPlaces = (text: string, session: string, near: LocationCoordinates) =>
  defineApiCall('GET', '/search/searchbox/v1/suggest', {
    host,
    idleTimeoutMs,
    query: {
      q: text,
      access_token,
      session_token: session,
      limit: 5,
      language: 'en',
      proximity: `${near.lon},${near.lat}`,
      types,
    },
    responseSchema: z.pipe(
      z.object({ suggestions: createLenientListSchema(PlaceSuggestion, 'place') }),
      z.transform(({ suggestions }) => suggestions),
    ),
  })

const Feature = z.object({ geometry: z.object({ coordinates: z.tuple([z.number(), z.number()], z.number()) }) })

/**
 * The tuple demands at least one feature, so an empty list fails validation instead of giving
 * undefined coordinates. Further features are ignored.
 */
export const getPlaceCoordinates = (id: string, session: string) =>
  defineApiCall('GET', buildApiPath`/search/searchbox/v1/retrieve/${id}`, {
    host,
    idleTimeoutMs,
    query: { access_token, session_token: session },
    responseSchema: z.pipe(
      z.object({ features: z.tuple([Feature], Feature) }),
      z.transform(({ features: [{ geometry }] }): LocationCoordinates => {
        // Longitude comes first: `[13.4, 52.5]` becomes `{ lon: 13.4, lat: 52.5 }`.
        const [lon, lat] = geometry.coordinates
        return { lon, lat }
      }),
    ),
  })
