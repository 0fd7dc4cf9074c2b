import * as z from 'zod/mini'
import { optionalSchema, schemaWithFallback } from './json_schemas'

/** Features that are enabled for the user's account. */
export const UserSettingsModel = z.object({
  isCameraAutoUpdateEnabled: schemaWithFallback(z.boolean(), false),
  isBillingDayEnabled: schemaWithFallback(z.boolean(), false),
  isHeatMapAvailable: schemaWithFallback(z.boolean(), false),
  isLiveViewEnabled: optionalSchema(z.boolean()),
  isLogsUploadingEnabled: optionalSchema(z.boolean()),
  isPushNotificationEnabled: optionalSchema(z.boolean()),
})
export type UserSettingsModel = z.infer<typeof UserSettingsModel>
