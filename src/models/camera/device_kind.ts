import type { Model, ModelCode } from './camera_type'

// What the app knows of the hardware: every question that is answered by a device's model code is answered here.

const models = (...codes: readonly ModelCode[]): ReadonlySet<Model> => new Set(codes)

/** The maker's product series, oldest naming first. Codes that stand in none have no series. */
const series: readonly ReadonlySet<Model>[] = [
  models(0, 5, 7, 8, 100, 107, 111, 300, 400, 500, 530, 532, 533, 536, 560, 561, 600, 601, 630, 660, 661, 700),
  models(3, 106, 110, 301, 404, 504, 604, 704),
  models(9, 306, 309, 503),
  models(204, 314, 416, 516, 616, 716),
  models(305, 308, 313, 408, 508, 524, 540, 608, 708),
  models(402, 409, 423, 502, 509, 534, 535, 609, 709),
  models(410, 510, 610),
  models(403, 603, 703),
  models(102, 302),
  models(1, 4, 6, 101, 105, 200, 201, 529),
  models(103),
  models(303, 405, 415, 505, 605, 638, 705),
  models(307, 315, 507, 525, 607, 707),
  models(528),
  models(419),
  models(104, 537, 637),
  models(109, 311, 413, 417, 418),
  models(202, 310, 421, 422, 521, 621, 721),
  models(513),
  models(414),
]
const seriesWith360 = 6

const withLiveView = models(408, 409, 503, 508, 509, 540, 601, 603, 608, 609)
const withInternalStorage = models(
  ...([500, 502, 503, 508, 509, 533, 534, 600, 603, 604, 605, 608, 609] as const),
  ...([610, 616, 660, 661, 700, 703, 704, 705, 708, 709, 711, 716] as const),
)
const withoutHq = models(0, 1, 2, 3, 4, 5, 6, 7, 8, 420, 527)
const withoutOnDemand = models(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 420)
const ofSecondBrand = models(2, 8, 202, 400, 402)

export type DeviceType = 'camera' | 'feeder' | 'weatherStation'

export function deviceTypeOf(model: Model): DeviceType {
  if (model === 527) return 'feeder'
  return model === 420 ? 'weatherStation' : 'camera'
}

/** The number of the product series, from 1, by which its picture is found. */
export function cameraSeriesOf(model: Model): number | undefined {
  const at = series.findIndex(codes => codes.has(model))
  return at < 0 ? undefined : at + 1
}

/** Looks all around through six lenses, each with a zone of its own. */
export const is360Camera = (model: Model): boolean => cameraSeriesOf(model) === seriesWith360

export const supportsLiveView = (model: Model): boolean => withLiveView.has(model)

/** Keeps its media inside, not on a card that one can take out. */
export const hasInternalStorage = (model: Model): boolean => withInternalStorage.has(model)

/** Can send a better version of a picture later. */
export const supportsHqRequest = (model: Model): boolean => model !== 'other' && !withoutHq.has(model)

/** Takes a picture, or feeds, when asked from afar. */
export const supportsOnDemand = (model: Model): boolean => model !== 'other' && !withoutOnDemand.has(model)

const isMossleModel = (model: Model): boolean => ofSecondBrand.has(model)

export const deviceBrandName = (model: Model): string => (isMossleModel(model) ? 'Mossle' : 'Quarrow Cam')

/** The word for the device in what the app reports of its use. */
export function deviceKindName(model: Model | undefined): string {
  if (model === 527) return 'Feeder'
  if (model === 420) return 'Weather Station'
  return model !== undefined && is360Camera(model) ? '360 camera' : 'non-360 camera'
}
