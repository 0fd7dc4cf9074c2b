/*
 * Checks which addresses remain after their release, with sizes chosen around the limit of 24 MB
 * for unused pictures.
 */
import { expect, it, vi } from 'vitest'
import { ObjectUrls } from './object_urls'

it('keeps what was just shown, up to a few large pictures or many small ones', () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const urls = new ObjectUrls()
  const show = (key: string, megabytes: number) => {
    urls.add(key, new Blob([new Uint8Array(megabytes * 1024 * 1024)]))
    urls.release(key)
  }
  for (const key of ['a', 'b', 'c']) show(key, 8)
  expect(revoke).not.toHaveBeenCalled()
  expect(urls.attach('a')).toBeDefined()
  show('d', 8)
  // With `a` in use, `b`, `c`, `d` and `e` make 25 MB, so the oldest, `b`, is expected to go.
  show('e', 1)
  expect(['b', 'c', 'd', 'e'].map(key => urls.attach(key) !== undefined)).toEqual([false, true, true, true])
  urls.forget('a')
  expect(urls.attach('a')).toBeUndefined()
  revoke.mockRestore()
})
