import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import type { PhotoCountChartKind } from './photo_counts'

export const photoCountTrackerOpenedEventName = 'Map - Photo Tracker View'

export const photoCountTrackerEventNamesByPeriod: Readonly<Record<TrackerType, string>> = {
  day: 'Map - Daily Photo Tracker View',
  day24h: 'Map - Daily Photo Tracker View',
  week: 'Map - Weekly Photo Tracker View',
  month: 'Map - Month Photo Tracker View',
  quarter: 'Map - 3 Months Photo Tracker View',
}

export const photoCountChartAnalyticsEventNames: Readonly<Record<PhotoCountChartKind, string>> = {
  perDay: `${photoCountTrackerOpenedEventName}_Photos by Day_Change View`,
  sunPhase: `${photoCountTrackerOpenedEventName}_Photos by Sun Phase_Change View`,
  direction: `${photoCountTrackerOpenedEventName}_Photos by Cardinal Direction_Change View`,
  windDirection: `${photoCountTrackerOpenedEventName}_Photos by Wind Direction_Change View`,
  temperature: `${photoCountTrackerOpenedEventName}_Photos by Temperature_Change View`,
  moonPhase: `${photoCountTrackerOpenedEventName}_Photos by Moon Phase_Change View`,
}

/** Analytics events for closing the page with the photo count charts, by the place from which the page was opened. */
export const photoCountTrackerClosedEventNames = {
  map: 'Map - Photo Tracker_close',
  camera: 'Heat Map_Camera_Detail_Photo Tracker_Back',
  group: 'Heat Map_Camera Group_Detail_Photo Tracker_Back',
} as const
