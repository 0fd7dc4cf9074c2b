import type { DeviceModelCode, Model } from './product_model_and_device_type'

/** Properties of a model. Only those that differ from the default are listed. */
interface DeviceModelRow {
  readonly type?: 'feeder' | 'weatherStation'
  /** Product series, which selects the product image. */
  readonly series?: number
  /** Where the camera stores photos. A memory card by default. */
  readonly storage?: 'internal'
  readonly brand?: 'Mossle'
  readonly hasLiveView?: true
  readonly has4KVideo?: true
  /** False if the camera can't send a photo again in high quality. */
  readonly hasHq?: false
  /** False if the device doesn't take photos, or feed, on request. */
  readonly hasOnDemand?: false
  /** Group of models with the same settings. */
  readonly settings?: DeviceModelsWithSameSettings
  readonly hasVideoLength?: false
  /** First firmware with animal recognition and detection zones. */
  readonly detectionFrom?: string
  /**
   * At the highest photo resolutions, bursts are usually limited to three photos. `neverCut`: there is no such limit.
   * `cutAt38Mp`: the limit also applies at 38 MP.
   */
  readonly burst?: 'neverCut' | 'cutAt38Mp'
}

export type DeviceModelsWithSameSettings =
  | 'camera'
  | 'first'
  | 'withFirmwareChoice'
  | 'withLevels'
  | 'camera180'
  | 'camera360'
  | 'other360'
  | 'feeder'
  | 'weatherStation'

const deviceModels: Readonly<Record<DeviceModelCode, DeviceModelRow>> = {
  0: { series: 1, hasHq: false, hasOnDemand: false, settings: 'first' },
  1: { series: 10, hasHq: false, hasOnDemand: false },
  2: { hasHq: false, hasOnDemand: false, brand: 'Mossle' },
  3: { series: 2, hasHq: false, hasOnDemand: false },
  4: { series: 10, hasHq: false, hasOnDemand: false },
  5: { series: 1, hasHq: false, hasOnDemand: false },
  6: { series: 10, hasHq: false, hasOnDemand: false },
  7: { series: 1, hasHq: false, hasOnDemand: false },
  8: { series: 1, hasHq: false, hasOnDemand: false, brand: 'Mossle' },
  9: { series: 3, hasOnDemand: false, settings: 'withFirmwareChoice', has4KVideo: true },
  100: { series: 1 },
  101: { series: 10 },
  102: { series: 9, burst: 'cutAt38Mp' },
  103: { series: 11 },
  104: { series: 16 },
  105: { series: 10 },
  106: { series: 2 },
  107: { series: 1 },
  109: { series: 17 },
  110: { series: 2 },
  111: { series: 1 },
  200: { series: 10 },
  201: { series: 10 },
  202: { series: 18, brand: 'Mossle' },
  204: { series: 4 },
  300: { series: 1 },
  301: { series: 2 },
  302: { series: 9 },
  303: { series: 12 },
  304: {},
  305: { series: 5, settings: 'withLevels' },
  306: { series: 3, has4KVideo: true },
  307: { series: 13 },
  308: { series: 5, settings: 'withLevels' },
  309: { series: 3, has4KVideo: true },
  310: { series: 18 },
  311: { series: 17 },
  313: { series: 5, settings: 'withLevels' },
  314: { series: 4 },
  315: { series: 13 },
  400: { series: 1, brand: 'Mossle', burst: 'neverCut' },
  402: { series: 6, brand: 'Mossle', settings: 'camera360' },
  403: { series: 8 },
  404: { series: 2 },
  405: { series: 12 },
  408: { series: 5, hasLiveView: true, hasVideoLength: false },
  409: { series: 6, hasLiveView: true, settings: 'other360' },
  410: { series: 7 },
  412: {},
  413: { series: 17 },
  414: { series: 20 },
  415: { series: 12 },
  416: { series: 4 },
  417: { series: 17 },
  418: { series: 17 },
  419: { series: 15 },
  420: { hasHq: false, hasOnDemand: false, type: 'weatherStation', settings: 'weatherStation' },
  421: { series: 18 },
  422: { series: 18 },
  423: { series: 6, settings: 'other360' },
  500: { series: 1, storage: 'internal', has4KVideo: true },
  502: { series: 6, storage: 'internal', settings: 'other360', has4KVideo: true },
  503: { series: 3, storage: 'internal', hasLiveView: true, detectionFrom: '30.028.114', has4KVideo: true },
  504: { series: 2 },
  505: { series: 12 },
  507: { series: 13 },
  508: { series: 5, storage: 'internal', hasLiveView: true, detectionFrom: '26.028.115' },
  509: { series: 6, storage: 'internal', hasLiveView: true, settings: 'other360', detectionFrom: '31.031.121' },
  510: { series: 7 },
  511: {},
  513: { series: 19 },
  516: { series: 4 },
  521: { series: 18 },
  524: { series: 5 },
  525: { series: 13 },
  526: {},
  527: { hasHq: false, type: 'feeder', settings: 'feeder' },
  528: { series: 14, settings: 'camera180', has4KVideo: true },
  529: { series: 10 },
  530: { series: 1 },
  531: {},
  532: { series: 1 },
  533: { series: 1, storage: 'internal' },
  534: { series: 6, storage: 'internal', settings: 'other360' },
  535: { series: 6, settings: 'other360', has4KVideo: true },
  536: { series: 1 },
  537: { series: 16 },
  540: { series: 5, hasLiveView: true },
  560: { series: 1 },
  561: { series: 1 },
  600: { series: 1, storage: 'internal' },
  601: { series: 1, hasLiveView: true },
  603: { series: 8, storage: 'internal', hasLiveView: true, has4KVideo: true },
  604: { series: 2, storage: 'internal' },
  605: { series: 12, storage: 'internal' },
  607: { series: 13 },
  608: { series: 5, storage: 'internal', hasLiveView: true },
  609: { series: 6, storage: 'internal', hasLiveView: true, settings: 'other360' },
  610: { series: 7, storage: 'internal' },
  616: { series: 4, storage: 'internal' },
  621: { series: 18 },
  630: { series: 1 },
  637: { series: 16 },
  638: { series: 12 },
  660: { series: 1, storage: 'internal' },
  661: { series: 1, storage: 'internal' },
  700: { series: 1, storage: 'internal' },
  703: { series: 8, storage: 'internal', has4KVideo: true },
  704: { series: 2, storage: 'internal' },
  705: { series: 12, storage: 'internal' },
  707: { series: 13 },
  708: { series: 5, storage: 'internal', has4KVideo: true },
  709: { series: 6, storage: 'internal', settings: 'other360', has4KVideo: true },
  711: { storage: 'internal', has4KVideo: true },
  716: { series: 4, storage: 'internal' },
  721: { series: 18 },
  738: {},
}

/** For unknown models, no optional feature is offered. */
const unknownModel: DeviceModelRow = { hasHq: false, hasOnDemand: false }

export const getDeviceModelProperties = (model: Model): DeviceModelRow =>
  model === 'other' ? unknownModel : deviceModels[model]
