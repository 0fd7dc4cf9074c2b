import type { TrackerType } from '../../utils/calendar_periods'
import type { PhotoTrackerChartKind } from './photo_counts'

// Analytics events of the photo tracker.

export const photoTrackerViewEventName = 'Map - Photo Tracker View'

export const photoTrackerEventNamesByPeriod: Readonly<Record<TrackerType, string>> = {
  day: 'Map - Daily Photo Tracker View',
  day24h: 'Map - Daily Photo Tracker View',
  week: 'Map - Weekly Photo Tracker View',
  month: 'Map - Month Photo Tracker View',
  quarter: 'Map - 3 Months Photo Tracker View',
}

export const photoTrackerChartEventNames: Readonly<Record<PhotoTrackerChartKind, string>> = {
  perDay: `${photoTrackerViewEventName}_Photos by Day_Change View`,
  sunPhase: `${photoTrackerViewEventName}_Photos by Sun Phase_Change View`,
  direction: `${photoTrackerViewEventName}_Photos by Cardinal Direction_Change View`,
  windDirection: `${photoTrackerViewEventName}_Photos by Wind Direction_Change View`,
  temperature: `${photoTrackerViewEventName}_Photos by Temperature_Change View`,
  moonPhase: `${photoTrackerViewEventName}_Photos by Moon Phase_Change View`,
}

/** Events for closing the tracker, by the place where it was opened. */
export const photoTrackerCloseEventNames = {
  map: 'Map - Photo Tracker_close',
  camera: 'Heat Map_Camera_Detail_Photo Tracker_Back',
  group: 'Heat Map_Camera Group_Detail_Photo Tracker_Back',
} as const
