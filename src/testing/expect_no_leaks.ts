import { afterEach, beforeEach } from 'vitest'
import { type Closable, Disposables, ownersWatched } from '../kernel/disposables'

/**
 * For tests: each one in the file or block that calls this fails when it leaves a bloc, a scope or anything else open
 * that owns `Disposables`, and says what. What is given to the returned function is closed when the test ends.
 */
export function expectNoLeaks(): <T extends Closable>(opened: T) => T {
  let own: Disposables
  let findLeaks: () => string[]
  beforeEach(() => {
    own = new Disposables()
    findLeaks = watchLeaks()
  })
  afterEach(() => {
    own.dispose()
    const leaks = findLeaks()
    if (leaks.length > 0) throw new Error(`Never disposed: ${leaks.join(', ')}`)
  })
  return opened => own.add(opened)
}

/** Watches from now on. The returned function ends that and names the classes that still hold something open. */
export function watchLeaks(): () => string[] {
  const open = new Map<object, string>()
  ownersWatched.by = {
    opened: owner => open.set(owner, whoMakes(owner)),
    closed: owner => open.delete(owner),
  }
  return () => {
    ownersWatched.by = undefined
    return [...open.values()]
  }
}

/** Owners are fields of what opens things: that one is being constructed just now. */
function whoMakes(owner: object): string {
  const makers = [...(new Error().stack ?? '').matchAll(/at new (\w+)/g)].map(([, name]) => name)
  return makers.find(name => name !== Disposables.name) ?? owner.constructor.name
}
