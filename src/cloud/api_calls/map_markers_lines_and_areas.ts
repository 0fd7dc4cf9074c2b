import * as z from 'zod/mini'
import { createLenientListSchema, createListResponseSchema, createOptionalSchema } from '../../models/json_schemas'
import {
  allMapObjectsFilter,
  MapObjectCategoryModel,
  type MapObjectsFilter,
} from '../../models/map_objects/map_object_categories'
import { MapShape, ShapeSoilData, serializeMapShape } from '../../models/map_objects/map_shape'
import { MarkerModel, serializeMarker } from '../../models/map_objects/marker_model'
import { MarkerImageModel } from '../../models/map_objects/marker_photo_model'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { type ApiCallSender, buildApiPath, defineApiCall } from '../api_call'

// Markers, lines and areas are all identified by a "marker ID". Each change to an object gives it a new ID.

const base = '/api/v1/marker-management'

const MapObjects = z.object({
  markers: createLenientListSchema(MarkerModel, 'marker'),
  mapTools: createLenientListSchema(MapShape, 'map tool'),
})
export type MarkersAndMapShapes = z.infer<typeof MapObjects>

const instantOf = (wall: string | undefined): string | null =>
  wall ? Temporal.PlainDateTime.from(wall).toZonedDateTime(Temporal.Now.timeZoneId()).toInstant().toString() : null

export const filterMapObjects = ({ categories, from, to }: MapObjectsFilter) =>
  defineApiCall('POST', `${base}/category/filter`, {
    // Include the last minute up to its end. Otherwise, objects that were created in the current minute would be
    // missing.
    body: { Categories: categories, DateFrom: instantOf(from), DateTo: instantOf(to && `${to}:59.999`) },
    isReadOnly: true,
    responseSchema: MapObjects,
  })

export const getMapObjectCategories = () =>
  defineApiCall('GET', `${base}/categories`, {
    responseSchema: createListResponseSchema(MapObjectCategoryModel, 'map object category'),
  })

const Stats = z.object({ oldestMarker: createOptionalSchema(z.object({ createdDateTime: z.string() })) })

export const getMapObjectsStats = () => defineApiCall('GET', `${base}/stat`, { responseSchema: Stats })

/** Loads a marker with all its details. Pass `ownerId` if it belongs to another user, who has shared its link. */
export const getMarker = (markerId: string, ownerId?: number) =>
  defineApiCall('GET', buildApiPath`/api/v1/marker-management/marker/${markerId}`, {
    query: { ownerId },
    responseSchema: MarkerModel,
  })

type Matcher<T> = (listed: T) => boolean

const isListed = (kind: 'markers' | 'mapTools', matches: (listed: never) => boolean) => async (ask: ApiCallSender) =>
  (await ask(filterMapObjects(allMapObjectsFilter)))[kind].some(matches as Matcher<unknown>)

/**
 * Creates a marker. If the response is lost, checks with `matches` whether the list of markers now contains it. If so,
 * resolves to undefined, because the check doesn't return the marker's new ID.
 */
export const createMarker = (marker: MarkerModel, matches: Matcher<MarkerModel>) =>
  defineApiCall('POST', `${base}/marker`, {
    body: { markerId: null, ...serializeMarker(marker) },
    responseSchema: createOptionalSchema(MarkerModel),
    ifOutcomeUnknown: isListed('markers', matches),
  })

/** Response to a change of a map object: its new ID. */
const NewId = createOptionalSchema(z.object({ markerId: z.string() }))

/**
 * The server's response if it receives the same change of a map object twice. The first request has given the object a
 * new ID, so the server doesn't find the old ID anymore.
 */
const idHasChanged = [404] as const

export const updateMarker = (marker: MarkerModel, matches: Matcher<MarkerModel>) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/marker-management/marker/${marker.markerId}`, {
    body: serializeMarker(marker),
    responseSchema: NewId,
    ifOutcomeUnknown: async ask => {
      const listed = (await ask(filterMapObjects(allMapObjectsFilter))).markers.find(matches)
      if (!listed || !marker.rainStationInfo) return listed !== undefined
      // The list of markers doesn't include the period of the rainfall chart. So load the marker itself to find out
      // whether the new period was saved.
      const { rainStationInfo } = await ask(getMarker(listed.markerId))
      return isDeepEqual(rainStationInfo, marker.rainStationInfo)
    },
    alreadyAppliedCodes: idHasChanged,
  })

/**
 * Deletes a marker, line or area. If the response is lost, `stillExists` checks whether the object is still there. It
 * may have a new ID if another phone has changed it.
 */
export const deleteMapObject = (markerId: string, stillExists: (all: MarkersAndMapShapes) => boolean) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/marker-management/marker/${markerId}`, {
    ifOutcomeUnknown: async ask => !stillExists(await ask(filterMapObjects(allMapObjectsFilter))),
    alreadyAppliedCodes: [404],
  })

/** Makes the object visible to everybody who has its link. */
export const shareMapObject = (markerId: string) =>
  defineApiCall('POST', buildApiPath`/api/v1/marker-management/share/${markerId}`, { ifOutcomeUnknown: 'repeat' })

/** Longer than the default timeout, since large photos take a while on a slow connection. */
const uploadMs = 300_000

const upload = (form: FormData) =>
  defineApiCall('POST', `${base}/upload-images`, {
    body: form,
    idleTimeoutMs: uploadMs,
    ifOutcomeUnknown: 'repeat',
    responseSchema: createListResponseSchema(MarkerImageModel, 'marker photo'),
  })

export function uploadMarkerImage(photo: File, markerId?: string) {
  const form = new FormData()
  form.append('Files', photo, photo.name)
  if (markerId !== undefined) form.append('MarkerId', markerId)
  return upload(form)
}

interface SharedImages {
  readonly from: string
  readonly ownerId: number
  readonly to: string
  readonly imageIds: readonly string[]
}

/** Copies photos of another user's marker to the user's own marker. */
export function uploadSharedMarkerImages({ from, ownerId, to, imageIds }: SharedImages) {
  const form = new FormData()
  form.append('MarkerId', to)
  form.append('SharedMarkerId', from)
  form.append('OwnerUserId', String(ownerId))
  for (const id of imageIds) form.append('ImageInfo', id)
  return upload(form)
}

export const getMapLineOrArea = (markerId: string, ownerId?: number) =>
  defineApiCall('GET', buildApiPath`/api/v1/marker-management/maptool/${markerId}`, {
    query: { ownerId },
    responseSchema: MapShape,
  })

export const createMapTool = (tool: MapShape, matches: Matcher<MapShape>) =>
  defineApiCall('POST', `${base}/maptool`, {
    body: { markerId: null, ...serializeMapShape(tool) },
    responseSchema: createOptionalSchema(MapShape),
    ifOutcomeUnknown: isListed('mapTools', matches),
  })

export const updateMapTool = (tool: MapShape, matches: Matcher<MapShape>) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/marker-management/maptool/${tool.markerId}`, {
    body: serializeMapShape(tool),
    responseSchema: NewId,
    ifOutcomeUnknown: isListed('mapTools', matches),
    alreadyAppliedCodes: idHasChanged,
  })

/**
 * Loads the soils of an area. Unlike other requests, this one takes only the number of an ID such as "MapTools_1001".
 */
export const getMapToolSoilData = (markerId: string) =>
  defineApiCall('POST', buildApiPath`/api/v1/marker-management/maptool/soildata/${markerId.replace('MapTools_', '')}`, {
    isReadOnly: true,
    responseSchema: ShapeSoilData,
  })
