import type { TrackerType } from '../../utils/period_lengths'
import type { PhotoCountChartKind } from './photo_counts'

// Analytics events of the charts of photo counts.

export const photoCountChartsViewEventName = 'Map - Photo Tracker View'

export const photoCountChartsEventNamesByPeriod: Readonly<Record<TrackerType, string>> = {
  day: 'Map - Daily Photo Tracker View',
  day24h: 'Map - Daily Photo Tracker View',
  week: 'Map - Weekly Photo Tracker View',
  month: 'Map - Month Photo Tracker View',
  quarter: 'Map - 3 Months Photo Tracker View',
}

export const photoCountChartAnalyticsEventNames: Readonly<Record<PhotoCountChartKind, string>> = {
  perDay: `${photoCountChartsViewEventName}_Photos by Day_Change View`,
  sunPhase: `${photoCountChartsViewEventName}_Photos by Sun Phase_Change View`,
  direction: `${photoCountChartsViewEventName}_Photos by Cardinal Direction_Change View`,
  windDirection: `${photoCountChartsViewEventName}_Photos by Wind Direction_Change View`,
  temperature: `${photoCountChartsViewEventName}_Photos by Temperature_Change View`,
  moonPhase: `${photoCountChartsViewEventName}_Photos by Moon Phase_Change View`,
}

/** Analytics events for closing the page with the photo count charts, by the place from which the page was opened. */
export const photoCountChartsCloseEventNames = {
  map: 'Map - Photo Tracker_close',
  camera: 'Heat Map_Camera_Detail_Photo Tracker_Back',
  group: 'Heat Map_Camera Group_Detail_Photo Tracker_Back',
} as const
