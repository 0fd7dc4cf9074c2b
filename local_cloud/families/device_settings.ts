import { type Family, forUsers, ok, ownState, type UserCall } from '../family'
import type { Device } from '../world/device'
import { type DeviceSettings, leaveSettings, newSettings, settingsToJson } from '../world/device_settings'
import { deviceOf, devicesNamed } from './devices'

const stateOf = ownState(() => ({
  settings: new Map<string, DeviceSettings>(),
  /** By their names. */
  refusing: new Set<string>(),
}))

export function settingsOf(call: Pick<UserCall, 'cloud'>, device: Device): DeviceSettings {
  const { settings } = stateOf(call)
  const known = settings.get(device.key) ?? newSettings(device)
  settings.set(device.key, known)
  return known
}

interface Sent {
  readonly settings: Readonly<Record<string, unknown>>
  readonly timestamp: number
}

function leave(call: UserCall, device: Device, sent: Sent): void {
  const isWilling = () => !stateOf(call).refusing.has(device.name)
  leaveSettings(call.cloud, device, settingsOf(call, device), sent, isWilling)
}

const control: Family = {
  /** Devices that take no settings from now on, as a list of names. */
  'PUT /control/refusing-devices': call => {
    stateOf(call).refusing = new Set(call.body as string[])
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
      leave(call, deviceOf(call), call.body as Sent)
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
      const sent = call.body as Readonly<Record<string, Sent>>
      const devices = devicesNamed(call, Object.keys(sent))
      const refuses = ({ name }: Device) => stateOf(call).refusing.has(name)
      for (const device of devices) if (!refuses(device)) leave(call, device, sent[device.key] as Sent)
      return ok(devices.filter(refuses).map(({ key }) => ({ physicalIdentifier: key })))
    },
  }),
} satisfies Family
