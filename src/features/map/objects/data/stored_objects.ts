import { readRecord } from '../../../../models/json'
import { MapToolModel, mapToolToJson } from '../../../../models/map_objects/map_tool_model'
import { MarkerModel, markerToJson } from '../../../../models/map_objects/marker_model'

// The format in which markers, lines and areas are stored on the phone.

/** Adds all details of the photos: the JSON for the server only has their IDs. */
const withImages = <T extends { advancedInfo: object | null }>(
  json: T,
  { markerId, advancedInfo }: MarkerModel | MapToolModel,
) => ({
  ...json,
  markerId,
  advancedInfo: json.advancedInfo && { ...json.advancedInfo, imageInfo: advancedInfo?.imageInfo },
})

export const markerRecord = (marker: MarkerModel) => withImages(markerToJson(marker), marker)
export const toolRecord = (tool: MapToolModel) => withImages(mapToolToJson(tool), tool)
export const readMarker = (record: unknown) => readRecord(MarkerModel, record, 'stored marker')?.data
export const readTool = (record: unknown) => readRecord(MapToolModel, record, 'stored map tool')?.data
