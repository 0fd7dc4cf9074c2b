import * as z from 'zod/mini'
import { optional, whole } from '../json'

/** The owner of a device. */
export const UserModel = z.object({
  email: optional(z.string()),
  name: optional(z.string()),
  userId: optional(whole),
})
export type UserModel = z.infer<typeof UserModel>
