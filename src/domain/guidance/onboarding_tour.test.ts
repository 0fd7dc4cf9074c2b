import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { OnboardingCoachmarkTour } from './onboarding_tour'

let storage: InMemorySynchronousStorage
let isOn: boolean
let isDemoMode: boolean
const records = new BehaviorSubject<readonly object[] | undefined>(undefined)

function start(): OnboardingCoachmarkTour {
  const preferences = createInMemoryPreferenceStore(storage)
  return new OnboardingCoachmarkTour({ isOn: () => isOn }, preferences, { cameras: { records } } as never, {
    isDemoMode,
  })
}

beforeEach(() => {
  vi.useFakeTimers()
  storage = new InMemorySynchronousStorage()
  isOn = true
  isDemoMode = false
  records.next([])
})
afterEach(() => vi.useRealTimers())

it('is shown to users without devices, each part once', async () => {
  expect(await start().shouldShow('home')).toBe(true)
  start().finish('home')
  records.next([{}])
  expect(await Promise.all([start().shouldShow('home'), start().shouldShow('plan')])).toEqual([false, true])
})

it('isn’t shown to users who had a device at the first check, even if they remove it later', async () => {
  records.next([{}])
  expect(await start().shouldShow('home')).toBe(false)
  records.next([])
  expect(await start().shouldShow('home')).toBe(false)
})

it('decides nothing while its feature flag is off, in demo mode, or until the devices are loaded', async () => {
  for (isOn of [false, true]) {
    isDemoMode = isOn
    expect([await start().shouldShow('home'), storage.texts.size]).toEqual([false, 0])
  }
  isDemoMode = false
  records.next(undefined)
  const shouldShow = start().shouldShow('home')
  await vi.advanceTimersByTimeAsync(3000)
  expect([await shouldShow, storage.texts.size]).toEqual([false, 0])
  records.next([])
  expect(await start().shouldShow('home')).toBe(true)
})
