import { BehaviorSubject } from 'rxjs'
import { AppConfig } from '../../kernel/app_config'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { SynchronousStorage } from '../../platform/synchronous_storage'
import { type FeatureFlagName, FeatureFlags } from './feature_flags'

const storageKey = 'flags'

/**
 * Provides the feature flags. Until they are loaded, uses the flags that were stored at the last start, or the defaults
 * if there are none.
 */
export class Gatekeeper {
  static readonly provided = provideWhileAppIsOpen(get => new Gatekeeper(get(SynchronousStorage)))

  readonly #flags: BehaviorSubject<ReadonlyMap<string, boolean>>

  constructor(private readonly storage?: SynchronousStorage) {
    this.#flags = new BehaviorSubject(readFlags(storage?.get(storageKey)))
  }

  /** The loaded flags by key. Emits when they have been loaded again, so that components can update. */
  get flags(): ObservableValue<ReadonlyMap<string, boolean>> {
    return this.#flags
  }

  isOn(flag: FeatureFlagName): boolean {
    const { key, byDefault } = FeatureFlags[flag]
    return this.#flags.value.get(key) ?? byDefault
  }

  /** Whether a regional feature is on: always for users in the US region, for others only if its flag is on. */
  isRegionFeatureOn(key: string): boolean {
    return AppConfig.userRegion === 'us' || this.#flags.value.get(key) === true
  }

  install(flags: ReadonlyMap<string, boolean>): void {
    this.#flags.next(flags)
    this.storage?.set(storageKey, JSON.stringify(Object.fromEntries(flags)))
  }
}

function readFlags(text: string | undefined): ReadonlyMap<string, boolean> {
  try {
    return new Map(Object.entries(JSON.parse(text ?? '{}')).map(([key, isOn]) => [key, isOn === true]))
  } catch {
    return new Map()
  }
}
