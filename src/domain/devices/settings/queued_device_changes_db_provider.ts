import * as z from 'zod/mini'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { Model } from '../../../models/camera/product_model_and_device_type'
import { createOptionalSchema } from '../../../models/json_schemas'
import { DbProvider } from '../../../storage/db_provider'
import { type JsonObject, KeyValueStore } from '../../../storage/key_value_store'
import { type ChangedDeviceDetails, changedDeviceDetailsSchema } from '../device_details_change_use_case'
import type { DeviceToConfigure } from './settings'
import { parseSettingsWithoutDefaults, type SettingsModel, serializeDeviceSettings } from './settings_model'

/** A change of settings by the user. */
export interface SettingsChange {
  readonly kind: 'settings'
  readonly change: SettingsModel
  /**
   * The values that the app may have shown when the user made the change, by device ID. If the server has different
   * values later, somebody else has changed the settings. Devices are missing if the app didn't know their values.
   */
  readonly seen: Readonly<Record<string, readonly SettingsModel[]>>
}

/** A change of the devices' details by the user, such as their name or location. */
export interface DetailsChange {
  readonly kind: 'details'
  readonly change: ChangedDeviceDetails
  /** Like `seen` of a `SettingsChange`. */
  readonly seen: Readonly<Record<string, readonly ChangedDeviceDetails[]>>
}

/** A change by the user that the server doesn't have yet. */
export interface QueuedDeviceChange<Content = SettingsChange | DetailsChange> {
  readonly key: string
  readonly devices: readonly DeviceToConfigure[]
  readonly content: Content
  /** Whether a value is copied to other devices, in one request for all of them. */
  readonly isCopy: boolean
  /**
   * Whether the change is sent in the background, without the user waiting for it. Pages show such changes as unsent.
   */
  readonly isInBackground: boolean
}

const jsonObjectSchema = z.record(z.string(), z.unknown())

const StoredChange = z.object({
  key: z.string(),
  devices: z.array(
    z.object({ id: z.string(), name: z.string(), model: Model, firmware: createOptionalSchema(z.string()) }),
  ),
  content: z.discriminatedUnion('kind', [
    z.object({
      kind: z.literal('settings'),
      change: jsonObjectSchema,
      seen: z.record(z.string(), z.array(jsonObjectSchema)),
    }),
    z.object({
      kind: z.literal('details'),
      change: changedDeviceDetailsSchema,
      seen: z.record(z.string(), z.array(changedDeviceDetailsSchema)),
    }),
  ]),
  isCopy: z.boolean(),
})

/** Stores the user's changes until the server has them. */
export class QueuedDeviceChangesDbProvider extends DbProvider<z.infer<typeof StoredChange>> {
  static readonly provided = provideWhileSignedIn(get => new QueuedDeviceChangesDbProvider(get(KeyValueStore)))

  /** Keys of the changes that this window has read or stored. */
  readonly #storedKeys = new Set<string>()

  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, 'SettingsChangesDb', StoredChange)
  }

  /** All changes that are stored on the phone, oldest first. */
  async getAll(): Promise<readonly QueuedDeviceChange[]> {
    const stored = (await this.keyValueStore.getAll(this.box)).flatMap(record => this.read(record) ?? [])
    for (const { key } of stored) {
      this.#storedKeys.add(key)
      lastKey = Math.max(lastKey, Number(key))
    }
    return stored
      .toSorted((a, b) => Number(a.key) - Number(b.key))
      .map(({ content, ...rest }) => ({
        ...rest,
        content: content.kind === 'details' ? content : convertSettings(content, parseSettingsWithoutDefaults),
        isInBackground: true,
      }))
  }

  /** Stores a change. Doesn't restore one that another window has deleted after sending it. */
  async put(change: QueuedDeviceChange): Promise<boolean> {
    const { key } = change
    const isStored = this.#storedKeys.has(key)
      ? await this.keyValueStore.change(this.box, { [key]: stored => stored && toJson(change) })
      : await this.keyValueStore.put(this.box, key, toJson(change))
    if (isStored) this.#storedKeys.add(key)
    return isStored
  }

  /**
   * Several windows of the app can have the same unsent change. The first one to send it deletes it from the phone. The
   * others must not send it later, since the settings may have been changed again in the meantime.
   */
  async wasSentByOtherWindow(key: string): Promise<boolean> {
    return this.#storedKeys.has(key) && (await this.keyValueStore.get(this.box, key)) === undefined
  }
}

const toJson = ({ isInBackground: _, content, ...rest }: QueuedDeviceChange): JsonObject => ({
  ...rest,
  content: content.kind === 'details' ? content : convertSettings(content, serializeDeviceSettings),
})

let lastKey = 0

/**
 * Returns the key of a new change: the current time in milliseconds, but always higher than the previous key and those
 * of the stored changes, even if the phone's clock was set back. The keys keep the changes in order.
 */
export function createQueuedChangeKey(): string {
  lastKey = Math.max(Date.now(), lastKey + 1)
  return String(lastKey)
}

const convertSettings = <From, To>(
  { change, seen }: { readonly change: From; readonly seen: Readonly<Record<string, readonly From[]>> },
  convert: (settings: From) => To,
) => ({
  kind: 'settings' as const,
  change: convert(change),
  seen: Object.fromEntries(Object.entries(seen).map(([id, all]) => [id, all.map(convert)])),
})
