import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import { MediaBatchOperation } from '../../domain/gallery/media_batch_operation'
import { ServerData } from '../../kernel/server_data'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { TrashBloc } from './trash_bloc'
import { trashTexts } from './trash_texts'
import { TrashUseCase } from './trash_use_case'

interface Body {
  readonly skipCount?: number
  readonly takeCount?: number
  readonly exceptGuids?: readonly string[] | null
}

let photos: { imageGuid: string }[]
let changes: unknown[]
let gate: Promise<void> | undefined
let failAt: { readonly call: number; readonly status: number } | undefined
const forget = vi.fn(async () => {})
const outdateDevices = vi.spyOn(ServerData.prototype, 'outdate')

beforeEach(() => {
  photos = Array.from({ length: 260 }, (_, at) => ({ imageGuid: `photo${at}` }))
  changes = []
  gate = undefined
  failAt = undefined
  forget.mockClear()
  vi.stubGlobal('fetch', async (address: URL, { body: text }: RequestInit) => {
    const { pathname } = new URL(address)
    const body: Body & { imageGuid: string }[] = JSON.parse(String(text ?? null))
    if (pathname.endsWith('/count')) return Response.json(photos.length)
    if (pathname.endsWith('/images-list')) {
      await gate
      const from = body.skipCount ?? 0
      const images = photos.slice(from, from + (body.takeCount ?? 0))
      return Response.json({
        images: images.map(item => ({ ...item, deviceId: 7, imageUrls: [`https://media/${item.imageGuid}.jpg`] })),
      })
    }
    // A single photo that no longer exists.
    if (pathname.includes('/images/')) return Response.json({ errors: [{ code: 'InvalidValue' }] }, { status: 400 })
    if (Array.isArray(body) && !body.every(({ imageGuid }) => photos.some(each => each.imageGuid === imageGuid)))
      return Response.json({ errors: [{ code: 'ImageNotFound' }] }, { status: 404 })
    changes.push(pathname.endsWith('/all') ? (body.exceptGuids ?? null) : body.length)
    if (failAt?.call === changes.length)
      return Response.json({ errors: [{ code: 'NotNow' }] }, { status: failAt.status })
    const named = new Set(pathname.endsWith('/all') ? [] : body.map(item => item.imageGuid))
    const isGone = (guid: string) => (named.size > 0 ? named.has(guid) : !body.exceptGuids?.includes(guid))
    photos = photos.filter(({ imageGuid }) => !isGone(imageGuid))
    return new Response()
  })
})
afterEach(() => vi.unstubAllGlobals())

function createTrash(): TrashBloc {
  const devices = createLocalCamerasUseCaseForTests()
  const cloud = new CloudProvider([])
  const media = new CloudGalleryUseCase(cloud, new Gatekeeper(), devices)
  return new TrashBloc(media, new TrashUseCase(cloud, media), { request: new ServerData(async () => {}) }, { forget })
}

async function openTrash(loaded = 50): Promise<TrashBloc> {
  const trash = createTrash()
  await trash.request.load()
  expect(trash.total.value).toBe(photos.length)
  while (itemsOf(trash).length < loaded) await trash.loadMore()
  return trash
}

const itemsOf = (trash: TrashBloc) => trash.lists.value.data?.items ?? []

it('loads more photos although the request for their number hangs', async () => {
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (address: URL, init: RequestInit) =>
    address.pathname.endsWith('/count') ? new Promise(() => {}) : fetch(address, init),
  )
  const trash = createTrash()
  await trash.request.load()
  await trash.loadMore()
  expect(itemsOf(trash)).toHaveLength(100)
})

it('restores in batches; if one fails, earlier ones stay restored and the others can be retried', async () => {
  const trash = await openTrash(250)
  for (const item of itemsOf(trash).slice(0, 250)) trash.selection.toggle(item)
  failAt = { call: 2, status: 400 }
  const operation = new MediaBatchOperation(trash.selection.count)
  await expect(trash.run('restore', operation)).rejects.toMatchObject({ status: 400 })
  expect([operation.status.value.processed, trash.selection.count, trash.total.value]).toEqual([100, 150, 160])
  failAt = undefined
  await trash.run('restore', new MediaBatchOperation(150))
  expect(changes).toEqual([100, 100, 100, 50])
  expect(photos).toHaveLength(10)
  // All loaded photos are restored, but more are on the server.
  await vi.waitFor(() => expect(itemsOf(trash)).toHaveLength(10))
  expect(outdateDevices).toHaveBeenCalled()
})

