/*
 * Parses the account's feature switches. Three of them fall back to false and can be read as plain
 * booleans; the other three may be undefined, which callers must handle separately from false.
 */
import * as z from 'zod/mini'
import { createOptionalSchema, createSchemaWithFallback } from './json_schemas'

/** Features that are enabled for the user's account. */
export const UserSettingsModel = z.object({
  isCameraAutoUpdateEnabled: createSchemaWithFallback(z.boolean(), false),
  isBillingDayEnabled: createSchemaWithFallback(z.boolean(), false),
  isHeatMapAvailable: createSchemaWithFallback(z.boolean(), false),
  isLiveViewEnabled: createOptionalSchema(z.boolean()),
  isLogsUploadingEnabled: createOptionalSchema(z.boolean()),
  isPushNotificationEnabled: createOptionalSchema(z.boolean()),
})
export type UserSettingsModel = z.infer<typeof UserSettingsModel>
