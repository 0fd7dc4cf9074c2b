import * as z from 'zod/mini'
import { optionalSchema, wholeNumberSchema } from '../json_schemas'

/** The owner of a device. */
export const UserModel = z.object({
  email: optionalSchema(z.string()),
  name: optionalSchema(z.string()),
  userId: optionalSchema(wholeNumberSchema),
})
export type UserModel = z.infer<typeof UserModel>
