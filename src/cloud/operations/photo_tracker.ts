import * as z from 'zod/mini'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import { listOf, optional, responseListOf, whole, wireEnum } from '../../models/json'
import { operation } from '../operation'

/** How the server groups photos when it counts them. */
const Aggregation = wireEnum({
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
  startDate: optional(z.string()),
  value: optional(z.string()),
  count: whole,
})

export type TrackerGroupModel = z.infer<typeof TrackerGroupModel>
const TrackerGroupModel = z.object({
  aggregation: Aggregation.optional,
  trackerInfos: listOf(TrackerGroupInfoModel, 'photo count'),
})

export const getTrackerGroups = (filter: FilterRequestModel) =>
  operation('POST', '/api/v1/ir-cache/photo-tracker/tracker-groups', {
    query: { 'aggregations[]': Aggregation.members.map(Aggregation.toWire) },
    body: filter,
    isReadOnly: true,
    responseSchema: responseListOf(TrackerGroupModel, 'group of photo counts'),
  })
