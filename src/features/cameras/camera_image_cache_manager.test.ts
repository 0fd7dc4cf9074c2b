import { BehaviorSubject, NEVER } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { CameraImageCacheManager } from './camera_image_cache_manager'

const cards = (...ids: readonly string[]) =>
  ids.map(id => ({ id, urls: [`https://media/${id}.jpg?signed=${Math.random()}`] }))
const namesOf = (calls: readonly (readonly unknown[])[]) => calls.map(([url]) => /(\w+)\.jpg/.exec(String(url))?.[1])

it('loads each photo once, one at a time, and deletes those of removed devices', async () => {
  const load = vi.fn(async () => new Blob())
  const forget = vi.fn(async () => {})
  const preferences = { of: () => new BehaviorSubject('list') }
  const manager = new CameraImageCacheManager(
    { container: NEVER } as never,
    preferences as never,
    { load, forget } as never,
  )
  await manager.sync(cards('a', 'b'))
  await manager.sync(cards('b', 'c'))
  expect(namesOf(load.mock.calls)).toEqual(['a', 'b', 'c'])
  expect(namesOf(forget.mock.calls)).toEqual(['a'])

  // When a newer list arrives, the remaining photos of the older one aren't loaded any more.
  const older = manager.sync(cards('d', 'e'))
  await Promise.all([older, manager.sync(cards('f'))])
  expect(namesOf(load.mock.calls).slice(3)).toEqual(['f'])

  load.mockRejectedValue(new AppFailure('unreachable', 'on purpose'))
  await manager.sync(cards('g', 'h'))
  expect(namesOf(load.mock.calls).slice(4)).toEqual(['g'])
  manager.dispose()
})
