import { settingsByDevice } from './demo_devices'

type DemoDevice = keyof typeof settingsByDevice

/** What the user has changed since the demo began. */
const changed = new Map<string, Readonly<Record<string, unknown>>>()

export const forgetDemoSettings = (): void => changed.clear()

/** The demo's cameras take their settings at once. */
export function keepDemoSettings(id: DemoDevice, body: unknown): void {
  changed.set(id, { ...changed.get(id), ...(body as { settings: object }).settings })
}

export function demoSettingsOf(id: DemoDevice) {
  const { deviceSettings } = settingsByDevice[id]
  const change = changed.get(id)
  if (!change) return { deviceSettings }
  const values = Object.entries(change).map(([key, value]) => ({ key, value }))
  return { deviceSettings: [...deviceSettings, { values, timestamp: Date.now() }].map(applied) }
}

const applied = (group: object) => ({ ...group, status: 'Applied' })
