import { expect, it, vi } from 'vitest'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { expectNoLeaks } from '../../kernel/expect_no_leaks'
import { AppFailure } from '../../kernel/failure'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { ConvertVideoBloc } from './convert_video_bloc'

const own = expectNoLeaks()
const film = GalleryItemModel.parse({
  imageGuid: 'a',
  deviceId: 1,
  type: 'CameraVideo',
  imageUrls: ['https://m/a.avi'],
})

it('converts a video that is there, and only once, and forgets it with the view', async () => {
  const download = vi.fn(async () => new Blob(['old']))
  const convert = vi.fn(async () => new Blob(['new']))
  const bloc = own(new ConvertVideoBloc({ download }, new Gatekeeper(), convert))
  download.mockRejectedValueOnce(new AppFailure('unreachable', 'no signal'))
  expect(await bloc.convert(film)).toBe(false)
  expect([convert.mock.calls.length, bloc.conversions.value.get('a')]).toEqual([0, { status: 'failed', cause: 'line' }])

  const [first, second] = [bloc.convert(film), bloc.convert(film)]
  expect([await first, await second, convert.mock.calls.length]).toEqual([true, false, 1])
  const url = bloc.urlOf(film) ?? ''
  expect(await (await fetch(url)).text()).toBe('new')
  bloc.dispose()
  await expect(fetch(url)).rejects.toThrow()
})
