/*
 * Checks that leak detection reports undisposed objects by class name and omits disposed ones.
 */
import { expect, it } from 'vitest'
import { DisposableResources } from '../kernel/disposables'
import { DependencyScope } from '../kernel/scope'
import { startResourceLeakDetection } from './expect_no_leaks'

class Bloc {
  readonly #disposables = new DisposableResources()

  dispose(): void {
    this.#disposables.dispose()
  }
}

it('returns the names of classes that weren’t disposed', () => {
  const findLeaks = startResourceLeakDetection()
  new Bloc().dispose()
  const page = new DependencyScope('page').bind(Bloc, () => new Bloc())
  page.get(Bloc)
  const forgotten = [new Bloc(), page]
  expect(forgotten).toHaveLength(2)
  // In order of creation: the scope, the `Bloc` that `get` made in it, then the one in
  // `forgotten`.
  expect(findLeaks()).toEqual(['DependencyScope', 'Bloc', 'Bloc'])
})
