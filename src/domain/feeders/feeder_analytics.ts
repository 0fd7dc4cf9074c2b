import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { FeedingSpeed } from '../../models/feeders/feeder_program'

// How reports describe a feeder. Each place that reports has words of its own for the same things.

const planOf = ({ subscriptionName = '' }: AppCameraModel) => subscriptionName
const planStatusOf = ({ subscription }: AppCameraModel) => subscription?.subscriptionStatus ?? ''

/** Of feeding at once, and of what a feeder's card offers. */
export const feedProperties = (feeder: AppCameraModel, seconds?: number, speed?: FeedingSpeed) => ({
  subscription_level: planOf(feeder),
  battery_level: feeder.battery,
  subscription_status: planStatusOf(feeder),
  network_status: '',
  device_model: feeder.model,
  duration: String(seconds ?? null),
  speed: speed ?? '',
})

/** Of the alerts about what is left in the hopper. */
export const alertProperties = (feeder: AppCameraModel, action?: boolean) => ({
  subscription_level: planOf(feeder),
  battery_level: feeder.battery,
  network_status: '',
  sim_status: `SimState.${feeder.simState}`,
  device_model: feeder.model,
  ...(action !== undefined && { action }),
})

/** Of looking at what was thrown. */
export const usageProperties = (feeder: AppCameraModel) => ({
  subscription_status: planStatusOf(feeder),
  battery_level: feeder.battery,
  network_status: feeder.simState,
  device_model: feeder.model,
  feed_level: feeder.feedLevel ?? 0,
})

/** Of new firmware. */
export const firmwareProperties = (feeder: AppCameraModel) => ({
  imei_number: feeder.imei,
  device_name: feeder.name,
  subscription_status: planStatusOf(feeder),
})

/** Of refills. */
export const hopperProperties = (feeder: AppCameraModel) => ({
  subscription_level: planOf(feeder),
  subscription_status: planStatusOf(feeder),
  battery_level: feeder.battery,
  network_status: '',
  device_model: feeder.model,
  feed_level: feeder.feedLevel ?? '',
})

/** Of the planner. */
export const plannerProperties = (feeder: AppCameraModel, programCount?: number) => ({
  'Subscription Status': planOf(feeder),
  'Battery level': feeder.battery,
  'Network status': feeder.signal,
  'SIM Status': feeder.simState,
  ...(programCount !== undefined && { 'Number of Programs': String(programCount) }),
  'Device Model': feeder.model,
})

/** Of one program. */
export const programProperties = (feeder: AppCameraModel) => {
  const { 'SIM Status': _, ...others } = plannerProperties(feeder)
  return others
}

interface Chosen {
  readonly time?: string
  readonly speed?: FeedingSpeed
  readonly days?: readonly string[]
}

/** Of a feeding time that is being added. */
export const feedingTimeProperties = (feeder: AppCameraModel, { time, speed, days }: Chosen = {}) => ({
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

/** Of each step of a calibration. */
export const calibrationProperties = (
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
