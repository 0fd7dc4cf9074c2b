import * as z from 'zod/mini'
import { optionalSchema, wholeNumberSchema } from './json_schemas'

/** Response to a sign-in: tokens, and the server of the user's region. */
export const TokenModel = z.object({
  accessToken: optionalSchema(z.string()),
  refreshToken: optionalSchema(z.string()),
  userId: optionalSchema(wholeNumberSchema),
  email: optionalSchema(z.string()),
  /** When the access token expires. */
  expiredUnixTime: optionalSchema(wholeNumberSchema),
  roles: optionalSchema(z.array(z.string())),
  backendServiceURL: optionalSchema(z.string()),
  region: optionalSchema(z.string()),
})
export type TokenModel = z.infer<typeof TokenModel>

export const ProfileModel = z.object({
  email: optionalSchema(z.string()),
  name: optionalSchema(z.string()),
  lastName: optionalSchema(z.string()),
  mobilePhone: optionalSchema(z.string()),
  /** When the user registered, in seconds since 1970. */
  registrationUnixDate: optionalSchema(z.number()),
})
export type ProfileModel = z.infer<typeof ProfileModel>
