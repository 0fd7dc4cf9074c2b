import * as z from 'zod/mini'
import { createOptionalSchema, roundedDownNumberSchema } from './json_schemas'

/** Response to a sign-in: tokens, and the server of the user's region. */
export const TokenModel = z.object({
  accessToken: createOptionalSchema(z.string()),
  refreshToken: createOptionalSchema(z.string()),
  userId: createOptionalSchema(roundedDownNumberSchema),
  email: createOptionalSchema(z.string()),
  /** Expiry time of the access token. */
  expiredUnixTime: createOptionalSchema(roundedDownNumberSchema),
  roles: createOptionalSchema(z.array(z.string())),
  backendServiceURL: createOptionalSchema(z.string()),
  region: createOptionalSchema(z.string()),
})
export type TokenModel = z.infer<typeof TokenModel>

export const ProfileModel = z.object({
  email: createOptionalSchema(z.string()),
  // Trimmed like the names that the user enters. Otherwise, a space would look like an unsaved change.
  name: createOptionalSchema(z.string().check(z.trim())),
  lastName: createOptionalSchema(z.string().check(z.trim())),
  mobilePhone: createOptionalSchema(z.string()),
  /** When the user registered, in seconds since 1970. */
  registrationUnixDate: createOptionalSchema(z.number()),
})
export type ProfileModel = z.infer<typeof ProfileModel>
