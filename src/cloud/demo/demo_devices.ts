// Devices of the demo: two cameras of the user, and one that another user offers to share.

export const demoUser = { email: 'casey.holt@example.com', name: 'Casey', userId: 17079 }
/**
 * Owns the camera in the sharing invitation, so this user must differ from `demoUser`.
 */
const neighbour = { email: 'robin.vale@example.com', name: 'Robin', userId: 17112 }

/**
 * Must equal the `physicalDeviceIdentifier` that `camera` builds from model and IMEI, here '300'
 * and '300300300300300'. Statuses, groups and settings refer to the cameras by these two
 * constants.
 */
export const firstDemoCameraId = '300_300300300300300'
export const secondDemoCameraId = '301_301301301301301'

/**
 * Maps each model to its product line. A new model has to be added here first, because `Model` is
 * derived from the keys.
 */
const kinds = { '300': 'Ridge', '301': 'Hollow', '309': 'Bramble' }
type Model = keyof typeof kinds

/** Product lines of the demo's cameras. The prices of plans refer to these names. */
export const demoCameraProductLines = Object.values(kinds)

/**
 * What differs between the cameras. The IMEI stays a string: `asOfToday` would take a number of
 * that size for a moment and move it.
 */
interface Device {
  readonly model: Model
  readonly imei: string
  readonly deviceId: number
  readonly name: string
  readonly latitude: number
  readonly longitude: number
}

/**
 * Builds a full device record. `model` and `imei` are taken out of the spread because the record
 * carries them under other names. The rest holds for a camera of the demo's user that isn't
 * shared, so callers override what differs by placing it after the spread.
 */
const camera = ({ model, imei, ...device }: Device) => ({
  ...device,
  physicalDeviceIdentifier: `${model}_${imei}`,
  originalDeviceIdentifier: imei,
  deviceModel: model,
  deviceType: {
    category: kinds[model],
    deviceTypeName: `${kinds[model]} [${model}]`,
    isAllInOneSim: true,
    model,
  },
  ownerUser: demoUser,
  manufacturer: 'Pellgrove',
  carrier: 'Att',
  timezone: 'US/Central',
  lifecycleState: 'Active',
  simStatus: 'Activated',
  isDualSim: false,
  isForeign: false,
  sharedWith: [] as readonly string[],
  simCards: [
    { imei, iccid: `${imei}0000000`, carrier: 'Att', status: 'Activated', isInUse: true },
    { imei, iccid: `${imei}0000001`, carrier: 'Verizon', status: 'Activated', isInUse: true },
  ],
})

/**
 * The properties after the spread replace the defaults, so the order matters: with the spread
 * last, `sharedWith` would be empty again.
 */
export const firstDemoCamera = {
  ...camera({
    model: '300',
    imei: '300300300300300',
    deviceId: 31697,
    name: 'SOUTH LEVY',
    latitude: 32.00766462827865,
    longitude: -99.99142057495152,
  }),
  sharedWith: ['jamie.lund@example.com'],
  sharedWithCount: 1,
}

export const secondDemoCamera = camera({
  model: '301',
  imei: '301301301301301',
  deviceId: 31698,
  name: 'QUARROW CAM',
  latitude: 32.01529539995609,
  longitude: -99.99483765315266,
})

export const demoCameras = [firstDemoCamera, secondDemoCamera]

/**
 * This camera is missing from `demoCameras`, since the invitation is still open. The overrides
 * make it a foreign device of the other user.
 */
export const demoDeviceSharingInvitations = [
  {
    ...camera({
      model: '309',
      imei: '309309309309777',
      deviceId: 31540,
      name: 'RIVER BEND',
      latitude: 56.34616867803456,
      longitude: 43.87554572655236,
    }),
    ownerUser: neighbour,
    isForeign: true,
  },
]

/**
 * The sync times are in milliseconds. `asOfToday` tells them from seconds by their size, with 1e11
 * as the limit.
 */
