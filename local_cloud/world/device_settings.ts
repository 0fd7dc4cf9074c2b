import type { Cloud } from '../cloud'
import type { Device } from './device'

type Settings = Readonly<Record<string, unknown>>

/** What a device is set to, and what waits in the cloud until it asks. */
export interface DeviceSettings {
  applied: Settings
  appliedAt: number
  status: 'Applied' | 'Failed'
  waiting: Settings | undefined
  waitingSince: number
}

const ofAll: Settings = { transmit: true, timeFormat: '12H', temperatureUnits: 'fahrenheit' }

const ofCameras: Settings = {
  ...ofAll,
  uploadFrequency: 'instant',
  uploadTime: '00:00',
  uploadResolution: 'high',
  mode: 'image',
  resolutionPhoto: '8MP',
  photoBurst: 1,
  burstInterval: 1,
  delayPhoto: 5,
  reduceBlur: 'standard',
  timeLapseDelay: '00:30',
  timeLapseStart: '18:00',
  timeLapseStop: '08:00',
  videoLength: 10,
  videoResolution: '1280x720_30fps',
  enableAudio: true,
  operatingMode: 'alwaysOn',
  operatingHoursStart: '08:00',
  operatingHoursEnd: '17:00',
  informationBar: true,
  dvrMode: false,
  batteryType: 'lithium',
  sdFormatRequired: false,
  firmwareUploadRequired: false,
}

const allCells = Array.from({ length: 16 }, (_, index) => index + 1)

/** They tell some things in words of their own. */
const ofSecondBrand: Settings = {
  ...ofAll,
  scheduling: '08:00,17:30',
  immediate: false,
  active: 'day',
  manageStorage: 'dvrMode',
  mode: 'image',
  resolutionPhoto: '8MP',
  photoBurst: 1,
  delayPhoto: 30,
  informationBar: true,
  batteryType: 'alkaline',
  sdFormatRequired: false,
  firmwareUploadRequired: false,
}

function firstSettings({ model, onDemandState, traits, setup }: Device): Settings {
  if (setup && setup.lifecycle !== 'Active') return {}
  const onDemandMode = onDemandState !== 'Off'
  if (traits.has('second brand')) return { ...ofSecondBrand, onDemandMode }
  if (model.code === '527') return { ...ofAll, cornType: 'wholeCorn', batteryType: 'Lead12Volt', onDemandMode }
  if (model.code === '420') return { ...ofAll, uploadFrequency: 'every30Mins' }
  const zones = model.panorama === 'Panoramic360' ? 6 : model.panorama === 'Panoramic180' ? 3 : 1
  return {
    ...ofCameras,
    onDemandMode,
    ...(model.panorama === 'Panoramic360' && { mode: '360Panoramic', activeZone: '1,2,3,4,5,6' }),
    ...(model.panorama === 'Panoramic180' && { mode: '180Panoramic' }),
    ...(model.code === '308' && { sensitivity: '7' }),
    ...(['503', '508', '509'].includes(model.code) && {
      buckSpot: false,
      falseTrigger: 'lite',
      detectionZones: Array.from({ length: zones }, () => allCells),
    }),
  }
}

export const newSettings = (device: Device): DeviceSettings => ({
  applied: firstSettings(device),
  appliedAt: device.onboardedAt,
  status: 'Applied',
  waiting: undefined,
  waitingSince: 0,
})

const group = (status: string, timestamp: number, settings: Settings) => ({
  status,
  timestamp,
  values: Object.entries(settings).map(([key, value]) => ({ key, value })),
})

export const settingsToJson = ({ applied, appliedAt, status, waiting, waitingSince }: DeviceSettings) => [
  group(status, appliedAt, applied),
  ...(waiting ? [group('Pending', waitingSince, waiting)] : []),
]

/** A device takes its settings when it next calls. Some are out of reach, and some don't want them. */
export function leaveSettings(
  cloud: Cloud,
  device: Device,
  settings: DeviceSettings,
  sent: { readonly settings: Settings; readonly timestamp: number },
  isWilling: () => boolean,
): void {
  settings.waiting = { ...settings.waiting, ...sent.settings }
  settings.waitingSince = sent.timestamp
  if (sent.settings.onDemandMode && device.onDemandState === 'Off') device.onDemandState = 'OnDemandPending'
  if (device.traits.has('no signal') || device.traits.has('silent for weeks')) return
  cloud.later(() => {
    if (!settings.waiting || settings.waitingSince !== sent.timestamp) return
    const { waiting } = settings
    settings.waiting = undefined
    settings.appliedAt = Date.now()
    settings.status = isWilling() ? 'Applied' : 'Failed'
    const isPending = device.onDemandState === 'OnDemandPending'
    if (isPending) device.onDemandState = settings.status === 'Failed' ? 'Off' : 'OnDemandEnabled'
    if (settings.status === 'Failed') return
    settings.applied = { ...settings.applied, ...waiting, sdFormatRequired: false, firmwareUploadRequired: false }
    device.lastSyncAt = Date.now()
    if (waiting.sdFormatRequired) device.sdCardFreeSpace = 100
    if (waiting.firmwareUploadRequired) device.firmware = device.model.newestFirmware
    if (waiting.onDemandMode === false) device.onDemandState = 'Off'
  }, 3)
}
