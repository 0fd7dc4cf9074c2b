import type { AppCameraModel } from './app_camera_model'

/**
 * Whether the device's plan is running. Without one, the device takes no requests and sends nothing. A plan that isn't
 * loaded yet counts as running, so that no button is missing on a slow connection. The plan of a device that the user
 * may only view is never loaded.
 */
export const hasRunningPlan = ({
  hasSubscription,
  isPlanKnown,
}: Pick<AppCameraModel, 'hasSubscription' | 'isPlanKnown'>): boolean => hasSubscription || !isPlanKnown
