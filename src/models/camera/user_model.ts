import * as z from 'zod/mini'
import { createOptionalSchema, roundedDownNumberSchema } from '../json_schemas'

/** The owner of a device. */
export const UserModel = z.object({
  email: createOptionalSchema(z.string()),
  name: createOptionalSchema(z.string()),
  userId: createOptionalSchema(roundedDownNumberSchema),
})
export type UserModel = z.infer<typeof UserModel>
