import type { Site } from '../pictures/manifest'
import { between, type Random } from '../pictures/random'
import { dayMs, hourMs, isoIn, minuteMs } from './clock'
import { type FeederState, newFeederState } from './feeder'
import type { Place, Row, Trait } from './initial_devices'
import { type DeviceModel, modelOf } from './models'
import type { Setup } from './new_devices'
import { numberPlans, type Plan, planFor } from './plans'
import { type User, userToJson } from './user'

interface Share {
  readonly email: string
  isAccepted: boolean
  accessRights: 'FullRights' | 'ViewOnly'
}

export interface Device {
  /** The numeric id of the device, which requests about media and feeders use. */
  readonly id: number
  /** The model code and the IMEI. Most other requests use this to identify the device. */
  readonly key: string
  readonly imei: string
  readonly model: DeviceModel
  readonly owner: User
  readonly site: Site | undefined
  readonly traits: Set<Trait>
  readonly onboardedAt: number
  name: string
  latitude: number
  longitude: number
  /** The direction that the device faces, in degrees. Undefined until the user has set it. */
  rotateAngle: number | undefined
  timezone: string
  estrousDate: string | null
  hasNotifications: boolean
  shares: Share[]
  plan: Plan | undefined
  firmware: string
  lastSyncAt: number
  /** Charge of the battery in percent. */
  battery: number
  sdCardFreeSpace: number
  onDemandState: string
  onDemandError?: string
  newPhotos: number
  /**
   * Status events of the device, such as a pending firmware update, besides those that `eventsOf` derives from its
   * other fields.
   */
  readonly reports: Set<string>
  feeder: FeederState
  setup?: Setup
  /** The progress of moving data from an old device. Undefined unless this device replaces one. */
  replacement?: {
    readonly id: number
    readonly oldKey: string
    status: string
    imageCount?: number
    onboardedAt?: number
    movedAt?: number
  } & Record<'isSettingsTransferred' | 'isLocationTransferred', boolean | null>
}

interface Estate {
  readonly owner: User
  readonly places: readonly Place[]
  readonly firstId: number
  readonly timezone: string
  readonly random: Random
  readonly now: number
}

export function makeDevices({ places, ...estate }: Estate): Device[] {
  const devices = places
    .flatMap(place => place.devices.map(row => ({ place, row })))
    .map(({ place, row }, index) => makeDevice(row, place, estate.firstId + index, estate))
  numberPlans(devices.flatMap(({ plan }) => plan ?? []))
  return devices
}

function makeDevice(row: Row, place: Place, id: number, estate: Omit<Estate, 'places'>): Device {
  const { owner, timezone, random, now } = estate
  const [name, code, site, ...list] = row
  const traits = new Set(list)
  const imei = `86${String(Math.floor(random() * 1e13)).padStart(13, '0')}`
  const model = modelOf(code)
  const isSilent = traits.has('silent for weeks')
  return {
    id,
    key: `${code}_${imei}`,
    imei,
    model,
    owner,
    site,
    traits,
    name,
    timezone,
    onboardedAt: Math.round(now - between(random, 400, 1500) * dayMs),
    latitude: place.latitude + between(random, -0.004, 0.004),
    longitude: place.longitude + between(random, -0.005, 0.005),
    rotateAngle: Math.floor(random() * 360),
    estrousDate: null,
    hasNotifications: !traits.has('quiet'),
    shares: sharesOf(traits),
    plan: planFor(traits, id, model, random, now),
    firmware: traits.has('old firmware') ? `25240.${code}.018` : model.newestFirmware,
    lastSyncAt: Math.round(now - timeSinceSync(traits, random)),
    battery: Math.floor(batteryOf(traits, random)),
    sdCardFreeSpace: traits.has('full card') ? 1 : traits.has('nearly full card') ? 8 : Math.floor(35 + random() * 60),
    onDemandState: traits.has('on demand off') ? 'Off' : isSilent ? 'CameraDisconnected' : 'OnDemandEnabled',
    newPhotos: traits.has('busy') ? 1 + Math.floor(random() * 6) : 0,
    reports: new Set(),
    feeder: newFeederState(traits, now, random),
  }
}

