import { BehaviorSubject, Subject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import type { AppLifeCycleState } from '../../../platform/life_cycle'
import { InMemorySynchronousStorage } from '../../../platform/synchronous_storage'
import { createInMemoryPreferenceStore } from '../../../storage/in_memory_preference_store'
import type { PreferenceStore } from '../../../storage/preference_store'
import { waitForPendingPromises } from '../../../testing/wait_for_pending_promises'
import { BreadCrumbProvider } from './bread_crumb_provider'

type Active = Readonly<Record<string, readonly string[]>>

const catalogue = [
  { event: 'newFW', eventType: 'persistent' },
  { event: 'newPhotos', eventType: 'oneTime' },
  // The server reports a low feed level as `oneTime`, although it lasts until somebody adds feed.
  { event: 'lowFeedLevel', eventType: 'oneTime' },
]
let active: Active | Error
let deviceIds: Subject<readonly string[] | undefined>
let lifeCycle: BehaviorSubject<AppLifeCycleState>
let preferences: PreferenceStore
let opened: BreadCrumbProvider[]
let callFromNativeApp: () => void
let notifications: Subject<void>
const send = vi.fn(async ({ path }: ApiCall<unknown>) => {
  if (!path.includes('active')) return catalogue
  if (active instanceof Error) throw active
  return Object.entries(active).map(([physicalDeviceIdentifier, events]) => ({ physicalDeviceIdentifier, events }))
})

function open(): BreadCrumbProvider {
  const channel = {
    addHandler: ({ handle }: { handle: () => void }) => {
      callFromNativeApp = handle
      return () => {}
    },
  }
  const provider = new BreadCrumbProvider({
    cloud: { send },
    preferences,
    listed: deviceIds,
    lifeCycle: { state: lifeCycle },
    channel,
    push: { received: notifications },
  } as never)
  opened.push(provider)
  return provider
}
const marks = (provider: BreadCrumbProvider) => Object.fromEntries(provider.eventsByDevice.value)

beforeEach(() => {
  const storage = new InMemorySynchronousStorage()
  preferences = createInMemoryPreferenceStore(storage)
  deviceIds = new Subject()
  notifications = new Subject()
  lifeCycle = new BehaviorSubject<AppLifeCycleState>('resumed')
  opened = []
  send.mockClear()
})
afterEach(() => {
  for (const each of opened) each.dispose()
})

it('keeps persistent events while the server reports them, and one-time events until the user has seen them', async () => {
  const provider = open()
  // The list of events lacks `sdCard95Full`, although cameras report it.
  active = { a: ['newFW', 'newPhotos', 'unheardOf'], b: ['lowFeedLevel', 'newPhotos', 'sdCard95Full'] }
  await Promise.all([provider.request.load(), provider.request.load()])
  expect(send).toHaveBeenCalledTimes(2)
  expect(marks(provider)).toEqual({ a: ['newFW', 'newPhotos'], b: ['lowFeedLevel', 'newPhotos', 'sdCard95Full'] })

  // If a camera sends another photo, the server reports the same events again.
  const received = vi.fn()
  provider.eventsByDevice.subscribe(received)
  await provider.request.reload()
  expect(received).toHaveBeenCalledTimes(2)

  active = {}
  await provider.request.reload()
  expect(marks(open())).toEqual({ a: ['newPhotos'], b: ['newPhotos'] })
  provider.applyChangedEvents(['a'], ['newPhotos'])
  expect(marks(provider)).toEqual({ b: ['newPhotos'] })
  provider.applyChangedEvents(undefined, ['newPhotos'])
  expect(marks(provider)).toEqual({})
})

it('keeps the events if a request fails, and drops hidden events and those of removed devices', async () => {
  const provider = open()
  active = { a: ['emptyFeedLevel'], b: ['emptyFeedLevel'] }
  await provider.request.reload()
  provider.hideEvents('a', ['emptyFeedLevel'])
  active = new Error('on purpose')
  await provider.request.reload()
  expect(Object.keys(marks(provider))).toEqual(['a', 'b'])

  active = { a: ['emptyFeedLevel'], b: ['emptyFeedLevel'] }
  await provider.request.reload()
  expect(marks(provider)).toEqual({ b: ['emptyFeedLevel'] })
  active = {}
  deviceIds.next(['a'])
  expect(marks(provider)).toEqual({})
})

it('shows no events of the previous user, even if a response arrives late', async () => {
  const provider = open()
  active = { a: ['newPhotos'] }
  await provider.request.reload()
  const late = provider.request.reload()
  provider.dispose()
  preferences = createInMemoryPreferenceStore()
  await late
  expect(marks(open())).toEqual({})
})

it.each([
  ['the native app’s call', () => callFromNativeApp()],
  ['a notification', () => notifications.next()],
])('handles %s only once the app is in the foreground', async (_, announce) => {
  open()
  lifeCycle.next('paused')
  for (let call = 0; call < 3; call++) announce()
  expect(send).not.toHaveBeenCalled()
  lifeCycle.next('resumed')
  lifeCycle.next('resumed')
  expect(send).toHaveBeenCalledTimes(2)
})

it('loads the events again if a notification arrives while they are loading', async () => {
  const provider = open()
  active = {}
  void provider.request.reload()
  active = { a: ['newPhotos'] }
  notifications.next()
  await waitForPendingPromises()
  expect(marks(provider)).toEqual({ a: ['newPhotos'] })
  send.mockClear()
  for (let photo = 0; photo < 5; photo++) notifications.next()
  await waitForPendingPromises()
  expect(send).toHaveBeenCalledTimes(4)
})
