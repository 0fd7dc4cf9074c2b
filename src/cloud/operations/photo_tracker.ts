import * as z from 'zod/mini'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import { answeredList, listOf, optional, whole, wireEnum } from '../../models/json'
import { operation } from '../operation'

/** By what the cloud sorts photos when it counts them. */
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

/** So many photos of one kind, or of one hour or day by their camera's clock. Readings are texts: "72" is in °F. */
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
    isQuestion: true,
    answer: answeredList(TrackerGroupModel, 'group of photo counts'),
  })
