import type { AppCameraModel } from './app_camera_model'

/** Since when a device can have anything to tell. By its own clock. */
export function onboardingDay({
  onboardingDate = '',
}: Pick<AppCameraModel, 'onboardingDate'>): Temporal.PlainDate | undefined {
  return /^\d{4}-\d\d-\d\dT/.test(onboardingDate) ? Temporal.PlainDate.from(onboardingDate.slice(0, 10)) : undefined
}

/** Nobody has had a device for longer. */
export const oldestOnboardingDay = Temporal.PlainDate.from('2015-01-01')
