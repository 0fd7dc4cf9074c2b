import * as z from 'zod/mini'
import { inHome } from '../../../kernel/scope'
import { Model } from '../../../models/camera/camera_type'
import { optional } from '../../../models/json'
import { DbProvider } from '../../../storage/db_provider'
import { KeyValueStore } from '../../../storage/key_value_store'
import { type RecordChange, StoredRecordChange } from '../device_record_use_case'
import type { SetDevice } from './settings'
import { type SettingsModel, settingsToJson, toldSettings } from './settings_model'

/** Something that the user has changed and the cloud doesn't have yet. */
export interface WaitingChange {
  readonly key: string
  readonly devices: readonly SetDevice[]
  readonly change: SettingsModel
  /** All that each device may have been set to when the user changed it, of what is changed. Missing where nobody knew. */
  readonly seen?: Readonly<Record<string, readonly SettingsModel[]>> | undefined
  /** What was written on the devices' records, and then nothing is changed of how they are set. */
  readonly record?: WaitingRecordChange | undefined
  /** Of another device's value, to any number of them. */
  readonly isCopy: boolean
  /** Nobody waits for it any more, and the page shows that it is still to come. */
  readonly isLeft: boolean
  /** When it was sent, as long as there is no answer. */
  readonly sentAtMs: number | undefined
}

export interface WaitingRecordChange {
  readonly change: RecordChange
  /** All that each device's record may have said when the user changed it. */
  readonly seen: Readonly<Record<string, readonly RecordChange[]>>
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

/** Keeps what the user has changed until the cloud has it. */
export class SettingsChangesDbProvider extends DbProvider<z.infer<typeof StoredChange>> {
  static readonly provided = inHome(get => new SettingsChangesDbProvider(get(KeyValueStore)))

  constructor(store: KeyValueStore) {
    super(store, 'SettingsChangesDb', StoredChange)
  }

  /** The oldest first. */
  async getAll(): Promise<readonly WaitingChange[]> {
    const stored = (await this.store.getAll(this.box)).flatMap(record => this.read(record) ?? [])
    return stored
      .toSorted((a, b) => Number(a.key) - Number(b.key))
      .map(({ change, seen = {}, ...rest }) => ({
        ...rest,
        change: toldSettings(change),
        seen: eachOf(seen, toldSettings),
        isLeft: true,
      }))
  }

  put({ isLeft: _, change, seen = {}, ...rest }: WaitingChange): Promise<boolean> {
    const written = { change: settingsToJson(change), seen: eachOf(seen, settingsToJson) }
    return this.store.put(this.box, rest.key, { ...rest, ...written })
  }
}

const eachOf = <From, To>(seen: Readonly<Record<string, readonly From[]>>, convert: (settings: From) => To) =>
  Object.fromEntries(Object.entries(seen).map(([id, all]) => [id, all.map(convert)]))
