import * as z from 'zod/mini'
import { createOptionalSchema } from './json_schemas'

/** Minimum versions of the app that the server supports. */
export const AppVersionsModel = z.object({
  Android: createOptionalSchema(z.string()),
  iOS: createOptionalSchema(z.string()),
})
export type AppVersionsModel = z.infer<typeof AppVersionsModel>
