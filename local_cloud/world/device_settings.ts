import type { Cloud } from '../cloud'
import type { Device } from './device'

type Settings = Readonly<Record<string, unknown>>

/** The current settings of a device, and changes that wait on the server until its next sync. */
export interface DeviceSettings {
  applied: Settings
  /** The time that the phone has sent with the latest change that the device has applied or rejected. */
  changedAt: number
  appliedAt: number
  status: 'Applied' | 'Failed'
  waiting: Settings | undefined
  waitingSince: number
}

const commonSettings: Settings = { transmit: true, timeFormat: '12H', temperatureUnits: 'fahrenheit' }

const cameraSettings: Settings = {
  ...commonSettings,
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

/** The settings of the second brand's cameras. This brand has other names for some settings. */
const secondBrandSettings: Settings = {
  ...commonSettings,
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

function defaultSettings({ model, onDemandState, traits, setup }: Device): Settings {
  if (setup && setup.lifecycle !== 'Active') return {}
  const onDemandMode = onDemandState !== 'Off'
  if (traits.has('second brand')) return { ...secondBrandSettings, onDemandMode }
  if (model.code === '527') return { ...commonSettings, cornType: 'wholeCorn', batteryType: 'Lead12Volt', onDemandMode }
  if (model.code === '420') return { ...commonSettings, uploadFrequency: 'every30Mins' }
  const zones = model.panorama === 'Panoramic360' ? 6 : model.panorama === 'Panoramic180' ? 3 : 1
  return {
    ...cameraSettings,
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
  applied: defaultSettings(device),
  changedAt: device.onboardedAt,
  appliedAt: device.onboardedAt,
  status: 'Applied',
  waiting: undefined,
  waitingSince: 0,
})

const toGroup = (status: string, timestamp: number, appliedTimestamp: number | null, settings: Settings) => ({
  status,
  timestamp,
  appliedTimestamp,
  values: Object.entries(settings).map(([key, value]) => ({ key, value })),
})

export const settingsToJson = ({ applied, changedAt, appliedAt, status, waiting, waitingSince }: DeviceSettings) => [
  toGroup(status, changedAt, appliedAt, applied),
  ...(waiting ? [toGroup('Pending', waitingSince, null, waiting)] : []),
]

/**
 * Stores changed settings. The device applies or rejects them when it contacts the server the next time. Devices
 * without a signal never do.
 */
export function storeSettings(
  cloud: Cloud,
  device: Device,
  settings: DeviceSettings,
  sent: { readonly settings: Settings; readonly timestamp: number },
  isAccepted: () => boolean,
): void {
  settings.waiting = { ...settings.waiting, ...sent.settings }
  settings.waitingSince = sent.timestamp
  if (sent.settings.onDemandMode && device.onDemandState === 'Off') device.onDemandState = 'OnDemandPending'
  if (device.traits.has('no signal') || device.traits.has('silent for weeks')) return
  cloud.later(() => {
    if (!settings.waiting || settings.waitingSince !== sent.timestamp) return
    const { waiting } = settings
    settings.waiting = undefined
    settings.changedAt = settings.waitingSince
    settings.appliedAt = Date.now()
    settings.status = isAccepted() ? 'Applied' : 'Failed'
    const isPending = device.onDemandState === 'OnDemandPending'
    if (isPending) device.onDemandState = settings.status === 'Failed' ? 'Off' : 'OnDemandEnabled'
    if (settings.status === 'Failed') return
    settings.applied = {
      ...settings.applied,
      ...waiting,
      firmwareUploadRequired: false,
      // Feeders and weather stations don't have this setting, since they have no storage that can be erased.
      ...('sdFormatRequired' in settings.applied && { sdFormatRequired: false }),
    }
    device.lastSyncAt = Date.now()
    if (waiting.sdFormatRequired) device.sdCardFreeSpace = 100
    if (waiting.firmwareUploadRequired) device.firmware = device.model.newestFirmware
    if (waiting.onDemandMode === false) device.onDemandState = 'Off'
  }, 3)
}
