import { BehaviorSubject } from 'rxjs'
import { AppConfig } from '../kernel/app_config'
import type { Value } from '../kernel/state'
import { type FeatureFlag, FeatureFlags } from './feature_flags'

/** Answers what is switched on. Reading never fails: until the flag service has told otherwise, defaults count. */
export class Gatekeeper {
  readonly #told = new BehaviorSubject<ReadonlyMap<string, boolean>>(new Map())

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
  }
}
