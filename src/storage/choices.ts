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

/** Stays on the phone, whoever uses it: `const viewMode = phoneChoice('view', z.enum(['list', 'grid']), 'list')` */
export function phoneChoice<T>(key: string, kind: z.ZodMiniType<T>, byDefault: NoInfer<T>): Choice<T> {
  return { key, kind, byDefault }
}

/** Belongs to the signed-in user, and goes with them. */
export function userChoice<T>(key: string, kind: z.ZodMiniType<T>, byDefault: NoInfer<T>): Choice<T> {
  return { key: userPrefix + key, kind, byDefault }
}

/** The one place where choices are remembered. Each is known at once; one that can't be read any more is the default. */
export class Choices {
  static readonly provided = inApp(get => new Choices(get(Preferences), get(ClearCacheUseCase)))

  readonly #known = new Map<string, { readonly choice: Choice<unknown>; readonly value: BehaviorSubject<unknown> }>()

  constructor(
    private readonly store: Preferences,
    clearCache: ClearCacheUseCase,
  ) {
    clearCache.register('choices', () => this.#forgetUser())
  }

  of<T>(choice: Choice<T>): Value<T> {
    return this.#subjectOf(choice)
  }

  set<T>(choice: Choice<T>, value: T): void {
    this.store.set(choice.key, JSON.stringify(value))
    this.#subjectOf(choice).next(value)
  }

  change<T>(choice: Choice<T>, change: (former: T) => T): void {
    this.set(choice, change(this.of(choice).value))
  }

  #forgetUser(): void {
    this.store.clear(userPrefix)
    for (const [key, { choice, value }] of this.#known) if (key.startsWith(userPrefix)) value.next(choice.byDefault)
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
