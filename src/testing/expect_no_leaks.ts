import { afterEach, beforeEach } from 'vitest'
import { type DisposableResource, DisposableResources, resourceLeakDetector } from '../kernel/disposables'

/**
 * Makes each test in the file or `describe` block fail if it doesn't dispose all its blocs, scopes and other objects
 * with `DisposableResources`. Objects that are passed to the returned function are disposed after the test.
 */
export function expectNoResourceLeaks(): <T extends DisposableResource>(opened: T) => T {
  let own: DisposableResources
  let findLeaks: () => string[]
  beforeEach(() => {
    own = new DisposableResources()
    findLeaks = startResourceLeakDetection()
  })
  afterEach(() => {
    own.dispose()
    const leaks = findLeaks()
    if (leaks.length > 0) throw new Error(`Never disposed: ${leaks.join(', ')}`)
  })
  return opened => own.add(opened)
}

/**
 * Starts watching for objects that are never disposed. Returns a function that stops watching and returns the class
 * names of these objects.
 */
export function startResourceLeakDetection(): () => string[] {
  const open = new Map<object, string>()
  resourceLeakDetector.by = {
    opened: owner => open.set(owner, creatorOf(owner)),
    closed: owner => open.delete(owner),
  }
  return () => {
    resourceLeakDetector.by = undefined
    return [...open.values()]
  }
}

/** Returns the name of the class whose object is being created. That object owns the new `DisposableResources`. */
function creatorOf(owner: object): string {
  const constructors = [...(new Error().stack ?? '').matchAll(/at new (\w+)/g)].map(([, name]) => name)
  return constructors.find(name => name !== DisposableResources.name) ?? owner.constructor.name
}
