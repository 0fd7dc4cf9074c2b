/*
 * Fetches photo counts per camera for a gallery filter, grouped by direction and by tag in a
 * single read-only request. The response is parsed from the inside out: single counts, then a
 * camera's group of counts, then the list of groups.
 */
import * as z from 'zod/mini'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import {
  createLenientListSchema,
  createListResponseSchema,
  createOptionalSchema,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

/** How the server groups detections. */
const Aggregation = defineServerEnum({ direction: 'Direction', tags: 'Tags' })

const TrackerInfo = z.object({ value: createOptionalSchema(z.string()), count: roundedDownNumberSchema })

/** Photo counts of one camera, by direction or by tag. */
export type HeatMapAggregationModel = z.infer<typeof HeatMapAggregationModel>
/**
 * An invalid count is left out without losing the camera's other counts, even if none remain. The
 * outer list is stricter and fails if it has entries but none is valid.
 */
const HeatMapAggregationModel = z.object({
  aggregation: Aggregation.optional,
  physicalDeviceIdentifier: createOptionalSchema(z.string()),
  trackerInfos: createLenientListSchema(TrackerInfo, 'count'),
})

export const getTrackerGroupsPerDevice = (filter: FilterRequestModel) =>
  defineApiCall('POST', '/api/v1/ir-cache/photo-tracker/tracker-groups-perdevice', {
    query: { 'aggregations[]': Aggregation.members.map(Aggregation.toWire) },
    body: filter,
    isReadOnly: true,
    responseSchema: createListResponseSchema(HeatMapAggregationModel, 'camera’s counts'),
  })