function timeSinceSync(traits: ReadonlySet<Trait>, random: Random): number {
  if (traits.has('silent for weeks')) return between(random, 18, 40) * dayMs
  if (traits.has('no signal')) return between(random, 5, 30) * hourMs
  return (traits.has('busy') ? between(random, 0, 4) : between(random, 3, 50)) * minuteMs
}

const batteryOf = (traits: ReadonlySet<Trait>, random: Random) =>
  traits.has('low battery')
    ? between(random, 3, 14)
    : traits.has('half battery')
      ? between(random, 40, 55)
      : 76 + random() * 24

function sharesOf(traits: ReadonlySet<Trait>): Share[] {
  const dale: Share = { email: 'dale@example.com', isAccepted: true, accessRights: 'FullRights' }
  const guide: Share = { email: 'guide@example.com', isAccepted: true, accessRights: 'ViewOnly' }
  if (traits.has('shared twice')) return [dale, guide]
  if (traits.has('shared')) return [dale]
  if (traits.has('share unanswered')) return [{ ...guide, isAccepted: false }]
  return []
}

export const isOwnedBy = (device: Device, user: User) => device.owner.id === user.id

export const shareWith = (device: Device, user: User) => device.shares.find(({ email }) => email === user.email)

/** Whether the user owns the device, or may change it because its owner shares it with full rights. */
export const hasFullRights = (device: Device, user: User): boolean =>
  isOwnedBy(device, user) || shareWith(device, user)?.accessRights === 'FullRights'

/** Returns the devices that a user owns or has accepted from others, in the user's order. */
export function devicesOf(user: User, devices: readonly Device[]): Device[] {
  const position = ({ id }: Device) => user.order.get(id) ?? -1
  return devices
    .filter(device => isOwnedBy(device, user) || shareWith(device, user)?.isAccepted)
    .sort((one, other) => position(one) - position(other))
}

function lifecycleOf({ traits, setup }: Device) {
  if (setup) return setup.lifecycle
  if (traits.has('suspended')) return 'Suspended'
  if (traits.has('being activated')) return 'Onboarding'
  return traits.has('not activated') ? 'Idle' : 'Active'
}

function simStatusOf({ traits, setup }: Device) {
  if (setup) return setup.sim
  if (traits.has('being activated')) return 'Activation'
  if (traits.has('SIM failed')) return 'ActivationFailed'
  return traits.has('not activated') || traits.has('suspended') ? 'Deactivated' : 'Activated'
}

const typeToJson = ({ category, typeName, code }: DeviceModel) => ({
  category,
  deviceTypeName: typeName,
  isAllInOneSim: true,
  model: code,
})

/** Returns the short description of a device that is part of each of its photos and videos. */
export const deviceReference = (device: Device, user: User) => ({
  name: device.name,
  physicalDeviceIdentifier: device.key,
  deviceType: typeToJson(device.model),
  isForeign: !isOwnedBy(device, user),
  lifecycleState: lifecycleOf(device),
  ownerUser: userToJson(device.owner),
})