export const demoCameraStatuses = [
  {
    physicalDeviceIdentifier: firstDemoCameraId,
    lastSyncDateUnixTime: 1685450351820,
    firmwareVersion: '1.2.0',
    signalStrength: 'Excellent',
    batteryLevelBar: 'Level_75',
    externalBatteryLevel: 80,
    externalBatteryLevelBar: 'Bar_3',
    sdCardFreeSpace: 100,
  },
  {
    physicalDeviceIdentifier: secondDemoCameraId,
    lastSyncDateUnixTime: 1684849303340,
    firmwareVersion: '1.2.1',
    signalStrength: 'Excellent',
    batteryLevelBar: 'Level_75',
    sdCardFreeSpace: 100,
  },
]

/**
 * Currently the sync of the first camera. The second one synced almost seven days earlier.
 */
export const mostRecentDemoDeviceSyncTimeMs = Math.max(
  ...demoCameraStatuses.map(({ lastSyncDateUnixTime }) => lastSyncDateUnixTime),
)

export const demoCameraGroups = [
  { id: 12, groupName: 'Outdoors', devicePhysicalIds: [firstDemoCameraId] },
  { id: 42, groupName: 'Forest', devicePhysicalIds: [] },
]

export const demoDeviceStatusEventTypes = [
  { event: 'NewFWForFOTA', eventType: 'Persistent' },
  { event: 'PendingFW', eventType: 'Persistent' },
  { event: 'UpdatedFW', eventType: 'OneTimeReport' },
  { event: 'SdCardAlmostFull', eventType: 'Persistent' },
  { event: 'RedOnBattery', eventType: 'Persistent' },
  { event: 'AtPlanLimit', eventType: 'Persistent' },
  { event: 'NewPhotos', eventType: 'OneTimeReport' },
  { event: 'DvrMode', eventType: 'Persistent' },
  { event: 'FeedbackRequired', eventType: 'Persistent' },
  { event: 'DeviceShared', eventType: 'Persistent' },
  { event: 'CardNearlyExpired', eventType: 'Persistent' },
  { event: 'SdFormatRequired', eventType: 'Persistent' },
]

/**
 * The event names must occur in the list of types above. The second identifier is that of the
 * camera in the sharing invitation, which has no constant.
 */
export const demoDeviceStatusEvents = [
  { physicalDeviceIdentifier: secondDemoCameraId, events: ['DvrMode'] },
  { physicalDeviceIdentifier: '309_309309309309777', events: ['DeviceShared'] },
]

type Settings = Readonly<Record<string, string | number | boolean>>

const commonSettings: Settings = {
  sdFormatRequired: false,
  sensitivity: 'high',
  videoLength: 10,
  delayPhoto: 5,
  resolutionPhoto: '8MP',
  firmwareUploadRequired: false,
  reduceBlur: 'standard',
  burstInterval: 1,
  photoBurst: 1,
  transmit: true,
  temperatureUnits: 'fahrenheit',
  uploadTime: '00:00',
  uploadFrequency: 'instant',
  operatingHoursEnd: '17:00',
  operatingHoursStart: '08:00',
  informationBar: true,
  operatingMode: 'alwaysOn',
  timeFormat: '12H',
}

/**
 * Merges the settings of one camera over the common ones and turns them into a list of key and
 * value pairs. A key that occurs in both appears once, with the camera's value. The first camera
 * gets 18 common and 5 own settings, so 23 pairs.
 */
const deviceSettings = (status: string, timestamp: number, settings: Settings) => ({
  deviceSettings: [
    {
      status,
      timestamp,
      values: Object.entries({ ...commonSettings, ...settings }).map(([key, value]) => ({ key, value })),
    },
  ],
})

/**
 * On-demand mode is on for the second camera only, so the demo reports the state of one camera
 * until the user turns the mode on for the other.
 */
export const demoSettingsByDeviceId = {
  [firstDemoCameraId]: deviceSettings('Pending', 1684848557675, {
    mode: 'video',
    enableAudio: true,
    videoResolution: '1280x720_30fps',
    onDemandMode: false,
    dvrMode: false,
  }),
  [secondDemoCameraId]: deviceSettings('Applied', 1684849331366, { mode: 'image', onDemandMode: true, dvrMode: true }),
}
