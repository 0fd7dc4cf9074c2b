import * as z from 'zod/mini'
import { optional } from './json'

/** The oldest versions of the app that the cloud still accepts. */
export const AppVersionsModel = z.object({
  Android: optional(z.string()),
  iOS: optional(z.string()),
})
export type AppVersionsModel = z.infer<typeof AppVersionsModel>
