/*
 * Asks for the number of detections per camera among the media matching a gallery filter. One
 * request covers both groupings, and each entry of the response carries its own `aggregation`, by
 * which callers can tell direction counts from tag counts.
 */
import * as z from 'zod/mini'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import {
  defineServerEnum,
  listSchema,
  optionalSchema,
  responseListSchema,
  wholeNumberSchema,
} from '../../models/json_schemas'
import { createApiCall } from '../api_call'

/** How the server groups detections. */
const Aggregation = defineServerEnum({ direction: 'Direction', tags: 'Tags' })

const TrackerInfo = z.object({ value: optionalSchema(z.string()), count: wholeNumberSchema })

/** Number of detections of one camera, by direction or by tag. */
export type HeatMapAggregationModel = z.infer<typeof HeatMapAggregationModel>
const HeatMapAggregationModel = z.object({
  aggregation: Aggregation.optional,
  physicalDeviceIdentifier: optionalSchema(z.string()),
  trackerInfos: listSchema(TrackerInfo, 'count'),
})

/**
 * The query is derived from the members of `Aggregation`, so a grouping added there is requested
 * too. This POST changes nothing: it carries the filter in its body.
 */
export const getTrackerGroupsPerDevice = (filter: FilterRequestModel) =>
  createApiCall('POST', '/api/v1/ir-cache/photo-tracker/tracker-groups-perdevice', {
    query: { 'aggregations[]': Aggregation.members.map(Aggregation.toWire) },
    body: filter,
    isReadOnly: true,
    responseSchema: responseListSchema(HeatMapAggregationModel, 'camera’s counts'),
  })
