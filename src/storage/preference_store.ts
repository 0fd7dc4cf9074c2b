import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { useDependency } from '../kernel/page_context'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { type ObservableValue, useObservableValue } from '../kernel/state'
import { SynchronousStorage } from '../platform/synchronous_storage'
import { ClearCacheUseCase } from './clear_cache_use_case'

/** Typed key of a value that the app stores between starts. */
export interface PreferenceDefinition<T> {
  readonly key: string
  readonly kind: z.ZodMiniType<T>
  readonly byDefault: NoInfer<T>
}

const userPrefix = 'user.'
const lastingPrefix = 'lasting.'
const lastingOwnerKey = 'lasting_owner'

/**
 * A choice that all users of the phone share:
 * `const viewMode = definePreferenceForAllUsers('view', z.enum(['list', 'grid']), 'list')`
 */
export function definePreferenceForAllUsers<T>(
  key: string,
  kind: z.ZodMiniType<T>,
  byDefault: NoInfer<T>,
): PreferenceDefinition<T> {
  return { key, kind, byDefault }
}

/** A choice of the signed-in user, deleted at sign-out. */
export function defineUserPreference<T>(
  key: string,
  kind: z.ZodMiniType<T>,
  byDefault: NoInfer<T>,
): PreferenceDefinition<T> {
  return { key: userPrefix + key, kind, byDefault }
}

/** A choice of the signed-in user that survives sign-out. Deleted when another user signs in. */
export function definePreferenceKeptAfterSignOut<T>(
  key: string,
  kind: z.ZodMiniType<T>,
  byDefault: NoInfer<T>,
): PreferenceDefinition<T> {
  return { key: lastingPrefix + key, kind, byDefault }
}

/**
 * Stores the user's choices. They are read synchronously. A stored value that can't be parsed counts as the default.
 */
export class PreferenceStore {
  static readonly provided = provideWhileAppIsOpen(
    get => new PreferenceStore(get(SynchronousStorage), get(ClearCacheUseCase)),
  )

  /** The user who owns the stored choices that survive sign-out. */
  #owner: string | undefined
  readonly #entries = new Map<
    string,
    { readonly choice: PreferenceDefinition<unknown>; readonly value: BehaviorSubject<unknown> }
  >()

  constructor(
    private readonly storage: SynchronousStorage,
    clearCache: ClearCacheUseCase,
  ) {
    clearCache.register('preferences', () => this.#forget(userPrefix), 'localStorage')
  }

  of<T>(choice: PreferenceDefinition<T>): ObservableValue<T> {
    return this.#subjectOf(choice)
  }

  set<T>(choice: PreferenceDefinition<T>, value: T): void {
    if (this.#owner !== undefined && choice.key.startsWith(lastingPrefix))
      this.storage.set(lastingOwnerKey, this.#owner)
    this.storage.set(choice.key, JSON.stringify(value))
    this.#subjectOf(choice).next(value)
  }

  /** Reads the stored value again: another window of the same phone may have changed it. */
  reload<T>(choice: PreferenceDefinition<T>): T {
    const value = this.#read(choice)
    this.#subjectOf(choice).next(value)
    return value
  }

  /** Updates the stored value, which another window may have changed in the meantime. */
  change<T>(choice: PreferenceDefinition<T>, change: (current: T) => T): void {
    this.set(choice, change(this.#read(choice)))
  }

  /**
   * Deletes the choices that survived the last sign-out, unless the same user signs in again. Call this at each
   * sign-in.
   */
  giveLastingTo(userId: number | undefined): void {
    this.#owner = userId === undefined ? undefined : String(userId)
    if (this.#owner !== undefined && this.storage.get(lastingOwnerKey) === this.#owner) return
    this.#forget(lastingPrefix)
    this.storage.set(lastingOwnerKey, undefined)
  }

  #forget(prefix: string): void {
    this.storage.clear(prefix)
    for (const [key, { choice, value }] of this.#entries) if (key.startsWith(prefix)) value.next(choice.byDefault)
  }

  #subjectOf<T>(choice: PreferenceDefinition<T>): BehaviorSubject<T> {
    const entry = this.#entries.get(choice.key)
    if (entry) return entry.value as BehaviorSubject<T>
    const value = new BehaviorSubject(this.#read(choice))
    this.#entries.set(choice.key, {
      choice: choice as PreferenceDefinition<unknown>,
      value: value as BehaviorSubject<unknown>,
    })
    return value
  }

  #read<T>({ key, kind, byDefault }: PreferenceDefinition<T>): T {
    const text = this.storage.get(key)
    if (text === undefined) return byDefault
    try {
      return z.parse(kind, JSON.parse(text))
    } catch {
      return byDefault
    }
  }
}

export function useStoredPreference<T>(choice: PreferenceDefinition<T>): readonly [T, (value: T) => void] {
  const preferences = useDependency(PreferenceStore)
  return [useObservableValue(preferences.of(choice)), value => preferences.set(choice, value)]
}
