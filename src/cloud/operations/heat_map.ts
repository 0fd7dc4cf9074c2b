import * as z from 'zod/mini'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import { listOf, optional, responseListOf, whole, wireEnum } from '../../models/json'
import { operation } from '../operation'

/** How the server groups detections. */
const Aggregation = wireEnum({ direction: 'Direction', tags: 'Tags' })

const TrackerInfo = z.object({ value: optional(z.string()), count: whole })

/** Number of detections of one camera, by direction or by tag. */
export type HeatMapAggregationModel = z.infer<typeof HeatMapAggregationModel>
const HeatMapAggregationModel = z.object({
  aggregation: Aggregation.optional,
  physicalDeviceIdentifier: optional(z.string()),
  trackerInfos: listOf(TrackerInfo, 'count'),
})

export const getTrackerGroupsPerDevice = (filter: FilterRequestModel) =>
  operation('POST', '/api/v1/ir-cache/photo-tracker/tracker-groups-perdevice', {
    query: { 'aggregations[]': Aggregation.members.map(Aggregation.toWire) },
    body: filter,
    isReadOnly: true,
    responseSchema: responseListOf(HeatMapAggregationModel, 'camera’s counts'),
  })
