import * as z from 'zod/mini'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { SettingsStatus } from '../../../models/camera/device_settings_from_server'
import { DbProvider } from '../../../storage/db_provider'
import { KeyValueStore } from '../../../storage/key_value_store'
import {
  deviceSettingKeys,
  parseSettingsWithoutDefaults,
  type StatusSettingsModel,
  serializeDeviceSettings,
} from './settings_model'

const StoredSettings = z.object({
  settings: z.record(z.string(), z.unknown()),
  status: SettingsStatus.or('other'),
  timestampMs: z.number(),
  onTheWay: z.array(z.string()),
})

/** The last known settings of each device, for use without a connection. */
export class DeviceSettingsDbProvider extends DbProvider<z.infer<typeof StoredSettings>> {
  static readonly provided = provideWhileSignedIn(get => new DeviceSettingsDbProvider(get(KeyValueStore)))

  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, 'DeviceSettingsDb', StoredSettings)
  }

  async find(id: string): Promise<StatusSettingsModel | undefined> {
    const stored = await this.getById(id)
    if (!stored) return undefined
    const onTheWay = deviceSettingKeys.filter(member => stored.onTheWay.includes(member))
    return { ...stored, settings: parseSettingsWithoutDefaults(stored.settings), onTheWay }
  }

  put(id: string, { settings, ...status }: StatusSettingsModel): Promise<boolean> {
    return this.keyValueStore.put(this.box, id, { settings: serializeDeviceSettings(settings), ...status })
  }
}
