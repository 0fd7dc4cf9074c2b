import * as z from 'zod/mini'
import { sameValue } from '../../utils/same_value'
import { listOf, optional, whole, wireEnum, withDefault } from '../json'

// Settings as the cloud tells them: keys with values. What they mean is known where the settings of devices live.

/** How far the settings have come on their way to the device. `empty`: the cloud has none. */
export const SettingsStatus = wireEnum({
  failed: 'Failed',
  applied: 'Applied',
  pending: 'Pending',
  empty: 'empty',
  other: 'other',
})
export type SettingsStatus = (typeof SettingsStatus.members)[number]

const ValueModel = z.object({ key: z.string(), value: z.optional(z.unknown()) })

const ValuesModel = z.object({
  status: SettingsStatus.or('other'),
  timestamp: withDefault(whole, 0),
  values: listOf(ValueModel, 'setting'),
})
export type ValuesModel = z.infer<typeof ValuesModel>

/** The answer for one device. Its groups are told in turn: what it has, and what is on its way. */
export const ListValuesModel = z.object({ deviceSettings: listOf(ValuesModel, 'group of settings') })

/** The answer for several devices. */
export const DeviceSettingsResponseModel = z.object({
  deviceSettings: listOf(
    z.object({
      physicalDeviceIdentifier: optional(z.string()),
      deviceSettings: listOf(ValuesModel, 'group of settings'),
    }),
    'settings of a device',
  ),
})

/** A device that refused. */
export const DeviceSettingsErrorModel = z.object({ physicalIdentifier: z.string() })

/** All that is known of a device's settings. */
export interface DeviceValues {
  readonly status: SettingsStatus
  readonly timestampMs: number
  readonly values: ReadonlyMap<string, unknown>
  /** The keys whose values the device has yet to take. */
  readonly onTheWay: ReadonlySet<string>
}

/** Nothing when the cloud has no settings for the device. A later group's value goes before an earlier one's. */
export function foldValues(groups: readonly ValuesModel[]): DeviceValues | undefined {
  const [first] = groups
  if (!first) return undefined
  const values = new Map<string, unknown>()
  const onTheWay = new Set<string>()
  for (const group of groups) {
    for (const { key, value } of group.values) {
      // Who tells only what is on its way doesn't tell what is new in it.
      if (group.status === 'pending' && values.has(key) && !sameValue(values.get(key), value)) onTheWay.add(key)
      values.set(key, value)
    }
  }
  return {
    status: groups.some(({ status }) => status === 'pending') ? 'pending' : first.status,
    timestampMs: Math.max(...groups.map(({ timestamp }) => timestamp)),
    values,
    onTheWay,
  }
}
