import { expect, it, vi } from 'vitest'
import type { Operation } from '../../cloud/operation'
import { choicesInMemory } from '../../storage/choices_in_memory'
import { LowPhotosUseCase } from './low_photos_use_case'

it('tells once of a camera that runs out of photos, also when the cloud doesn’t hear that it was told', async () => {
  const low = { physicalDeviceIdentifier: 'a', cameraName: 'Creek', leftAmount: 4, expirationUnixDatetime: 1 }
  let isReached = false
  const send = vi.fn(async ({ method }: Operation<unknown>) => {
    if (method === 'POST' && !isReached) throw new Error('on purpose')
    return low
  })
  const lowPhotos = new LowPhotosUseCase({ send } as never, choicesInMemory())
  expect(await lowPhotos.next()).toEqual(low)
  await lowPhotos.acknowledge(low)
  expect(await lowPhotos.next()).toBeUndefined()

  vi.setSystemTime(Date.now() + 49 * 3_600_000)
  expect(await lowPhotos.next()).toEqual(low)
  isReached = true
  await lowPhotos.acknowledge(low)
  // From now on the cloud knows whom it has to name.
  expect(await lowPhotos.next()).toEqual(low)
  vi.useRealTimers()
})
