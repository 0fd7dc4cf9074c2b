/*
 * Describes a firmware release as the server reports it; each field may be missing, so callers
 * must handle undefined, and a fractional size is rounded down.
 */
import * as z from 'zod/mini'
import { createOptionalSchema, roundedDownNumberSchema } from '../json_schemas'

/** The latest firmware available for a device. */
export const FirmwareModel = z.object({
  firmwareDeviceType: createOptionalSchema(z.string()),
  version: createOptionalSchema(z.string()),
  changelogContent: createOptionalSchema(z.string()),
  firmwareFilename: createOptionalSchema(z.string()),
  firmwareSize: createOptionalSchema(roundedDownNumberSchema),
})
export type FirmwareModel = z.infer<typeof FirmwareModel>
