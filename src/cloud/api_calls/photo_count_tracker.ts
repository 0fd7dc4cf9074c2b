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

/** How the server groups photos when it counts them. */
const Aggregation = defineServerEnum({
  perDay: 'PerDay',
  sunPhase: 'SunPhase',
  moonPhase: 'MoonPhase',
  direction: 'Direction',
  windDirection: 'WindDirection',
  airPressure: 'AirPressure',
  tags: 'Tags',
  temperature: 'Temperature',
})

/**
 * Number of photos with a certain value, such as a temperature, or from a certain hour or day in the camera's time
 * zone. Values are strings: "72" means 72 °F.
 */
export type TrackerGroupInfoModel = z.infer<typeof TrackerGroupInfoModel>
const TrackerGroupInfoModel = z.object({
  startDate: createOptionalSchema(z.string()),
  value: createOptionalSchema(z.string()),
  count: roundedDownNumberSchema,
})

export type TrackerGroupModel = z.infer<typeof TrackerGroupModel>
const TrackerGroupModel = z.object({
  aggregation: Aggregation.optional,
  trackerInfos: createLenientListSchema(TrackerGroupInfoModel, 'photo count'),
})

export const getTrackerGroups = (filter: FilterRequestModel) =>
  defineApiCall('POST', '/api/v1/ir-cache/photo-tracker/tracker-groups', {
    query: { 'aggregations[]': Aggregation.members.map(Aggregation.toWire) },
    body: filter,
    isReadOnly: true,
    responseSchema: createListResponseSchema(TrackerGroupModel, 'group of photo counts'),
  })
