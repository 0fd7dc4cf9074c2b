import { type Family, forUsers, ok, ownState, type UserCall } from '../family'
import { type Device, hasFullRights } from '../world/device'
import { type DeviceSettings, newSettings, settingsToJson, storeSettings } from '../world/device_settings'
import { deviceOf, devicesNamed } from './devices'

const stateOf = ownState(() => ({
  settings: new Map<string, DeviceSettings>(),
  /** Names of the devices that reject new settings. */
  rejecting: new Set<string>(),
}))

export function settingsOf(call: Pick<UserCall, 'cloud'>, device: Device): DeviceSettings {
  const { settings } = stateOf(call)
  const current = settings.get(device.key) ?? newSettings(device)
  settings.set(device.key, current)
  return current
}

interface NewSettings {
  readonly settings: Readonly<Record<string, unknown>>
  readonly timestamp: number
}

function queueSettings(call: UserCall, device: Device, sent: NewSettings): void {
  const isAccepted = () => !stateOf(call).rejecting.has(device.name)
  storeSettings(call.cloud, device, settingsOf(call, device), sent, isAccepted)
}

const control: Family = {
  /** Sets which devices reject new settings, as a list of names. */
  'PUT /control/refusing-devices': call => {
    stateOf(call).rejecting = new Set(call.body as string[])
    return ok()
  },
}

export default {
  ...control,
  ...forUsers({
    'GET /api/v2/device-management/devices/:device/settings': call => {
      const device = deviceOf(call)
      return ok({
        physicalDeviceIdentifier: device.key,
        deviceSettings: settingsToJson(settingsOf(call, device)),
      })
    },
    'PUT /api/v1/device-management/devices/:device/settings': call => {
      queueSettings(call, deviceOf(call), call.body as NewSettings)
      return ok()
    },
    'POST /api/v2/device-management/devices/settings': call =>
      ok({
        deviceSettings: devicesNamed(call, call.body as string[]).map(device => ({
          physicalDeviceIdentifier: device.key,
          deviceSettings: settingsToJson(settingsOf(call, device)),
        })),
      }),
    'PUT /api/v2/device-management/devices/settings': call => {
      const sent = call.body as Readonly<Record<string, NewSettings>>
      const accepting = devicesNamed(call, Object.keys(sent)).filter(
        device => hasFullRights(device, call.user) && !stateOf(call).rejecting.has(device.name),
      )
      for (const device of accepting) queueSettings(call, device, sent[device.key] as NewSettings)
      const refused = Object.keys(sent).filter(key => !accepting.some(device => device.key === key))
      return ok(refused.map(physicalIdentifier => ({ physicalIdentifier })))
    },
  }),
} satisfies Family
