import type { TrackerType } from '../../utils/periods'
import type { CountedProperty } from './photo_counts'

// Analytics events of the photo tracker.

export const trackerViewEventName = 'Map - Photo Tracker View'

export const trackerPeriodEventNames: Readonly<Record<TrackerType, string>> = {
  day: 'Map - Daily Photo Tracker View',
  day24h: 'Map - Daily Photo Tracker View',
  week: 'Map - Weekly Photo Tracker View',
  month: 'Map - Month Photo Tracker View',
  quarter: 'Map - 3 Months Photo Tracker View',
}

export const trackerSectionEventNames: Readonly<Record<CountedProperty, string>> = {
  perDay: `${trackerViewEventName}_Photos by Day_Change View`,
  sunPhase: `${trackerViewEventName}_Photos by Sun Phase_Change View`,
  direction: `${trackerViewEventName}_Photos by Cardinal Direction_Change View`,
  windDirection: `${trackerViewEventName}_Photos by Wind Direction_Change View`,
  temperature: `${trackerViewEventName}_Photos by Temperature_Change View`,
  moonPhase: `${trackerViewEventName}_Photos by Moon Phase_Change View`,
}

/** Events for closing the tracker, by the place where it was opened. */
export const trackerClosingEventNames = {
  map: 'Map - Photo Tracker_close',
  camera: 'Heat Map_Camera_Detail_Photo Tracker_Back',
  group: 'Heat Map_Camera Group_Detail_Photo Tracker_Back',
} as const
