import { expect, it, vi } from 'vitest'
import { PictureLedger } from './picture_ledger'

it('has nothing to clear in a private window, which refuses its folder', async () => {
  const getDirectory = () => Promise.reject(new DOMException('Refused', 'SecurityError'))
  vi.stubGlobal('navigator', { storage: { getDirectory } })
  await expect(new PictureLedger(async () => {}).clear()).resolves.toBeUndefined()
})
