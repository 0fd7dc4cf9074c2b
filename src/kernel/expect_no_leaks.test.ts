import { expect, it } from 'vitest'
import { Disposables } from './disposables'
import { watchLeaks } from './expect_no_leaks'
import { Scope } from './scope'

class Bloc {
  readonly #opened = new Disposables()

  dispose(): void {
    this.#opened.dispose()
  }
}

it('names what was never disposed', () => {
  const findLeaks = watchLeaks()
  new Bloc().dispose()
  const forgotten = [new Bloc(), new Scope('page').bindEager(Bloc, () => new Bloc()).start()]
  expect(forgotten).toHaveLength(2)
  expect(findLeaks()).toEqual(['Bloc', 'Scope', 'Bloc'])
})
