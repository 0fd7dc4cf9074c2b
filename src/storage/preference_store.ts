import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { useDependency } from '../kernel/page_context'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { type ObservableValue, useObservableValue } from '../kernel/state'
import { SynchronousStorage } from '../platform/synchronous_storage'
import { nameInFolder } from './folder_names'

/** Whose choice it is: of everybody who uses this phone, or of the signed-in user, until or beyond their sign-out. */
type PreferenceOwner = 'everybody' | 'user' | 'kept'

/** Typed key of a value that the app stores between starts. */
export interface PreferenceDefinition<T> {
  readonly key: string
  readonly kind: z.ZodMiniType<T>
  readonly byDefault: NoInfer<T>
  readonly owner: PreferenceOwner
}

const definitionFor =
  (owner: PreferenceOwner) =>
  <T>(key: string, kind: z.ZodMiniType<T>, byDefault: NoInfer<T>): PreferenceDefinition<T> => ({
    key,
    kind,
    byDefault,
    owner,
  })

/**
 * A choice that all users of the phone share:
 * `const viewMode = definePreferenceForAllUsers('view', z.enum(['list', 'grid']), 'list')`
 */
export const definePreferenceForAllUsers = definitionFor('everybody')

/** A choice of the signed-in user, deleted at sign-out. */
export const defineUserPreference = definitionFor('user')

/** A choice of the signed-in user that survives sign-out. Deleted when another user signs in. */
export const definePreferenceKeptAfterSignOut = definitionFor('kept')

/**
 * Stores the user's choices. They are read synchronously. A stored value that can't be parsed counts as the default.
 * The choices of a user are only stored by the `PreferenceStore` of their folder.
 */
export class PreferenceStore {
  static readonly provided = provideWhileAppIsOpen(get => new PreferenceStore(get(SynchronousStorage)))

  readonly #values = new Map<string, BehaviorSubject<unknown>>()

  constructor(
    private readonly storage: SynchronousStorage,
    private readonly folders: Partial<Record<PreferenceOwner, string>> = {},
    private readonly preferencesOfAllUsers?: PreferenceStore,
  ) {}

  /** Returns the preferences of a user. They share the choices of all users. `folders` contains names of folders. */
  forUser(folders: Readonly<Record<'user' | 'kept', string>>): PreferenceStore {
    return new PreferenceStore(this.storage, folders, this)
  }

  of<T>(choice: PreferenceDefinition<T>): ObservableValue<T> {
    return this.#subjectOf(choice)
  }

  set<T>(choice: PreferenceDefinition<T>, value: T): void {
    const key = this.#storageKeyOf(choice)
    if (key !== undefined) this.storage.set(key, JSON.stringify(value))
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

  #subjectOf<T>(choice: PreferenceDefinition<T>): BehaviorSubject<T> {
    if (choice.owner === 'everybody' && this.preferencesOfAllUsers) return this.preferencesOfAllUsers.#subjectOf(choice)
    const id = `${choice.owner}.${choice.key}`
    const existing = this.#values.get(id)
    if (existing) return existing as BehaviorSubject<T>
    const value = new BehaviorSubject(this.#read(choice))
    this.#values.set(id, value as BehaviorSubject<unknown>)
    return value
  }

  #read<T>(choice: PreferenceDefinition<T>): T {
    const key = this.#storageKeyOf(choice)
    const text = key === undefined ? undefined : this.storage.get(key)
    if (text === undefined) return choice.byDefault
    try {
      return z.parse(choice.kind, JSON.parse(text))
    } catch {
      return choice.byDefault
    }
  }

  #storageKeyOf({ owner, key }: PreferenceDefinition<unknown>): string | undefined {
    const folder = this.folders[owner]
    if (owner === 'everybody') return key
    return folder === undefined ? undefined : nameInFolder(folder, key)
  }
}

export function useStoredPreference<T>(choice: PreferenceDefinition<T>): readonly [T, (value: T) => void] {
  const preferences = useDependency(PreferenceStore)
  return [useObservableValue(preferences.of(choice)), value => preferences.set(choice, value)]
}
