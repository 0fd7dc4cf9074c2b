/*
 * Runs the provider against a scripted cloud, in-memory preferences and subjects that the tests
 * drive by hand. What a test assigns to `active` becomes the cloud's next answer, and `marks`
 * reads the outcome. Providers opened in one test share `choices`, so a second `open()` shows what
 * the first has stored. One refresh sends two requests, so calls of `send` come in twos.
 */
import { BehaviorSubject, Subject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Operation } from '../../cloud/operation'
import type { LifeCycleState } from '../../platform/life_cycle'
import { MemoryPreferences } from '../../platform/preferences'
import { Choices } from '../../storage/choices'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { BreadCrumbProvider } from './bread_crumb_provider'

type Active = Readonly<Record<string, readonly string[]>>

const catalogue = [
  { event: 'newFW', eventType: 'persistent' },
  { event: 'newPhotos', eventType: 'oneTime' },
  // The cloud has been seen to call it so; it still tells how the feeder is.
  { event: 'lowFeedLevel', eventType: 'oneTime' },
]
let active: Active | Error
let listed: Subject<readonly string[] | undefined>
let lifeCycle: BehaviorSubject<LifeCycleState>
let clearCache: ClearCacheUseCase
let choices: Choices
let opened: BreadCrumbProvider[]
let callFromHost: () => void
/**
 * Answers both requests of a refresh, told apart by their path. `active` is read at each call, so
 * a test can change the answer, or make it fail, between refreshes.
 */
const send = vi.fn(async ({ path }: Operation<unknown>) => {
  if (!path.includes('active')) return catalogue
  if (active instanceof Error) throw active
  return Object.entries(active).map(([physicalDeviceIdentifier, events]) => ({ physicalDeviceIdentifier, events }))
})

/**
 * Opening alone sends nothing: `listed` has no value yet, and the first 'resumed' finds no call
 * due. `callFromHost` belongs to the provider opened last.
 */
function open(): BreadCrumbProvider {
  const channel = {
    addHandler: ({ handle }: { handle: () => void }) => {
      callFromHost = handle
      return () => {}
    },
  }
  const provider = new BreadCrumbProvider(
    { send } as never,
    choices,
    listed,
    { state: lifeCycle } as never,
    channel as never,
  )
  opened.push(provider)
  return provider
}
const marks = (provider: BreadCrumbProvider) => Object.fromEntries(provider.eventsByDevice.value)

beforeEach(() => {
  const store = new MemoryPreferences()
  clearCache = new ClearCacheUseCase(store)
  choices = new Choices(store, clearCache)
  listed = new Subject()
  lifeCycle = new BehaviorSubject<LifeCycleState>('resumed')
  opened = []
  send.mockClear()
})
afterEach(() => {
  for (const each of opened) each.dispose()
})

it('shows how a device is as long as the cloud says so, and what is new until the user has seen it', async () => {
  const provider = open()
  active = { a: ['newFW', 'newPhotos', 'unheardOf'], b: ['lowFeedLevel', 'newPhotos'] }
  // Refreshes that overlap share one load, hence two requests and not four.
  await Promise.all([provider.refresh(), provider.refresh()])
  expect(send).toHaveBeenCalledTimes(2)
  expect(marks(provider)).toEqual({ a: ['newFW', 'newPhotos'], b: ['lowFeedLevel', 'newPhotos'] })

  active = {}
  await provider.refresh()
  // 'lowFeedLevel' goes although the catalogue calls it 'oneTime', because the provider's own list
  // overrules that. 'newPhotos' stays until it is seen.
  expect(marks(open())).toEqual({ a: ['newPhotos'], b: ['newPhotos'] })
  provider.applyChangedEvents(['a'], ['newPhotos'])
  expect(marks(provider)).toEqual({ b: ['newPhotos'] })
  provider.applyChangedEvents(undefined, ['newPhotos'])
  expect(marks(provider)).toEqual({})
})

it('keeps the marks when the cloud fails, and forgets hidden ones and lost devices', async () => {
  const provider = open()
  active = { a: ['emptyFeedLevel'], b: ['emptyFeedLevel'] }
  await provider.refresh()
  provider.hideEvents('a', ['emptyFeedLevel'])
  active = new Error('on purpose')
  await provider.refresh()
  // Hiding works from the next answer on, and the failed refresh brought none, so 'a' still has
  // its mark.
  expect(Object.keys(marks(provider))).toEqual(['a', 'b'])

  active = { a: ['emptyFeedLevel'], b: ['emptyFeedLevel'] }
  await provider.refresh()
  expect(marks(provider)).toEqual({ b: ['emptyFeedLevel'] })
  active = {}
  // The mark of 'b' goes at once, without waiting for the refresh that the new list also starts.
  listed.next(['a'])
  expect(marks(provider)).toEqual({})
})

it('tells the next user nothing of the last one, also when an answer comes late', async () => {
  const provider = open()
  active = { a: ['newPhotos'] }
  await provider.refresh()
  const late = provider.refresh()
  // Disposing comes before clearing, so that the late answer finds its signal aborted and writes
  // nothing into the emptied store.
  provider.dispose()
  await clearCache.clearAll()
  await late
  expect(marks(open())).toEqual({})
})

it('waits until the user looks at the app before it follows the host’s call', async () => {
  open()
  lifeCycle.next('paused')
  for (let call = 0; call < 3; call++) callFromHost()
  expect(send).not.toHaveBeenCalled()
  lifeCycle.next('resumed')
  lifeCycle.next('resumed')
  // Three calls while paused leave one refresh due, which is two requests. The second 'resumed'
  // finds nothing due.
  expect(send).toHaveBeenCalledTimes(2)
})
