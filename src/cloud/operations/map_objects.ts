import * as z from 'zod/mini'
import { answeredList, listOf, optional } from '../../models/json'
import {
  allObjects,
  MapObjectCategoryModel,
  type MapObjectsFilter,
} from '../../models/map_objects/map_object_categories'
import { MapToolModel, mapToolToJson, ShapeSoilData } from '../../models/map_objects/map_tool_model'
import { MarkerImageModel, MarkerModel, markerToJson } from '../../models/map_objects/marker_model'
import { sameValue } from '../../utils/same_value'
import { type Ask, operation, path } from '../operation'

// Markers, lines and areas are all found by a "marker id", and get a new one with each change.

const base = '/api/v1/marker-management'

const MapObjects = z.object({ markers: listOf(MarkerModel, 'marker'), mapTools: listOf(MapToolModel, 'map tool') })
export type MapObjects = z.infer<typeof MapObjects>

const instantOf = (wall: string | undefined): string | null =>
  wall ? Temporal.PlainDateTime.from(wall).toZonedDateTime(Temporal.Now.timeZoneId()).toInstant().toString() : null

export const filterMapObjects = ({ categories, from, to }: MapObjectsFilter) =>
  operation('POST', `${base}/category/filter`, {
    // The last minute counts as a whole: it may be the present one.
    body: { Categories: categories, DateFrom: instantOf(from), DateTo: instantOf(to && `${to}:59.999`) },
    isQuestion: true,
    answer: MapObjects,
  })

export const getMapObjectCategories = () =>
  operation('GET', `${base}/categories`, { answer: answeredList(MapObjectCategoryModel, 'map object category') })

const Stats = z.object({ oldestMarker: optional(z.object({ createdDateTime: z.string() })) })

export const getMapObjectsStats = () => operation('GET', `${base}/stat`, { answer: Stats })

/** `ownerId` is the user whose link led to it. */
export const getMarker = (markerId: string, ownerId?: number) =>
  operation('GET', path`/api/v1/marker-management/marker/${markerId}`, { query: { ownerId }, answer: MarkerModel })

type IsIt<T> = (listed: T) => boolean

const isListed = (kind: 'markers' | 'mapTools', isIt: (listed: never) => boolean) => async (ask: Ask) =>
  (await ask(filterMapObjects(allObjects)))[kind].some(isIt as IsIt<unknown>)

/** Gives nothing when the answer got lost: then the list has it, and `isIt` knows it there. */
export const createMarker = (marker: MarkerModel, isIt: IsIt<MarkerModel>) =>
  operation('POST', `${base}/marker`, {
    body: { markerId: null, ...markerToJson(marker) },
    answer: optional(MarkerModel),
    ifUnclear: isListed('markers', isIt),
  })

/** The id that holds from now on. */
const NewId = optional(z.object({ markerId: z.string() }))

/** When a change arrives twice, the first has given the object another id. */
const movedOn = ['MarkerNotFound']

export const updateMarker = (marker: MarkerModel, isIt: IsIt<MarkerModel>) =>
  operation('PATCH', path`/api/v1/marker-management/marker/${marker.markerId}`, {
    body: markerToJson(marker),
    answer: NewId,
    ifUnclear: async ask => {
      const listed = (await ask(filterMapObjects(allObjects))).markers.find(isIt)
      if (!listed || !marker.rainStationInfo) return listed !== undefined
      // Lists don't tell the days of rain.
      const { rainStationInfo } = await ask(getMarker(listed.markerId))
      return sameValue(rainStationInfo, marker.rainStationInfo)
    },
    doneAlready: movedOn,
  })

/** For lines and areas as well. `isLeft` finds it among all, also when another phone's change has given it another id. */
export const deleteMapObject = (markerId: string, isLeft: (all: MapObjects) => boolean) =>
  operation('DELETE', path`/api/v1/marker-management/marker/${markerId}`, {
    ifUnclear: async ask => !isLeft(await ask(filterMapObjects(allObjects))),
    doneAlready: ['MarkerNotFound'],
  })

/** Lets everybody who has the link see it. */
export const shareMapObject = (markerId: string) =>
  operation('POST', path`/api/v1/marker-management/share/${markerId}`, { ifUnclear: 'repeat' })

/** Photos are large, and lines outdoors slow. */
const uploadMs = 300_000

const upload = (form: FormData) =>
  operation('POST', `${base}/upload-images`, {
    body: form,
    timeoutMs: uploadMs,
    ifUnclear: 'repeat',
    answer: answeredList(MarkerImageModel, 'marker photo'),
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

/** Copies the photos of another user's marker to one's own. */
export function uploadSharedMarkerImages({ from, ownerId, to, imageIds }: SharedImages) {
  const form = new FormData()
  form.append('MarkerId', to)
  form.append('SharedMarkerId', from)
  form.append('OwnerUserId', String(ownerId))
  for (const id of imageIds) form.append('ImageInfo', id)
  return upload(form)
}

export const getMapTool = (markerId: string, ownerId?: number) =>
  operation('GET', path`/api/v1/marker-management/maptool/${markerId}`, { query: { ownerId }, answer: MapToolModel })

export const createMapTool = (tool: MapToolModel, isIt: IsIt<MapToolModel>) =>
  operation('POST', `${base}/maptool`, {
    body: { markerId: null, ...mapToolToJson(tool) },
    answer: optional(MapToolModel),
    ifUnclear: isListed('mapTools', isIt),
  })

export const updateMapTool = (tool: MapToolModel, isIt: IsIt<MapToolModel>) =>
  operation('PATCH', path`/api/v1/marker-management/maptool/${tool.markerId}`, {
    body: mapToolToJson(tool),
    answer: NewId,
    ifUnclear: isListed('mapTools', isIt),
    doneAlready: movedOn,
  })

export const getMapToolSoilData = (markerId: string) =>
  operation('POST', path`/api/v1/marker-management/maptool/soildata/${markerId}`, {
    isQuestion: true,
    answer: ShapeSoilData,
  })
