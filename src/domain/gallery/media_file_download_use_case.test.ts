/*
 * Checks how gallery items become named files for sharing: the choice of URL, the file name and
 * extension, and what happens when a download fails. The fake download returns the requested URL
 * as the file's content, so a test can read from a file which URL it came from.
 */
import { expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { CloudGalleryUseCase } from './cloud_gallery_use_case'
import { MediaFileDownloadUseCase } from './media_file_download_use_case'

const item = (more: object) =>
  GalleryItemModel.parse({ imageGuid: 'a', deviceId: 7, type: 'CameraPhoto', imageUrls: ['https://m/1.jpg'], ...more })

/**
 * Nothing keeps the controller, so this signal can't be aborted.
 */
const never = new AbortController().signal

function prepare(items: readonly GalleryItemModel[], colors: 'none' | 'colorized' = 'none') {
  const loadItem = vi.fn(async () => item({ filename: 'QC_1', imageUrls: ['https://m/fresh.jpg'] }))
  // The URL decides the outcome: `old` is refused with status 403 like an expired link, `lost`
  // fails like a broken connection, and others succeed.
  const download = vi.fn(async (url: string) => {
    if (url.includes('old')) throw new AppFailure('refused', '', { status: 403 })
    if (url.includes('lost')) throw new AppFailure('unreachable', '')
    return new Blob([url])
  })
  const useCase = new MediaFileDownloadUseCase({ loadItem } as unknown as CloudGalleryUseCase, { download })
  return useCase.prepare(items, colors, never)
}

it.each([
  [
    'like the camera does, without duplicates',
    [item({ filename: 'QC_1' }), item({ filename: 'QC_1' })],
    ['QC_1.jpg', 'QC_1(2).jpg'],
  ],
  [
    'after the camera and the time if they have no name',
    [item({ deviceName: 'Creek/North 2', createdDateTime: '2024-05-01T06:12:30-05:00' })],
    ['Creek-North_2_2024-05-01_06-12.jpg'],
  ],
  [
    'with the extension of a video',
    [item({ filename: 'QC_2', type: 'CameraVideo', imageUrls: ['https://m/2.mp4?s=1'] })],
    ['QC_2.mp4'],
  ],
  [
    'of a panorama after its zones, without missing ones',
    [
      item({
        filename: 'QC_3',
        type: 'Panoramic180',
        pirZone: 1,
        imageUrls: ['https://m/a_1.jpg', '', 'https://m/a_16.jpg'],
      }),
    ],
    ['QC_3_6.jpg', 'QC_3_2.jpg'],
  ],
])('names files %s', async (_, items, names) => {
  // The order counts, too. The time keeps the camera's own offset, 06:12 rather than 11:12 UTC,
  // and the panorama's empty URL yields no file.
  expect((await prepare(items)).map(file => file.name)).toEqual(names)
})

it('shares the version that is on the screen', async () => {
  // The fake blob has no type, so `image/jpeg` has to come from the use case.
  const [file] = await prepare([item({ filename: 'QC_1', colorizedImageUrls: ['https://m/c.jpg'] })], 'colorized')
  expect([file?.name, await file?.text(), file?.type]).toEqual(['QC_1_colorized.jpg', 'https://m/c.jpg', 'image/jpeg'])
})

it('renews expired URLs, and shares nothing if a file is missing', async () => {
  const [file] = await prepare([item({ imageUrls: ['https://m/old.jpg'] })])
  expect(await file?.text()).toBe('https://m/fresh.jpg')
  // The first item could be downloaded, but one lost file rejects the whole call.
  await expect(prepare([item({}), item({ imageUrls: ['https://m/lost.jpg'] })])).rejects.toMatchObject({
    kind: 'unreachable',
  })
})

it('shares the converted version of a video, with the extension of its format', async () => {
  const old = item({ filename: 'QC_2', type: 'CameraVideo', imageUrls: ['https://m/2.avi'] })
  const createVideo = (type: string) => new Blob(['film'], { type })
  const download = async () => createVideo('video/x-msvideo')
  // The empty object is enough because no URL has to be renewed here.
  const useCase = new MediaFileDownloadUseCase({} as CloudGalleryUseCase, { download })
  const names = [
    ...(await useCase.prepare([old], 'none', never)),
    ...(await useCase.prepare([old], 'none', never, () => createVideo('video/mp4'))),
  ].map(({ name }) => name)
  expect(names).toEqual(['QC_2.avi', 'QC_2.mp4'])
})
