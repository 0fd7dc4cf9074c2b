import * as z from 'zod/mini'
import { reportWarning } from '../../kernel/error_reporting'
import { createOptionalSchema } from '../json_schemas'

/** The server's codes for device models. See `device_kind.ts` for what each model can do. */
export const deviceModelCodes = [
  0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 100, 101, 102, 103, 104, 105, 106, 107, 109, 110, 111, 200, 201, 202, 204, 300, 301,
  302, 303, 304, 305, 306, 307, 308, 309, 310, 311, 313, 314, 315, 400, 402, 403, 404, 405, 408, 409, 410, 412, 413,
  414, 415, 416, 417, 418, 419, 420, 421, 422, 423, 500, 502, 503, 504, 505, 507, 508, 509, 510, 511, 513, 516, 521,
  524, 525, 526, 527, 528, 529, 530, 531, 532, 533, 534, 535, 536, 537, 540, 560, 561, 600, 601, 603, 604, 605, 607,
  608, 609, 610, 616, 621, 630, 637, 638, 660, 661, 700, 703, 704, 705, 707, 708, 709, 711, 716, 721, 738,
] as const

export type DeviceModelCode = (typeof deviceModelCodes)[number]
/** `other` is a model that this version of the app doesn't know. */
export type Model = DeviceModelCode | 'other'

const modelsByCode = new Map<string, Model>(deviceModelCodes.map(code => [String(code), code]))

const unknownCodes = new Set<string>()

export function modelFromCode(code: unknown): Model {
  const text = String(code)
  const model = modelsByCode.get(text)
  if (model !== undefined) return model
  // The server sent a new model that the app doesn't know. Report each such model only once.
  if (/^\d+$/.test(text) && !unknownCodes.has(text)) {
    unknownCodes.add(text)
    reportWarning(`CameraSeries: unknown model id ${text}, falling back to undefined`)
  }
  return 'other'
}

export const Model = z.pipe(z.optional(z.unknown()), z.transform(modelFromCode))

/** The server's description of a device type. */
export const CameraTypeModel = z.object({
  category: z.string(),
  deviceTypeName: z.string(),
  /** Whether the SIM cards are built in. If so, the connection state describes the SIM cards, not the device. */
  isAllInOneSim: z.boolean(),
  /** The model code, such as "300". */
  model: createOptionalSchema(z.string()),
})
export type CameraTypeModel = z.infer<typeof CameraTypeModel>