it('restores all other photos if another phone has permanently deleted some, and tells the user', async () => {
  const trash = await openTrash(250)
  for (const item of itemsOf(trash).slice(0, 250)) trash.selection.toggle(item)
  photos = photos.slice(102)
  const restored = trash.run('restore', new MediaBatchOperation(250))
  await expect(restored).rejects.toMatchObject({ explanation: trashTexts.deletedMediaNotFound })
  expect([photos.length, trash.selection.count]).toEqual([10, 0])
})

it('keeps an excluded photo after a failure, even if the list was reloaded without it', async () => {
  const trash = await openTrash(150)
  const kept = itemsOf(trash)[120]
  if (!kept) throw new Error('no items')
  trash.selection.toggleAll()
  trash.selection.toggle(kept)
  failAt = { call: 1, status: 400 }
  await expect(trash.run('remove', new MediaBatchOperation(259))).rejects.toMatchObject({ status: 400 })
  expect([itemsOf(trash).length, trash.selection.count]).toEqual([50, 259])
  await trash.run('remove', new MediaBatchOperation(259))
  expect(photos).toEqual([{ imageGuid: kept.imageGuid }])
  await vi.waitFor(() => expect(itemsOf(trash)).toHaveLength(1))
})

it('permanently deletes all except some, including photos that aren’t loaded, and clears them from the cache', async () => {
  const trash = await openTrash()
  const [kept, gone] = itemsOf(trash)
  if (!kept || !gone) throw new Error('no items')
  trash.selection.toggleAll()
  trash.selection.toggle(kept)
  expect(trash.selection.count).toBe(259)
  await trash.run('remove', new MediaBatchOperation(259))
  expect(changes).toEqual([[kept.imageGuid]])
  expect([itemsOf(trash).length, trash.total.value]).toEqual([1, 1])
  expect(forget).toHaveBeenCalledWith(gone.imageUrls[0])
  expect(forget).not.toHaveBeenCalledWith(kept.imageUrls[0])
})

it.each([
  ['deletes nothing after “select all” if another phone', false, { count: 300, isDeleted: false, left: 340 }],
  [
    'deletes only the listed photos if the list is complete and another phone',
    true,
    { count: 260, isDeleted: true, left: 80 },
  ],
])('%s adds photos while the user is asked', async (_, isComplete, expected) => {
  const trash = await openTrash()
  while (isComplete && trash.paging.value !== 'complete') await trash.loadMore()
  trash.selection.toggleAll()
  const addPhotos = (name: string) => photos.push(...Array.from({ length: 40 }, (_, at) => ({ imageGuid: name + at })))
  addPhotos('before')
  await trash.updateTotal(new AbortController().signal)
  const { count } = trash.selection
  addPhotos('after')
  const isDeleted = await trash.run('remove', new MediaBatchOperation(count)).then(
    () => true,
    () => false,
  )
  expect({ count, isDeleted, left: photos.length }).toEqual(expected)
})

it.each([
  ['incomplete', 52, { count: 49, left: 0 }],
  ['complete, without photos that came later', 24, { count: 20, left: 1 }],
])(
  'deletes as many photos after “select all” as it has asked for, if another phone has restored some: list %s',
  async (_, total, expected) => {
    photos = photos.slice(0, total)
    const trash = await openTrash(Math.min(total, 50))
    trash.selection.toggleAll()
    photos = [{ imageGuid: 'later' }, ...photos.slice(4)]
    await trash.updateTotal(new AbortController().signal)
    const { count } = trash.selection
    await trash.run('remove', new MediaBatchOperation(count))
    expect({ count, left: photos.length }).toEqual(expected)
  },
)

it('reloads the trash if another phone has restored all listed photos, but not the others', async () => {
  const trash = await openTrash()
  trash.selection.toggleAll()
  photos = photos.slice(220)
  await trash.updateTotal(new AbortController().signal)
  expect([trash.selection.count, itemsOf(trash).length]).toEqual([40, 40])
})

it('loads up to the last photo despite an invalid one and photos that are restored meanwhile', async () => {
  photos = photos.map((photo, at) => (at === 5 ? { imageGuid: null as unknown as string } : photo))
  const trash = await openTrash(49)
  let open = () => {}
  gate = new Promise(resolve => {
    open = resolve
  })
  const next = trash.loadMore()
  for (const item of itemsOf(trash).slice(0, 20)) trash.selection.toggle(item)
  await trash.run('restore', new MediaBatchOperation(20))
  open()
  await next
  while (trash.paging.value !== 'complete') await trash.loadMore()
  expect(itemsOf(trash)).toHaveLength(239)
})
