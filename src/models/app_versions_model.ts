import * as z from 'zod/mini'
import { optionalSchema } from './json_schemas'

/** Minimum versions of the app that the server supports. */
export const AppVersionsModel = z.object({
  Android: optionalSchema(z.string()),
  iOS: optionalSchema(z.string()),
})
export type AppVersionsModel = z.infer<typeof AppVersionsModel>
