import { afterEach, expect, it, vi } from 'vitest'
import { waitForPendingPromises } from '../testing/wait_for_pending_promises'
import { keepPhoneScreenOn } from './wake_lock'

afterEach(() => vi.unstubAllGlobals())

it('keeps the screen on again after a look at another app, until it’s no longer needed', async () => {
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  const locks = new Set<object>()
  const request = async () => {
    const lock = { release: async () => void locks.delete(lock) }
    locks.add(lock)
    return lock
  }
  vi.stubGlobal('document', page)
  vi.stubGlobal('navigator', { wakeLock: { request } })
  const show = async (visibilityState: string) => {
    // Phones release all locks in the background.
    if (visibilityState === 'hidden') locks.clear()
    Object.assign(page, { visibilityState }).dispatchEvent(new Event('visibilitychange'))
    await waitForPendingPromises()
    return locks.size
  }
  const stop = keepPhoneScreenOn()
  expect([await show('hidden'), await show('visible')]).toEqual([0, 1])
  stop()
  expect([await show('hidden'), await show('visible')]).toEqual([0, 0])
})
