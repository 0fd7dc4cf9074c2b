import { ownersWatched } from './disposables'
import { guarded } from './faults'

/** A class stands for what it makes. Abstract classes stand for what the platform or a service gives. */
export type Key<T> = abstract new (...collaborators: never[]) => T
export type Get = <T>(key: Key<T>) => T
/** The binds of one feature, from its `<name>_module.ts`. */
export type Binds = (scope: Scope) => void

interface Bind {
  readonly make: (get: Get) => unknown
  readonly keep: boolean
}

/**
 * The container. There are three kinds of scope: the root (the app's life), the home (while signed in), and a page's
 * own (while a page that brings binds is open). A thing gets its collaborators from its own scope or an outer one,
 * also when it is asked for from further in: so nothing that lives long holds on to something that doesn't.
 */
export class Scope {
  readonly #binds = new Map<Key<unknown>, Bind>()
  readonly #made = new Map<Key<unknown>, unknown>()
  readonly #making = new Set<Key<unknown>>()
  readonly #eager: Key<unknown>[] = []
  #isDisposed = false

  constructor(
    readonly name: string,
    readonly outer?: Scope,
  ) {
    ownersWatched.by?.opened(this)
  }

  /** Made when first asked for, then kept. */
  bind<T>(key: Key<T>, make: (get: Get) => T): this {
    this.#binds.set(key, { make, keep: true })
    return this
  }

  /** Made as soon as the scope starts, in the order of these calls, then kept. */
  bindEager<T>(key: Key<T>, make: (get: Get) => T): this {
    this.#eager.push(key)
    return this.bind(key, make)
  }

  /** Made anew for everyone who asks. Who asks disposes it. */
  bindFresh<T>(key: Key<T>, make: (get: Get) => T): this {
    this.#binds.set(key, { make, keep: false })
    return this
  }

  start(...features: Binds[]): this {
    for (const binds of features) binds(this)
    for (const key of this.#eager.splice(0)) this.get(key)
    return this
  }

  readonly get: Get = <T>(key: Key<T>): T => {
    const bind = this.#binds.get(key)
    if (!bind) {
      if (this.outer) return this.outer.get(key)
      throw new Error(`Nothing is bound for ${key.name}`)
    }
    if (this.#made.has(key)) return this.#made.get(key) as T
    if (this.#making.has(key)) throw new Error(`${key.name} needs itself to be made`)
    this.#making.add(key)
    try {
      const made = bind.make(this.get) as T
      if (bind.keep) this.#made.set(key, made)
      if (bind.keep && this.#isDisposed) this.#disposeOf(made)
      return made
    } finally {
      this.#making.delete(key)
    }
  }

  /**
   * Disposes what it made, newest first. Instances stay readable for views that are just being taken down; what is made
   * after that, for a late caller, is disposed at once.
   */
  dispose(): void {
    ownersWatched.by?.closed(this)
    this.#isDisposed = true
    for (const made of [...this.#made.values()].reverse()) this.#disposeOf(made)
  }

  #disposeOf(made: unknown): void {
    guarded(`${this.name} scope`, () => {
      if (isDisposable(made)) made.dispose()
    })
  }
}

function isDisposable(made: unknown): made is { dispose(): void } {
  return typeof made === 'object' && made !== null && 'dispose' in made && typeof made.dispose === 'function'
}
