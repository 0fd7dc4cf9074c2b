import { expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { LowRemainingPhotosUseCase } from './low_remaining_photos_use_case'

it('warns once about a camera that runs out of photos, even if the server doesn’t receive the acknowledgment', async () => {
  const low = { physicalDeviceIdentifier: 'a', cameraName: 'Creek', leftAmount: 4, expirationUnixDatetime: 1 }
  let isServerReachable = false
  const send = vi.fn(async ({ method }: ApiCall<unknown>) => {
    if (method === 'POST' && !isServerReachable) throw new Error('on purpose')
    return low
  })
  const lowPhotos = new LowRemainingPhotosUseCase({ send } as never, createInMemoryPreferenceStore())
  expect(await lowPhotos.next()).toEqual(low)
  await lowPhotos.acknowledge(low)
  expect(await lowPhotos.next()).toBeUndefined()

  vi.setSystemTime(Date.now() + 49 * 3_600_000)
  expect(await lowPhotos.next()).toEqual(low)
  isServerReachable = true
  await lowPhotos.acknowledge(low)
  // The server now knows that the user has seen the warning. If it sends another warning about the same camera, the
  // app shows that warning, too.
  expect(await lowPhotos.next()).toEqual(low)
  vi.useRealTimers()
})
