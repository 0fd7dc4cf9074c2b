import { demoSettingsByDeviceId, mostRecentDemoDeviceSyncTimeMs } from './demo_devices'
import { shiftDatesToToday } from './shift_dates'

type DemoDevice = keyof typeof demoSettingsByDeviceId

/** Settings that the user has changed since the start of the demo. */
const changed = new Map<string, Readonly<Record<string, unknown>>>()

export const forgetDemoDeviceSettings = (): void => changed.clear()

/** Stores changed settings until the demo ends. The demo's cameras apply them at once, unlike real ones. */
export function saveDemoDeviceSettings(id: DemoDevice, body: unknown): void {
  changed.set(id, { ...changed.get(id), ...(body as { settings: object }).settings })
}

export function getDemoDeviceSettings(id: DemoDevice) {
  const { deviceSettings } = shiftDatesToToday(demoSettingsByDeviceId[id], mostRecentDemoDeviceSyncTimeMs)
  const change = changed.get(id)
  if (!change) return { deviceSettings }
  const values = Object.entries(change).map(([key, value]) => ({ key, value }))
  return { deviceSettings: [...deviceSettings, { values, timestamp: Date.now() }].map(applied) }
}

/** Returns the state of a demo camera. The camera is ready for photos on demand if its settings allow them. */
export function getDemoDeviceState(id: string) {
  const groups = id in demoSettingsByDeviceId ? getDemoDeviceSettings(id as DemoDevice).deviceSettings : []
  const isOn = groups.flatMap(({ values }) => values).findLast(({ key }) => key === 'onDemandMode')?.value
  return { onDemandState: isOn ? 'OnDemandEnabled' : 'Off', newPhotoCounter: 0 }
}

const applied = <T extends object>(group: T) => ({ ...group, status: 'Applied' })
