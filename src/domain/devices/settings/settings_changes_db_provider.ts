import * as z from 'zod/mini'
import { inHome } from '../../../kernel/scope'
import { Model } from '../../../models/camera/camera_type'
import { optional } from '../../../models/json'
import { DbProvider } from '../../../storage/db_provider'
import { KeyValueStore } from '../../../storage/key_value_store'
import type { SetDevice } from './settings'
import { type SettingsModel, settingsToJson, toldSettings } from './settings_model'

/** Something that the user has changed and the cloud doesn't have yet. */
export interface WaitingChange {
  readonly key: string
  readonly devices: readonly SetDevice[]
  readonly change: SettingsModel
  /** Of another device's value, to any number of them. */
  readonly isCopy: boolean
  /** Nobody waits for it any more, and the page shows that it is still to come. */
  readonly isLeft: boolean
  /** When it was sent, as long as there is no answer. */
  readonly sentAtMs: number | undefined
}

const StoredChange = z.object({
  key: z.string(),
  devices: z.array(z.object({ id: z.string(), name: z.string(), model: Model, firmware: optional(z.string()) })),
  change: z.record(z.string(), z.unknown()),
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
      .map(({ change, ...rest }) => ({ ...rest, change: toldSettings(change), isLeft: true }))
  }

  put({ isLeft: _, change, ...rest }: WaitingChange): Promise<boolean> {
    return this.store.put(this.box, rest.key, { ...rest, change: settingsToJson(change) })
  }
}
