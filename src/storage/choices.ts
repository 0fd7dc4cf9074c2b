import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { useInstance } from '../kernel/page_context'
import { inApp } from '../kernel/scope'
import { useValue, type Value } from '../kernel/state'
import { Preferences } from '../platform/preferences'
import { ClearCacheUseCase } from './clear_cache_use_case'

/** Something that the app remembers from one start to the next. */
export interface Choice<T> {
  readonly key: string
  readonly kind: z.ZodMiniType<T>
  readonly byDefault: NoInfer<T>
}

const userPrefix = 'user.'
const lastingPrefix = 'lasting.'
const lastingOwnerKey = 'lasting_owner'

/** Stays on the phone, whoever uses it: `const viewMode = phoneChoice('view', z.enum(['list', 'grid']), 'list')` */
export function phoneChoice<T>(key: string, kind: z.ZodMiniType<T>, byDefault: NoInfer<T>): Choice<T> {
  return { key, kind, byDefault }
}

/** Belongs to the signed-in user, and goes with them. */
export function userChoice<T>(key: string, kind: z.ZodMiniType<T>, byDefault: NoInfer<T>): Choice<T> {
  return { key: userPrefix + key, kind, byDefault }
}

/**
 * Belongs to the user as well, who has made it with some care: it waits for them while they are signed out, and goes when
 * someone else signs in.
 */
export function lastingChoice<T>(key: string, kind: z.ZodMiniType<T>, byDefault: NoInfer<T>): Choice<T> {
  return { key: lastingPrefix + key, kind, byDefault }
}

/** The one place where choices are remembered. Each is known at once; one that can't be read any more is the default. */
export class Choices {
  static readonly provided = inApp(get => new Choices(get(Preferences), get(ClearCacheUseCase)))

  /** Nothing is written of a user who has left nothing to find again. */
  #owner: string | undefined
  readonly #known = new Map<string, { readonly choice: Choice<unknown>; readonly value: BehaviorSubject<unknown> }>()

  constructor(
    private readonly store: Preferences,
    clearCache: ClearCacheUseCase,
  ) {
    clearCache.register('choices', () => this.#forget(userPrefix))
  }

  of<T>(choice: Choice<T>): Value<T> {
    return this.#subjectOf(choice)
  }

  set<T>(choice: Choice<T>, value: T): void {
    if (this.#owner !== undefined && choice.key.startsWith(lastingPrefix)) this.store.set(lastingOwnerKey, this.#owner)
    this.store.set(choice.key, JSON.stringify(value))
    this.#subjectOf(choice).next(value)
  }

  /** Reads the stored value again: another window of the same phone may have changed it. */
  reload<T>(choice: Choice<T>): T {
    const value = this.#read(choice)
    this.#subjectOf(choice).next(value)
    return value
  }

  /** From what is stored by then: another window may have added something. */
  change<T>(choice: Choice<T>, change: (former: T) => T): void {
    this.set(choice, change(this.#read(choice)))
  }

  /** What lasts is for one user alone, known by the cloud's number: whoever else comes finds nothing of it. */
  giveLastingTo(userId: number | undefined): void {
    this.#owner = userId === undefined ? undefined : String(userId)
    if (this.#owner !== undefined && this.store.get(lastingOwnerKey) === this.#owner) return
    this.#forget(lastingPrefix)
    this.store.set(lastingOwnerKey, undefined)
  }

  #forget(prefix: string): void {
    this.store.clear(prefix)
    for (const [key, { choice, value }] of this.#known) if (key.startsWith(prefix)) value.next(choice.byDefault)
  }

  #subjectOf<T>(choice: Choice<T>): BehaviorSubject<T> {
    const known = this.#known.get(choice.key)
    if (known) return known.value as BehaviorSubject<T>
    const value = new BehaviorSubject(this.#read(choice))
    this.#known.set(choice.key, { choice: choice as Choice<unknown>, value: value as BehaviorSubject<unknown> })
    return value
  }

  #read<T>({ key, kind, byDefault }: Choice<T>): T {
    const text = this.store.get(key)
    if (text === undefined) return byDefault
    try {
      return z.parse(kind, JSON.parse(text))
    } catch {
      return byDefault
    }
  }
}

/** A choice in a component, and the way to change it. */
export function useChoice<T>(choice: Choice<T>): readonly [T, (value: T) => void] {
  const choices = useInstance(Choices)
  return [useValue(choices.of(choice)), value => choices.set(choice, value)]
}
