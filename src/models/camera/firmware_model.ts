import * as z from 'zod/mini'
import { optionalSchema, wholeNumberSchema } from '../json_schemas'

/** The latest firmware available for a device. */
export const FirmwareModel = z.object({
  firmwareDeviceType: optionalSchema(z.string()),
  version: optionalSchema(z.string()),
  changelogContent: optionalSchema(z.string()),
  firmwareFilename: optionalSchema(z.string()),
  firmwareSize: optionalSchema(wholeNumberSchema),
})
export type FirmwareModel = z.infer<typeof FirmwareModel>
