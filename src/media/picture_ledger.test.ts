import { expect, it, vi } from 'vitest'
import { PictureLedger } from './picture_ledger'

it('keeps no books in a private window, which refuses their folder, and has nothing to clear', async () => {
  vi.useFakeTimers()
  const getDirectory = () => Promise.reject(new DOMException('Refused', 'SecurityError'))
  const Worker = vi.fn()
  vi.stubGlobal('navigator', { storage: { getDirectory } })
  vi.stubGlobal('Worker', Worker)
  const ledger = new PictureLedger(async () => {})
  ledger.note('picture')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(Worker).not.toHaveBeenCalled()
  await expect(ledger.clear()).resolves.toBeUndefined()
  vi.useRealTimers()
})
