import { forUsers, ok, Refusal, type UserCall } from '../family'
import {
  type Device,
  devicesOf,
  deviceToJson,
  eventsOf,
  hasFullRights,
  healthOf,
  isOwnedBy,
  onboardDateToJson,
  shareWith,
  stateToJson,
} from '../world/device'
import { updateFeeders } from '../world/feeder'
import { takesPictures } from '../world/models'
import type { User } from '../world/user'
import { stationToJson } from '../world/weather_station'

/** Returns the user's devices with these physical identifiers, or all of them if the list is empty. */
export function devicesNamed({ cloud, user }: UserCall, keys: readonly string[] = []): Device[] {
  const devices = devicesOf(user, cloud.world.devices)
  return keys.length === 0 ? devices : devices.filter(({ key }) => keys.includes(key))
}

export const ownDevices = ({ cloud, user }: UserCall): Device[] =>
  cloud.world.devices.filter(device => isOwnedBy(device, user))

/** Returns the devices with a share offer that the user hasn't accepted or declined yet. */
export const devicesOffered = ({ cloud, user }: UserCall): Device[] =>
  cloud.world.devices.filter(device => shareWith(device, user)?.isAccepted === false)

/** What users may do with a device. */
const rights = {
  view: (device: Device, user: User) => devicesOf(user, [device]).length > 0,
  change: (device: Device, user: User) => rights.view(device, user) && hasFullRights(device, user),
  /** Share a device, or change its plan. */
  manage: isOwnedBy,
}

/** The right that a request needs, unless its handler requires another one. */
function rightFor({ method, path }: UserCall): keyof typeof rights {
  if (method === 'GET') return 'view'
  return /\/(share|subscription-management)\//.test(path) ? 'manage' : 'change'
}

/** Throws a `Refusal` unless the user has the right that the request needs. */
export function requireRight(call: UserCall, device: Device, right = rightFor(call)): void {
  if (!rights[right](device, call.user)) throw new Refusal(403, 'UserDoesNotHavePermissionToDevice')
}

/** Returns the device with this `key` or `id`. Throws a `Refusal` if it's gone, or if the user lacks the right to it. */
export function requireDevice(call: UserCall, keyOrId: string | number | null | undefined, right = rightFor(call)) {
  const found = call.cloud.world.devices.find(({ id, key }) => key === keyOrId || String(id) === String(keyOrId))
  if (!found) throw new Refusal(404, 'DeviceDoesNotExist')
  requireRight(call, found, right)
  return found
}

/** Like `requireDevice`, for the device in the request's path. */
export const deviceOf = (call: UserCall, right = rightFor(call)): Device =>
  requireDevice(call, call.values.device, right)

const requestedDevices = (call: UserCall) => devicesNamed(call, call.query.getAll('physicalDeviceIdentifier[]'))

/** Leaves out some events that devices report, such as `SdCardFull95Percent`, as the vendor's list does. */
const persistentEvents = [
  'NewFWForFOTA',
  'PendingFW',
  'SdCardAlmostFull',
  'RedOnBattery',
  'AtPlanLimit',
  'DvrMode',
  'FeedbackRequired',
  'DeviceShared',
  'CardNearlyExpired',
  'SdFormatRequired',
]
const oneTimeEvents = ['UpdatedFW', 'NewPhotos']

