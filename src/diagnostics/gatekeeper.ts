import { BehaviorSubject } from 'rxjs'
import { AppConfig } from '../kernel/app_config'
import { inApp } from '../kernel/scope'
import type { Value } from '../kernel/state'
import { Preferences } from '../platform/preferences'
import { type FeatureFlag, FeatureFlags } from './feature_flags'

const storageKey = 'flags'

/**
 * Answers what is switched on. Reading never fails: until the flag service answers, its last word counts, and without
 * one the defaults.
 */
export class Gatekeeper {
  static readonly provided = inApp(get => new Gatekeeper(get(Preferences)))

  readonly #told: BehaviorSubject<ReadonlyMap<string, boolean>>

  constructor(private readonly store?: Preferences) {
    this.#told = new BehaviorSubject(readFlags(store?.get(storageKey)))
  }

  /** Changes when flags arrive, for views that must read theirs again. */
  get told(): Value<ReadonlyMap<string, boolean>> {
    return this.#told
  }

  isOn(flag: FeatureFlag): boolean {
    const { key, byDefault } = FeatureFlags[flag]
    return this.#told.value.get(key) ?? byDefault
  }

  /** Features that every user in the US region has, and others where the flag service allows them. */
  isRegionFeatureOn(key: string): boolean {
    return AppConfig.userRegion === 'us' || this.#told.value.get(key) === true
  }

  install(told: ReadonlyMap<string, boolean>): void {
    this.#told.next(told)
    this.store?.set(storageKey, JSON.stringify(Object.fromEntries(told)))
  }
}

function readFlags(text: string | undefined): ReadonlyMap<string, boolean> {
  try {
    return new Map(Object.entries(JSON.parse(text ?? '{}')).map(([key, isOn]) => [key, isOn === true]))
  } catch {
    return new Map()
  }
}
