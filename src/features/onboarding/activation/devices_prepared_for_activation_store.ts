import * as z from 'zod/mini'
import { getMillisecondsSince } from '../../../kernel/clock'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { defineUserPreference, PreferenceStore } from '../../../storage/preference_store'

/** After this time, the user has to prepare the device again, since it may contain another memory card by then. */
const validForMs = 60 * 60_000

/**
 * The time at which the user prepared each device for activation, by device ID. It's stored, because the phone may
 * close the app while the SIM card is being activated.
 */
const preparedDevices = defineUserPreference('prepared_devices', z.record(z.string(), z.number()), {})

/** Remembers which devices the user has prepared for activation. The user has agreed to erase their storage. */
export class DevicesPreparedForActivationStore {
  static readonly provided = provideWhileSignedIn(get => new DevicesPreparedForActivationStore(get(PreferenceStore)))

  constructor(private readonly preferences: PreferenceStore) {}

  add(id: string): void {
    this.preferences.change(preparedDevices, others => ({ ...others, [id]: Date.now() }))
  }

  has(id: string): boolean {
    return getMillisecondsSince(this.preferences.of(preparedDevices).value[id] ?? 0) < validForMs
  }

  /**
   * Forgets that the user has prepared the device. Call this when the device is active. Before another activation,
   * the user then has to agree again that the storage is erased.
   */
  forget(id: string): void {
    const { [id]: preparedAt, ...others } = this.preferences.of(preparedDevices).value
    if (preparedAt !== undefined) this.preferences.set(preparedDevices, others)
  }
}
