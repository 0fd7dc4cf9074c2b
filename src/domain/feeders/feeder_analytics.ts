import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { FeedingSpeed } from '../../models/feeders/feeder_program'

// Properties of analytics events about feeders. The analytics service expects different property names in different
// events, even for the same data.

const planOf = ({ subscriptionName = '' }: AppCameraModel) => subscriptionName
const planStatusOf = ({ subscription }: AppCameraModel) => subscription?.subscriptionStatus ?? ''

/** Analytics properties for "Feed now", and for calibrations that are started from the device card. */
export const getFeedNowAnalyticsProperties = (feeder: AppCameraModel, seconds?: number, speed?: FeedingSpeed) => ({
  subscription_level: planOf(feeder),
  battery_level: feeder.battery,
  subscription_status: planStatusOf(feeder),
  network_status: '',
  device_model: feeder.model,
  duration: String(seconds ?? null),
  speed: speed ?? '',
})

export const getHopperAlertAnalyticsProperties = (feeder: AppCameraModel, action?: boolean) => ({
  subscription_level: planOf(feeder),
  battery_level: feeder.battery,
  network_status: '',
  sim_status: `SimState.${feeder.simState}`,
  device_model: feeder.model,
  ...(action !== undefined && { action }),
})

/** Analytics properties for the page with the feed usage, and for the button that opens it. */
export const getFeedUsageAnalyticsProperties = (feeder: AppCameraModel) => ({
  subscription_status: planStatusOf(feeder),
  battery_level: feeder.battery,
  network_status: feeder.simState,
  device_model: feeder.model,
  feed_level: feeder.feedLevel ?? 0,
})

export const getFirmwareUpdateAnalyticsProperties = (feeder: AppCameraModel) => ({
  imei_number: feeder.imei,
  device_name: feeder.name,
  subscription_status: planStatusOf(feeder),
})

export const getHopperRefillAnalyticsProperties = (feeder: AppCameraModel) => ({
  subscription_level: planOf(feeder),
  subscription_status: planStatusOf(feeder),
  battery_level: feeder.battery,
  network_status: '',
  device_model: feeder.model,
  feed_level: feeder.feedLevel ?? '',
})

export const getFeedingPlannerAnalyticsProperties = (feeder: AppCameraModel, programCount?: number) => ({
  'Subscription Status': planOf(feeder),
  'Battery level': feeder.battery,
  'Network status': feeder.signal,
  'SIM Status': feeder.simState,
  ...(programCount !== undefined && { 'Number of Programs': String(programCount) }),
  'Device Model': feeder.model,
})

export const getFeedingProgramAnalyticsProperties = (feeder: AppCameraModel) => {
  const { 'SIM Status': _, ...others } = getFeedingPlannerAnalyticsProperties(feeder)
  return others
}

interface ChosenFeedingTime {
  readonly time?: string
  readonly speed?: FeedingSpeed | undefined
  readonly days?: readonly string[]
}

export const getFeedingTimeAnalyticsProperties = (
  feeder: AppCameraModel,
  { time, speed, days }: ChosenFeedingTime = {},
) => ({
  subscription_level: planOf(feeder),
  battery_level: feeder.battery,
  network_status: '',
  sim_status: `SimState.${feeder.simState}`,
  device_model: feeder.model,
  time_selected: time ?? 'null:null',
  speed_selected: speed ?? '',
  days_selected: days ? `[${days.map(day => `FeedingDay.${day}`).join(', ')}]` : 'null',
})

interface CalibrationStep {
  readonly size?: number
  readonly feedType?: string
  readonly reason?: string
  readonly isRecalibration?: boolean
}

export const getCalibrationAnalyticsProperties = (
  feeder: AppCameraModel,
  { size, feedType, reason, isRecalibration }: CalibrationStep = {},
) => ({
  'Subscription Level': planOf(feeder),
  'Subscription Status': planStatusOf(feeder),
  'Battery Level': feeder.battery,
  'Network Status': '',
  'Device Model': feeder.model,
  ...(size !== undefined && { hopper_size_selected: String(size) }),
  ...(feedType !== undefined && { feed_type_selected: feedType }),
  ...(reason !== undefined && { 'Error Reason': reason }),
  ...(isRecalibration !== undefined && { source: isRecalibration ? 'Recalibration' : 'Calibration' }),
})
