import * as z from 'zod/mini'
import { optional, whole } from '../json'

/** The latest firmware available for a device. */
export const FirmwareModel = z.object({
  firmwareDeviceType: optional(z.string()),
  version: optional(z.string()),
  changelogContent: optional(z.string()),
  firmwareFilename: optional(z.string()),
  firmwareSize: optional(whole),
})
export type FirmwareModel = z.infer<typeof FirmwareModel>
