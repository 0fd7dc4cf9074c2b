import * as z from 'zod/mini'
import { optional } from './json'

/** Minimum versions of the app that the server supports. */
export const AppVersionsModel = z.object({
  Android: optional(z.string()),
  iOS: optional(z.string()),
})
export type AppVersionsModel = z.infer<typeof AppVersionsModel>
