import { NEVER } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { ImageObjectUrlCache } from './image_object_url_cache'

it('keeps recently shown images up to a total size', async () => {
  const drop = vi.fn()
  const urls = new ImageObjectUrlCache({ make: async () => `blob:${Math.random()}`, drop, urlsLost: NEVER })
  const show = async (key: string, megabytes: number) => {
    await urls.add(key, new Blob([new Uint8Array(megabytes * 1024 * 1024)]))
    urls.release(key)
  }
  for (const key of ['a', 'b', 'c']) await show(key, 8)
  expect(drop).not.toHaveBeenCalled()
  expect(urls.attach('a')).toBeDefined()
  await show('d', 8)
  await show('e', 1)
  expect(['b', 'c', 'd', 'e'].map(key => urls.attach(key) !== undefined)).toEqual([false, true, true, true])
  urls.forget('a')
  expect(urls.attach('a')).toBeUndefined()
})

it('uses one URL for simultaneous requests of an image, and drops the other', async () => {
  const made: string[] = []
  const drop = vi.fn()
  const make = async () => {
    made.push(`blob:${made.length}`)
    return made.at(-1) ?? ''
  }
  const urls = new ImageObjectUrlCache({ make, drop, urlsLost: NEVER })
  const picture = new Blob(['x'])
  const shown = await Promise.all([urls.add('a', picture), urls.add('a', picture)])
  expect(shown).toEqual(['blob:0', 'blob:0'])
  expect(drop.mock.calls).toEqual([['blob:1']])
})
