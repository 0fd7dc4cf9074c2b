import * as z from 'zod/mini'
import { isDeepEqual } from '../../utils/is_deep_equal'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'

// Settings as the server sends them: keys and values. Their meaning is defined in `domain/devices/settings/`.

/** Whether the device has applied its settings. `empty`: the server has none. */
export const SettingsStatus = defineServerEnum({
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
  timestamp: createSchemaWithFallback(roundedDownNumberSchema, 0),
  values: createLenientListSchema(ValueModel, 'setting'),
})
type ValuesModel = z.infer<typeof ValuesModel>

/**
 * Response with the settings of one device, in groups: first the settings that the device has applied, then the pending
 * ones.
 */
export const ListValuesModel = z.object({ deviceSettings: createLenientListSchema(ValuesModel, 'group of settings') })

export const DeviceSettingsResponseModel = z.object({
  deviceSettings: createLenientListSchema(
    z.object({
      physicalDeviceIdentifier: createOptionalSchema(z.string()),
      deviceSettings: createLenientListSchema(ValuesModel, 'group of settings'),
    }),
    'settings of a device',
  ),
})

/** A device that rejected the settings. */
export const DeviceSettingsErrorModel = z.object({ physicalIdentifier: z.string() })

export interface DeviceSettingsAndAppliedState {
  readonly status: SettingsStatus
  readonly timestampMs: number
  readonly values: ReadonlyMap<string, unknown>
  /** Keys of settings that the device hasn't applied yet. */
  readonly onTheWay: ReadonlySet<string>
}

/**
 * Merges groups of settings. If several groups have the same setting, the last one counts. Undefined if there are no
 * groups.
 */
export function mergeAppliedAndPendingSettings(
  groups: readonly ValuesModel[],
): DeviceSettingsAndAppliedState | undefined {
  const [first] = groups
  if (!first) return undefined
  const values = new Map<string, unknown>()
  const onTheWay = new Set<string>()
  for (const group of groups) {
    for (const { key, value } of group.values) {
      // A pending setting is only on its way to the device if its value has changed. Without an earlier value to
      // compare with, that's unknown, so the setting isn't added to `onTheWay`.
      if (group.status === 'pending' && values.has(key) && !isDeepEqual(values.get(key), value)) onTheWay.add(key)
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
