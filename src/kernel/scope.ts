import { resourceLeakDetector } from './disposables'
import { runSafely } from './error_reporting'

/**
 * Key of an instance in the dependency injection container: its class. If the implementation depends on the platform or
 * on a service, the key is the abstract class.
 */
export type DependencyKey<T> = abstract new (...services: never[]) => T
export type DependencyGetter = <T>(key: DependencyKey<T>) => T

/**
 * A group of pages with a shared scope, such as the steps for adding a device. The scope ends when the last of these
 * pages is closed.
 */
export interface MultiPageFlow {
  readonly name: string
}

/** The scope of an instance: the app, the home (while a user is signed in), a page or a flow. */
type Lifetime = 'app' | 'home' | 'page' | MultiPageFlow

interface Provider<T> {
  readonly lifetime: Lifetime
  readonly make: (get: DependencyGetter) => T
}

/**
 * Returns a provider for an instance that exists until the app is closed. The instance is created when it's first
 * needed. Each class declares its own provider:
 * `static readonly provided = provideWhileAppIsOpen(get => new X(get(Y)))`
 */
export const provideWhileAppIsOpen = <T>(make: (get: DependencyGetter) => T): Provider<T> => ({ lifetime: 'app', make })

/** Like `provideWhileAppIsOpen`, but the instance only exists until the user signs out. */
export const provideWhileSignedIn = <T>(make: (get: DependencyGetter) => T): Provider<T> => ({ lifetime: 'home', make })

/** Like `provideWhileAppIsOpen`, but the instance only exists until the last page of the flow is closed. */
export const provideWhileFlowIsOpen = <T>(
  lifetime: MultiPageFlow,
  make: (get: DependencyGetter) => T,
): Provider<T> => ({
  lifetime,
  make,
})

/**
 * Dependency injection container. Scopes are nested: app, home, flow, page. An instance only depends on instances of
 * its own scope or an outer one, since these aren't disposed earlier.
 */
export class DependencyScope {
  readonly #makers = new Map<DependencyKey<unknown>, (get: DependencyGetter) => unknown>()
  readonly #made = new Map<DependencyKey<unknown>, unknown>()
  readonly #making = new Set<DependencyKey<unknown>>()
  #isDisposed = false

  constructor(
    readonly name: string,
    readonly outer?: DependencyScope,
    readonly lifetime: Lifetime = outer ? 'page' : 'app',
  ) {
    resourceLeakDetector.by?.opened(this)
  }

  /**
   * Sets the factory of a class in this scope, and overrides the class's own `provided`. For classes whose
   * implementation depends on the platform, the build or the page.
   */
  bind<T>(key: DependencyKey<T>, make: (get: DependencyGetter) => T): this {
    this.#makers.set(key, make)
    return this
  }

  readonly get: DependencyGetter = <T>(key: DependencyKey<T>): T => this.#ownerOf(key).#take(key)

  /**
   * Disposes the scope's instances, newest first. Components that are unmounting can still read the instances. If a
   * component requests a new instance after this call, that instance is disposed at once.
   */
  dispose(): void {
    resourceLeakDetector.by?.closed(this)
    this.#isDisposed = true
    for (const made of [...this.#made.values()].reverse()) this.#disposeOf(made)
  }

  #ownerOf(key: DependencyKey<unknown>): DependencyScope {
    const bound = this.#find(scope => scope.#makers.has(key))
    if (bound) return bound
    const provided = providedBy(key)
    if (!provided) throw new Error(`Nothing is bound for ${key.name}`)
    const owner = this.#find(scope => scope.lifetime === provided.lifetime)
    if (!owner) throw new Error(`${key.name} lives in the ${nameOf(provided.lifetime)}, which isn't open here`)
    return owner.bind(key, provided.make)
  }

  #find(isWanted: (scope: DependencyScope) => boolean): DependencyScope | undefined {
    for (let scope: DependencyScope | undefined = this; scope; scope = scope.outer) if (isWanted(scope)) return scope
    return undefined
  }

  #take<T>(key: DependencyKey<T>): T {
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
    runSafely(`${this.name} scope`, () => {
      if (isDisposable(made)) made.dispose()
    })
  }
}

/**
 * Returns the provider that a class declares as `provided`. Ignores a `provided` that the class only inherits,
 * because that provider would create an instance of the parent class.
 */
function providedBy(key: DependencyKey<unknown>): Provider<unknown> | undefined {
  return Object.hasOwn(key, 'provided') ? (key as unknown as { provided: Provider<unknown> }).provided : undefined
}

const nameOf = (lifetime: Lifetime): string => (typeof lifetime === 'string' ? lifetime : lifetime.name)

function isDisposable(made: unknown): made is { dispose(): void } {
  return typeof made === 'object' && made !== null && 'dispose' in made && typeof made.dispose === 'function'
}
