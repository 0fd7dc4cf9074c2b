import { expect, it, vi } from 'vitest'
import { Scope } from './scope'

class Store {}
class Service {
  constructor(readonly store: Store) {}
}
class Loop {}

it('never gives a long-lived thing a collaborator from an inner scope', () => {
  const root = new Scope('root').bind(Service, get => new Service(get(Store)))
  const page = new Scope('page', root).bind(Store, () => new Store())
  expect(() => page.get(Service)).toThrow('Store')
  root.bind(Store, () => new Store())
  expect(page.get(Service).store).toBe(root.get(Store))
  expect(page.get(Store)).not.toBe(root.get(Store))
})

it('makes eager things in order, lazy ones once, fresh ones each time, and disposes newest first', () => {
  const log: string[] = []
  const make = (name: string) => () => {
    log.push(name)
    return { dispose: () => log.push(`-${name}`) }
  }
  const scope = new Scope('root').start(
    own => own.bind(Service, make('lazy') as never).bindEager(Store, make('eager') as never),
    own => own.bindFresh(Loop, () => new Loop()),
  )
  expect(scope.get(Service)).toBe(scope.get(Service))
  expect(scope.get(Loop)).not.toBe(scope.get(Loop))
  scope.dispose()
  expect(log).toEqual(['eager', 'lazy', '-lazy', '-eager'])
})

it('names what needs itself, and tries a failed one again', () => {
  const scope = new Scope('root').bind(Loop, get => get(Loop))
  expect(() => scope.get(Loop)).toThrow('Loop needs itself')
  const make = vi.fn().mockImplementationOnce(() => {
    throw new Error('not yet')
  })
  scope.bind(Store, make.mockReturnValue(new Store()))
  expect(() => scope.get(Store)).toThrow('not yet')
  expect(scope.get(Store)).toBeInstanceOf(Store)
})

it('disposes at once what a late caller has made after the end', () => {
  const store = { dispose: vi.fn() }
  const scope = new Scope('page').bind(Store, () => store)
  scope.dispose()
  expect(scope.get(Store)).toBe(store)
  expect(store.dispose).toHaveBeenCalledOnce()
})
