import * as z from 'zod/mini'
import { optional, withDefault } from './json'

/** Features that are enabled for the user's account. */
export const UserSettingsModel = z.object({
  isCameraAutoUpdateEnabled: withDefault(z.boolean(), false),
  isBillingDayEnabled: withDefault(z.boolean(), false),
  isHeatMapAvailable: withDefault(z.boolean(), false),
  isLiveViewEnabled: optional(z.boolean()),
  isLogsUploadingEnabled: optional(z.boolean()),
  isPushNotificationEnabled: optional(z.boolean()),
})
export type UserSettingsModel = z.infer<typeof UserSettingsModel>