export function deviceToJson(device: Device, user: User) {
  const { traits, shares, imei } = device
  const simStatus = simStatusOf(device)
  const sim = (carrier: string, at: number) => ({
    imei,
    iccid: `8901${imei}0${at}`,
    carrier,
    status: simStatus,
    isInUse: at === 0,
  })
  const isOwner = isOwnedBy(device, user)
  const { setup, replacement } = device
  return {
    deviceId: device.id,
    physicalDeviceIdentifier: device.key,
    originalDeviceIdentifier: imei,
    deviceType: { ...typeToJson(device.model), isAllInOneSim: !setup?.isDualSim },
    deviceModel: device.model.code,
    manufacturer: 'Pellgrove',
    carrier: setup?.carrier ?? 'Att',
    ownerUser: userToJson(device.owner),
    latitude: device.latitude,
    longitude: device.longitude,
    rotateAngle: device.rotateAngle ?? null,
    timezone: device.timezone,
    name: device.name,
    lifecycleState: lifecycleOf(device),
    simStatus,
    isDualSim: setup?.isDualSim ?? false,
    isForeign: !isOwner,
    sharedWith: isOwner ? shares.map(({ email }) => email) : [],
    simCards: [sim('Att', 0), sim('Verizon', 1)],
    accessRights: isOwner ? 'FullRights' : (shareWith(device, user)?.accessRights ?? 'ViewOnly'),
    sharedWithCount: isOwner ? shares.length : 0,
    estrousDate: device.estrousDate,
    wasSubscribed: !traits.has('no plan') && !traits.has('not activated'),
    isDeviceNotificationEnabled: device.hasNotifications,
    activeDeviceReplacement: replacement
      ? {
          deviceReplacementId: replacement.id,
          oldDevicePhysicalId: replacement.oldKey,
          status: replacement.status,
          isSettingsTransferred: replacement.isSettingsTransferred,
          isLocationTransferred: replacement.isLocationTransferred,
        }
      : null,
  }
}

const batterySteps = [75, 55, 45, 25, 15, 5]

export const batteryBar = (percent: number) => `Level_${batterySteps.find(step => percent >= step) ?? 5}`

const signalOf = ({ traits }: Device) =>
  traits.has('no signal')
    ? 'NotAvailable'
    : traits.has('poor signal')
      ? 'Poor'
      : traits.has('busy')
        ? 'Excellent'
        : 'Good'

export const stateToJson = ({ onDemandState, onDemandError = 'None', newPhotos, traits }: Device) => ({
  onDemandState,
  onDemandError: traits.has('low battery') && onDemandState === 'PhotoRequestTimeout' ? 'LowBattDay' : onDemandError,
  newPhotoCounter: newPhotos,
})

/** The status fields that all kinds of devices have. They are null until a new device has synced. */
export const healthOf = (device: Device) => {
  const hasSynced = !device.setup || device.setup.lifecycle === 'Active'
  return {
    physicalDeviceIdentifier: device.key,
    lastSyncDateUnixTime: hasSynced ? device.lastSyncAt : null,
    firmwareVersion: hasSynced ? device.firmware : null,
    signalStrength: hasSynced ? signalOf(device) : null,
    batteryLevel: hasSynced ? device.battery : null,
    batteryLevelBar: hasSynced ? batteryBar(device.battery) : null,
  }
}

/** Returns the active events of a device, such as a low battery. */
export function eventsOf(device: Device): string[] {
  const { traits, battery, sdCardFreeSpace, firmware, model, newPhotos, plan, reports } = device
  const { feedLevel } = device.feeder
  const hasFeedLevel = model.code === '527' && !traits.has('not calibrated')
  const events: readonly (readonly [string, boolean])[] = [
    ['NewFWForFOTA', firmware !== model.newestFirmware && !reports.has('PendingFW')],
    ['RedOnBattery', battery < 15],
    ['SdCardFull95Percent', sdCardFreeSpace <= 5],
    ['SdCardAlmostFull', sdCardFreeSpace > 5 && sdCardFreeSpace <= 10],
    ['AtPlanLimit', plan?.photosLeft === 0],
    ['NewPhotos', newPhotos > 0],
    ['LowFeedLevel', hasFeedLevel && feedLevel > 0 && feedLevel <= 20],
    ['EmptyFeedLevel', hasFeedLevel && feedLevel === 0],
    ['FeederMotorJam', traits.has('motor jammed')],
  ]
  return [...events.filter(([, isActive]) => isActive).map(([event]) => event), ...reports]
}

export const onboardDateToJson = ({ onboardedAt, timezone }: Device) => isoIn(timezone, onboardedAt)
