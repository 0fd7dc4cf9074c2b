import * as z from 'zod/mini'
import { homeScoped } from '../../../kernel/scope'
import { Model } from '../../../models/camera/camera_type'
import { optional } from '../../../models/json'
import { DbProvider } from '../../../storage/db_provider'
import { KeyValueStore } from '../../../storage/key_value_store'
import { type DeviceRecordChange, StoredRecordChange } from '../device_record_use_case'
import type { ConfigurableDevice } from './settings'
import { parseSettings, type SettingsModel, settingsToJson } from './settings_model'

/** A change by the user that the server doesn't have yet. */
export interface PendingChange {
  readonly key: string
  readonly devices: readonly ConfigurableDevice[]
  readonly change: SettingsModel
  /**
   * The values that the app may have shown when the user made the change, by device ID. If the server has different
   * values later, somebody else has changed the settings. Missing if the app didn't know the values.
   */
  readonly seen?: Readonly<Record<string, readonly SettingsModel[]>> | undefined
  /** A change of other data of the devices, such as their name, instead of their settings. `change` is then empty. */
  readonly record?: PendingRecordChange | undefined
  /** Whether a value is copied to other devices, in one request for all of them. */
  readonly isCopy: boolean
  /**
   * Whether the change is sent in the background, without the user waiting for it. Pages show such changes as unsent.
   */
  readonly isInBackground: boolean
  /** When the change was sent. Undefined if it wasn't sent, or if the server certainly hasn't applied it. */
  readonly sentAtMs: number | undefined
}

export interface PendingRecordChange {
  readonly change: DeviceRecordChange
  /**
   * The values that the app may have shown when the user made the change, by device ID. If the server has different
   * values later, somebody else has changed the record.
   */
  readonly seen: Readonly<Record<string, readonly DeviceRecordChange[]>>
}

const StoredChange = z.object({
  key: z.string(),
  devices: z.array(z.object({ id: z.string(), name: z.string(), model: Model, firmware: optional(z.string()) })),
  change: z.record(z.string(), z.unknown()),
  seen: optional(z.record(z.string(), z.array(z.record(z.string(), z.unknown())))),
  record: optional(z.object({ change: StoredRecordChange, seen: z.record(z.string(), z.array(StoredRecordChange)) })),
  isCopy: z.boolean(),
  sentAtMs: optional(z.number()),
})

/** Stores the user's changes until the server has them. */
export class SettingsChangesDbProvider extends DbProvider<z.infer<typeof StoredChange>> {
  static readonly provided = homeScoped(get => new SettingsChangesDbProvider(get(KeyValueStore)))

  constructor(store: KeyValueStore) {
    super(store, 'SettingsChangesDb', StoredChange)
  }

  /** All changes that are stored on the phone, oldest first. */
  async getAll(): Promise<readonly PendingChange[]> {
    const stored = (await this.store.getAll(this.box)).flatMap(record => this.read(record) ?? [])
    return stored
      .toSorted((a, b) => Number(a.key) - Number(b.key))
      .map(({ change, seen = {}, ...rest }) => ({
        ...rest,
        change: parseSettings(change),
        seen: convertEach(seen, parseSettings),
        isInBackground: true,
      }))
  }

  put({ isInBackground: _, change, seen = {}, ...rest }: PendingChange): Promise<boolean> {
    const converted = { change: settingsToJson(change), seen: convertEach(seen, settingsToJson) }
    return this.store.put(this.box, rest.key, { ...rest, ...converted })
  }
}

const convertEach = <From, To>(seen: Readonly<Record<string, readonly From[]>>, convert: (settings: From) => To) =>
  Object.fromEntries(Object.entries(seen).map(([id, all]) => [id, all.map(convert)]))
