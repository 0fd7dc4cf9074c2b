/*
 * Builds small scope chains by hand and checks which scope makes an instance, where that instance
 * gets its dependencies, and when it is disposed. Factories come from `bind` or from a class's
 * `provided`, and errors are recognized by a part of their message. Each test creates its own
 * scopes, so no instance carries over from one test to the next.
 */
import { expect, it, vi } from 'vitest'
import { DependencyScope, provideWhileAppIsOpen, provideWhileFlowIsOpen, provideWhileSignedIn } from './scope'

class Store {}
class Service {
  constructor(readonly store: Store) {}
}
class Loop {}

it('never injects a dependency from an inner scope into a longer-lived instance', () => {
  const root = new DependencyScope('root').bind(Service, get => new Service(get(Store)))
  const page = new DependencyScope('page', root).bind(Store, () => new Store())
  // `Service` is bound in the root, so its factory receives the root's `get`, which only searches
  // outward and can't see the page's `Store`. The failed attempt stores nothing, so the same call
  // works once the root has a `Store`.
  expect(() => page.get(Service)).toThrow('Store')
  root.bind(Store, () => new Store())
  expect(page.get(Service).store).toBe(root.get(Store))
  expect(page.get(Store)).not.toBe(root.get(Store))
})

it('creates a provided class in its own scope, unless another binding exists', () => {
  class Settings {
    static readonly provided = provideWhileAppIsOpen(() => new Settings())
    readonly unit = 'metric'
  }
  class Cameras {
    static readonly provided = provideWhileSignedIn(get => new Cameras(get(Settings)))
    constructor(readonly settings: Settings) {}
  }
  // Inherits the static `provided`, which would make a plain `Cameras`. Only a class's own
  // `provided` counts, so the lookup fails.
  class DemoCameras extends Cameras {}
  const root = new DependencyScope('root')
  const home = new DependencyScope('home', root, 'home')
  const page = new DependencyScope('page', home)
  expect(page.get(Cameras)).toBe(home.get(Cameras))
  expect(home.get(Cameras).settings).toBe(root.get(Settings))
  expect(() => root.get(Cameras)).toThrow('Cameras lives in the home')
  expect(() => home.get(DemoCameras)).toThrow('Nothing is bound for DemoCameras')

  const other = new Settings()
  // There is no app scope in this chain, so `Settings` can only come from this binding.
  const test = new DependencyScope('test', undefined, 'home').bind(Settings, () => other)
  expect(test.get(Cameras).settings).toBe(other)
})

it('shares instances between the pages of a flow', () => {
  const adding = { name: 'add device' }
  class Draft {
    static readonly provided = provideWhileFlowIsOpen(adding, () => new Draft())
    readonly name = ''
  }
  const home = new DependencyScope('home', undefined, 'home')
  // The flow is matched by the identity of `adding`, not by a name.
  const flow = new DependencyScope('flow', home, adding)
  expect(new DependencyScope('scan', flow).get(Draft)).toBe(new DependencyScope('name', flow).get(Draft))
  expect(() => home.get(Draft)).toThrow('add device')
})

it('creates each instance once, and disposes them newest first', () => {
  const log: string[] = []
  const make = (name: string) => () => {
    log.push(name)
    return { dispose: () => log.push(`-${name}`) }
  }
  const scope = new DependencyScope('root').bind(Service, make('service') as never).bind(Store, make('store') as never)
  expect(scope.get(Service)).toBe(scope.get(Service))
  scope.get(Store)
  scope.dispose()
  expect(log).toEqual(['service', 'store', '-store', '-service'])
})

it('reports a circular dependency by name, and retries after a failed construction', () => {
  const scope = new DependencyScope('root').bind(Loop, get => get(Loop))
  expect(() => scope.get(Loop)).toThrow('Loop needs itself')
  // Throws on the first call only. The second one falls through to `mockReturnValue`.
  const make = vi.fn().mockImplementationOnce(() => {
    throw new Error('not yet')
  })
  scope.bind(Store, make.mockReturnValue(new Store()))
  expect(() => scope.get(Store)).toThrow('not yet')
  expect(scope.get(Store)).toBeInstanceOf(Store)
})

it('immediately disposes an instance that is created after the scope has ended', () => {
  const store = { dispose: vi.fn() }
  const scope = new DependencyScope('page').bind(Store, () => store)
  // Nothing has been made yet, so the single `dispose` call counted below comes from `get`.
  scope.dispose()
  expect(scope.get(Store)).toBe(store)
  expect(store.dispose).toHaveBeenCalledOnce()
})
