import type { AppCameraModel } from './app_camera_model'

/** The day on which a device was set up, in the device's local time. There is no data from before this day. */
export function getDeviceSetupDate({
  onboardingDate = '',
}: Pick<AppCameraModel, 'onboardingDate'>): Temporal.PlainDate | undefined {
  return /^\d{4}-\d\d-\d\dT/.test(onboardingDate) ? Temporal.PlainDate.from(onboardingDate.slice(0, 10)) : undefined
}

export const earliestPossibleDeviceSetupDate = Temporal.PlainDate.from('2015-01-01')
