import { ownersWatched } from './disposables'
import { guarded } from './faults'

/** A class stands for what it makes. Abstract classes stand for what the platform or a service gives. */
export type Key<T> = abstract new (...collaborators: never[]) => T
export type Get = <T>(key: Key<T>) => T

/** A few pages that belong together, such as those that add a device. What they share lives until the last has closed. */
export interface Flow {
  readonly name: string
}

/** How long something lives: as long as the app, while someone is signed in, with a page, or with a flow of pages. */
type Life = 'app' | 'home' | 'page' | Flow

interface Provided<T> {
  readonly life: Life
  readonly make: (get: Get) => T
}

/**
 * A class says itself how it is made and whose life it shares, and is made when it is first asked for:
 * `static readonly provided = inHome(get => new GalleryUseCase(get(CloudProvider)))`
 */
export const inApp = <T>(make: (get: Get) => T): Provided<T> => ({ life: 'app', make })
export const inHome = <T>(make: (get: Get) => T): Provided<T> => ({ life: 'home', make })
export const inFlow = <T>(life: Flow, make: (get: Get) => T): Provided<T> => ({ life, make })

/**
 * The container. Scopes lie within each other: the app's, the home's, a flow's, a page's own. A thing gets its
 * collaborators from its own scope or an outer one, also when it is asked for from further in: so nothing that lives
 * long holds on to something that doesn't.
 */
export class Scope {
  readonly #makers = new Map<Key<unknown>, (get: Get) => unknown>()
  readonly #made = new Map<Key<unknown>, unknown>()
  readonly #making = new Set<Key<unknown>>()
  #isDisposed = false

  constructor(
    readonly name: string,
    readonly outer?: Scope,
    readonly life: Life = outer ? 'page' : 'app',
  ) {
    ownersWatched.by?.opened(this)
  }

  /**
   * For what platform or build choose, and for what a page makes of its argument. Goes before what the class says
   * itself.
   */
  bind<T>(key: Key<T>, make: (get: Get) => T): this {
    this.#makers.set(key, make)
    return this
  }

  readonly get: Get = <T>(key: Key<T>): T => this.#ownerOf(key).#take(key)

  /**
   * Disposes what it made, newest first. Instances stay readable for views that are just being taken down; what is made
   * after that, for a late caller, is disposed at once.
   */
  dispose(): void {
    ownersWatched.by?.closed(this)
    this.#isDisposed = true
    for (const made of [...this.#made.values()].reverse()) this.#disposeOf(made)
  }

  #ownerOf(key: Key<unknown>): Scope {
    const bound = this.#find(scope => scope.#makers.has(key))
    if (bound) return bound
    const provided = providedBy(key)
    if (!provided) throw new Error(`Nothing is bound for ${key.name}`)
    const owner = this.#find(scope => scope.life === provided.life)
    if (!owner) throw new Error(`${key.name} lives in the ${nameOf(provided.life)}, which isn't open here`)
    return owner.bind(key, provided.make)
  }

  #find(isWanted: (scope: Scope) => boolean): Scope | undefined {
    for (let scope: Scope | undefined = this; scope; scope = scope.outer) if (isWanted(scope)) return scope
    return undefined
  }

  #take<T>(key: Key<T>): T {
    if (this.#made.has(key)) return this.#made.get(key) as T
    if (this.#making.has(key)) throw new Error(`${key.name} needs itself to be made`)
    this.#making.add(key)
    try {
      const made = this.#makers.get(key)?.(this.get) as T
      this.#made.set(key, made)
      if (this.#isDisposed) this.#disposeOf(made)
      return made
    } finally {
      this.#making.delete(key)
    }
  }

  #disposeOf(made: unknown): void {
    guarded(`${this.name} scope`, () => {
      if (isDisposable(made)) made.dispose()
    })
  }
}

/** Its own word alone: what a class inherits would make its parent. */
function providedBy(key: Key<unknown>): Provided<unknown> | undefined {
  return Object.hasOwn(key, 'provided') ? (key as unknown as { provided: Provided<unknown> }).provided : undefined
}

const nameOf = (life: Life): string => (typeof life === 'string' ? life : life.name)

function isDisposable(made: unknown): made is { dispose(): void } {
  return typeof made === 'object' && made !== null && 'dispose' in made && typeof made.dispose === 'function'
}