export default forUsers({
  /** Refuses the request if the user has none of the devices in it. */
  'POST /api/v2/device-management/devices': call => {
    const { physicalDeviceIdentifier: keys = [] } = (call.body ?? {}) as { physicalDeviceIdentifier?: string[] }
    const devices = devicesNamed(call, keys)
    if (devices.length === 0) for (const key of keys) requireDevice(call, key, 'view')
    return ok(devices.map(device => deviceToJson(device, call.user)))
  },
  'GET /api/v2/device-management/devices/state': call =>
    ok(
      requestedDevices(call).map(device => ({
        physicalDeviceIdentifiers: device.key,
        deviceState: stateToJson(device),
      })),
    ),
  'GET /api/v4/device-management/devices/status': call => {
    const devices = requestedDevices(call)
    return ok({
      cameraStatuses: devices.filter(({ model }) => takesPictures(model)).map(cameraStatus),
      pwsStatuses: devices.filter(({ model }) => model.code === '420').map(stationToJson),
    })
  },
  'GET /api/v1/device-management/devices/active-status-changed-events': call =>
    ok([
      ...updateFeeders(devicesNamed(call), call.cloud.world.feederPrograms)
        .map(device => ({ physicalDeviceIdentifier: device.key, events: eventsOf(device) }))
        .filter(active => active.events.length > 0),
      ...devicesOffered(call).map(({ key }) => ({ physicalDeviceIdentifier: key, events: ['DeviceShared'] })),
    ]),
  'GET /api/v1/device-management/devices/status-changed-events': () =>
    ok([
      ...persistentEvents.map(event => ({ event, eventType: 'Persistent' })),
      ...oneTimeEvents.map(event => ({ event, eventType: 'OneTimeReport' })),
    ]),
  'GET /api/v1/device-management/device/:device/onboard-date': call => ok(onboardDateToJson(deviceOf(call))),
  'GET /api/v1/device-management/issues/check': call => {
    const [device] = devicesNamed(call, [call.query.get('physicalDeviceId') ?? ''])
    return ok(device ? issueOf(device) : 'NoIssues')
  },
  'GET /api/v1/firmware-management/firmware/metadata/current': call => {
    const device = devicesNamed(call).find(({ imei }) => imei === call.query.get('imei'))
    if (!device || device.firmware === device.model.newestFirmware) throw new Refusal(400, 'FirmwareNotFound')
    const { code, newestFirmware } = device.model
    return ok({
      firmwareDeviceType: code,
      version: newestFirmware,
      changelogContent: 'Better night pictures. The battery lasts longer with a weak signal.',
      firmwareFilename: `${code}_${newestFirmware}.JL7Z`,
      firmwareSize: 519_068,
    })
  },
  'PATCH /api/v1/device-management/devices/firmware/update': call => {
    for (const device of (call.body as string[]).map(key => requireDevice(call, key))) {
      device.reports.add('PendingFW')
      call.cloud.later(() => {
        device.firmware = device.model.newestFirmware
        device.reports.delete('PendingFW')
      }, 20)
    }
    return ok()
  },
  'POST /api/v1/device-management/devices/:device/sd-card-format': call => {
    const device = deviceOf(call)
    call.cloud.later(() => {
      device.sdCardFreeSpace = 100
      for (const report of ['SdCardNotWritable', 'SdCardCorrupt', 'SdFormatRequired']) device.reports.delete(report)
    }, 2)
    return ok()
  },
  'PATCH /api/v4/device-management/devices/:device/estrous-date': call => {
    const { month, day } = call.body as { month: number; day: number }
    const twoDigits = (value: number) => String(value).padStart(2, '0')
    deviceOf(call).estrousDate = `${twoDigits(month)}-${twoDigits(day)}`
    return ok()
  },
  /** Responds with the refused changes. */
  'PUT /api/v1/device-management/devices/sync': call =>
    ok(
      (call.body as DeviceSync[]).flatMap(change => {
        try {
          applySync(call, change)
          return []
        } catch (error) {
          if (!(error instanceof Refusal)) throw error
          const { syncContent: _, ...action } = change
          return { ...action, error: { code: error.code, message: error.message } }
        }
      }),
    ),
  'POST /api/v1/device-management/ordered-devices': ({ user, body }) => {
    for (const { deviceId, orderId } of body as { deviceId: number; orderId: number }[])
      user.order.set(deviceId, orderId)
    return ok()
  },
})

const cameraStatus = (device: Device) => ({
  ...healthOf(device),
  externalBatteryLevel: device.traits.has('solar') ? 80 : null,
  externalBatteryLevelBar: device.traits.has('solar') ? 'Bar_3' : null,
  sdCardCountOfImages: (100 - device.sdCardFreeSpace) * 97,
  sdCardFreeSpace: device.sdCardFreeSpace,
  sdCardCountOfVideos: (100 - device.sdCardFreeSpace) * 3,
  deviceState: stateToJson(device),
})

function issueOf({ plan, firmware, model, traits }: Device): string {
  if (traits.has('SIM failed')) return 'SimActivationFailure'
  if (traits.has('suspended')) return 'CameraSuspended'
  if (!plan || plan.status === 'Reactivation') return 'NoActivePlan'
  if (plan.status === 'ActiveNotPaid') return 'BillingProblems'
  if (plan.photosLeft === 0) return 'PlanLimitReached'
  return firmware === model.newestFirmware ? 'NoIssues' : 'NewFwAvailable'
}

interface DeviceSync {
  readonly physicalDeviceIdentifier: string
  readonly actionType: string
  readonly syncContent: Record<'longitude' | 'latitude' | 'angle', number | null> &
    Record<'name' | 'timezone', string | null>
}

function applySync(call: UserCall, { physicalDeviceIdentifier, actionType, syncContent }: DeviceSync): void {
  if (actionType === 'Removed') {
    removeDevice(call, requireDevice(call, physicalDeviceIdentifier, 'view'))
    return
  }
  const device = requireDevice(call, physicalDeviceIdentifier)
  device.longitude = syncContent.longitude ?? device.longitude
  device.latitude = syncContent.latitude ?? device.latitude
  device.rotateAngle = syncContent.angle ?? device.rotateAngle
  device.name = syncContent.name ?? device.name
  device.timezone = syncContent.timezone ?? device.timezone
}

/** Removes the device for everyone if the user owns it, otherwise only for this user. */
function removeDevice({ cloud, user }: UserCall, device: Device): void {
  if (isOwnedBy(device, user)) cloud.world.devices.splice(cloud.world.devices.indexOf(device), 1)
  device.shares = device.shares.filter(({ email }) => email !== user.email)
  for (const group of user.groups) group.devices = group.devices.filter(key => key !== device.key)
}
