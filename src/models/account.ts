import * as z from 'zod/mini'
import { optional, whole } from './json'

/** Response to a sign-in: tokens, and the server of the user's region. */
export const TokenModel = z.object({
  accessToken: optional(z.string()),
  refreshToken: optional(z.string()),
  userId: optional(whole),
  email: optional(z.string()),
  /** When the access token expires. */
  expiredUnixTime: optional(whole),
  roles: optional(z.array(z.string())),
  backendServiceURL: optional(z.string()),
  region: optional(z.string()),
})
export type TokenModel = z.infer<typeof TokenModel>

export const ProfileModel = z.object({
  email: optional(z.string()),
  name: optional(z.string()),
  lastName: optional(z.string()),
  mobilePhone: optional(z.string()),
  /** When the user registered, in seconds since 1970. */
  registrationUnixDate: optional(z.number()),
})
export type ProfileModel = z.infer<typeof ProfileModel>
