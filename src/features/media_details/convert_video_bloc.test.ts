/*
 * Checks ConvertVideoBloc with a fake download and a fake converter, so that each step can be made
 * to fail on its own. The tests cover the reported cause of a failure, the protection against a
 * second conversion, and the release of the blob URL.
 */
import { expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { expectNoResourceLeaks } from '../../testing/expect_no_leaks'
import { ConvertVideoBloc } from './convert_video_bloc'

const untilTestEnds = expectNoResourceLeaks()
const video = GalleryItemModel.parse({
  imageGuid: 'a',
  deviceId: 1,
  type: 'CameraVideo',
  imageUrls: ['https://m/a.avi'],
})

it('distinguishes a failed download from a video that can’t be converted', async () => {
  const download = vi.fn(async () => new Blob(['old']))
  const convert = vi.fn(async () => new Blob(['new']))
  const bloc = untilTestEnds(new ConvertVideoBloc({ download }, convert))
  const causeOf = async (failure: Error, step: typeof download | typeof convert) => {
    // Fails just one call. The same bloc can serve both cases, because a conversion that has
    // failed may be started again.
    step.mockRejectedValueOnce(failure)
    await bloc.convert(video)
    return bloc.conversions.value.get('a')
  }
  const noSignal = new AppFailure('unreachable', 'no signal')
  expect(await causeOf(noSignal, download)).toEqual({ status: 'failed', cause: 'download' })
  expect(await causeOf(new TypeError('no encoder'), convert)).toEqual({ status: 'failed', cause: 'video' })
})

it('converts a video only once, and revokes its URL when it is disposed', async () => {
  const download = vi.fn(async () => new Blob(['old']))
  const convert = vi.fn(async () => new Blob(['new']))
  const bloc = untilTestEnds(new ConvertVideoBloc({ download }, convert))
  // Both calls start before either is awaited, so the second finds the state `loading` and
  // resolves to false.
  const [first, second] = [bloc.convert(video), bloc.convert(video)]
  expect([await first, await second, convert.mock.calls.length]).toEqual([true, false, 1])
  const url = bloc.urlOf(video) ?? ''
  expect(await (await fetch(url)).text()).toBe('new')
  bloc.dispose()
  // A revoked blob URL can't be fetched any more.
  await expect(fetch(url)).rejects.toThrow()
})
