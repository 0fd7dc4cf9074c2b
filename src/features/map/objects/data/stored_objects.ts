import { parseObjectWithSchema } from '../../../../models/json_schemas'
import { MapShape, serializeMapShape } from '../../../../models/map_objects/map_shape'
import { MarkerModel, serializeMarker } from '../../../../models/map_objects/marker_model'

// The format in which markers, lines and areas are stored on the phone.

/**
 * Adds the photos' details to an object's JSON. This JSON was made for the server and only contains the photos' IDs.
 */
const withImages = <T extends { advancedInfo: object | null }>(
  json: T,
  { markerId, advancedInfo }: MarkerModel | MapShape,
) => ({
  ...json,
  markerId,
  advancedInfo: json.advancedInfo && { ...json.advancedInfo, imageInfo: advancedInfo?.imageInfo },
})

export const serializeMarkerForStorage = (marker: MarkerModel) => withImages(serializeMarker(marker), marker)
export const serializeMapShapeForStorage = (tool: MapShape) => withImages(serializeMapShape(tool), tool)
export const parseStoredMarker = (record: unknown) => parseObjectWithSchema(MarkerModel, record, 'stored marker')?.data
export const parseStoredMapShape = (record: unknown) => parseObjectWithSchema(MapShape, record, 'stored map tool')?.data
