/*
 * Runs bulk deletion of gallery media against an in-memory server that takes the place of `fetch`,
 * so batches, retries and the gallery's own state are tested together. The setup before each test
 * creates a server with 300 photos and new use cases, which the helpers share through module-level
 * variables. A test opens a gallery, loads pages, changes the selection and starts the deletion,
 * while hooks on the server change its photos or cut the connection at a chosen request. Results
 * are read from the remaining photos, the log of deletions and the gallery's counters.
 */
import { deleteDB } from 'idb'
import { filter, firstValueFrom, NEVER } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import type { Feedback } from '../../kernel/feedback'
import { ServerData } from '../../kernel/server_data'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { getGalleryFilterDeviceIds, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import type { Device } from '../../models/gallery/gallery_item_device'
import type { ChannelProvider } from '../../platform/native_app_bridge'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { KeyValueStore } from '../../storage/key_value_store'
import { onlineInForeground } from '../../testing/loading_conditions'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import type { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'
import { GalleryBloc } from './gallery_bloc'
import { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import { GalleryInitialPageDBProvider } from './gallery_initial_page_db_provider'
import { GalleryNewMediaUseCase } from './gallery_new_media_use_case'
import { MediaBatchOperation } from './media_batch_operation'
import { MediaDeletionUseCase, restrictFilterToDeletableMedia } from './media_deletion'

const camera = (id: string, cloudId: number, more = {}) =>
  AppCameraModel.parse({
    id,
    name: id,
    isForeign: false,
    cloudId,
    imei: '1',
    email: '',
    activationState: 'active',
    ...more,
  })
/**
 * The `cloudId` links a camera to its photos: the fake photos have `deviceId` 7, so they belong to
 * this camera unless a test reassigns them.
 */
const mine = camera('530_1', 7)
const shared = camera('530_2', 8, { isForeign: true, myAccessRights: 'viewOnly' })

/**
 * One minute per number, so a higher number means a newer photo. The strings share one format, so
 * `FakeCloud` can compare them as text.
 */
const timeOf = (number: number) => new Date(Date.UTC(2024, 4, 1) + number * 60_000).toISOString()
const photo = (number: number) => ({
  imageGuid: `photo${number}`,
  deviceId: 7,
  type: 'CameraPhoto',
  imageUrls: [`https://media/${number}.jpg`],
  createdDateTime: timeOf(number),
  uploadedTime: timeOf(number),
})

/** Like the real server, deletes everything that a request names, or nothing. */
class FakeCloud {
  /**
   * Newest first: index 0 holds `photo300`, index 20 `photo280`. Tests that skip or insert by
   * position rely on this.
   */
  photos = Array.from({ length: 300 }, (_, index) => photo(300 - index))
  /**
   * The number of GUIDs in each deletion request that got past its hook, even if it was then
   * refused. A request with a filter instead of GUIDs is logged as -1.
   */
  readonly deletions: number[] = []
  /** Functions to run before deletion requests, by the index of the request. */
  before: Record<number, () => void> = {}

  readonly fetch = vi.fn(async (address: URL | string, init: RequestInit = {}) => {
    const { pathname } = new URL(address)
    const body = JSON.parse(String(init.body ?? 'null'))
    if (init.method !== 'DELETE') {
      // Version 6 of the lists skips a number of items, version 7 all until the last item's time.
      const isCursorBased = pathname.startsWith('/api/v7/')
      // The first page has no cursor. The fallback `'9'` sorts after the photos' timestamps, which
      // start with 2, so nothing is left out.
      const listed = isCursorBased
        ? this.#listed({ ...body, skipCount: null }).filter(
            item => item.createdDateTime < (body.createdDateTime ?? '9'),
          )
        : this.#listed(body)
      return Response.json(pathname.endsWith('/count') ? listed.length : { images: listed.slice(0, body.takeCount) })
    }
    // The hook runs before the photos are looked up, so its changes affect this request. If it
    // throws, the request isn't logged, and the next one gets the same index.
    this.before[this.deletions.length]?.()
    const isNamed = Array.isArray(body)
    const guids = new Set<string>(isNamed ? body.map(item => item.imageGuid) : this.#listed(body).map(guidOf))
    const missing = [...guids].filter(guid => !this.photos.some(item => item.imageGuid === guid))
    this.deletions.push(isNamed ? guids.size : -1)
    if (missing.length > 0) {
      const errors = [{ code: 'ImageNotFound', message: '' }]
      return Response.json(
        missing.map(globalId => ({ globalId, errors })),
        { status: 400 },
      )
    }
    this.photos = this.photos.filter(item => !guids.has(item.imageGuid))
    return new Response()
  })

  /**
   * The skip comes last because it counts positions among the photos that passed the filters.
   * Without camera IDs, photos of all devices match, even of a camera that the app doesn't know
   * yet.
   */
  #listed({ skipCount, exceptGuids, endUploadedDate, physicalDeviceIdentifier: ids = [] }: FilterRequestModel) {
    return this.photos
      .filter(({ deviceId }) => !ids?.length || ids.includes(deviceId === 7 ? mine.id : shared.id))
      .filter(item => !exceptGuids?.includes(item.imageGuid))
      .filter(item => !endUploadedDate || item.uploadedTime <= endUploadedDate)
      .slice(skipCount ?? 0)
  }
}

const guidOf = ({ imageGuid }: { readonly imageGuid: string }) => imageGuid

let cloud: FakeCloud
let flags: Gatekeeper
let deletion: MediaDeletionUseCase
let firstPages: GalleryInitialPageCacheUseCase
let openGallery: () => GalleryBloc
let devices: LocalCamerasUseCase

beforeEach(async () => {
  cloud = new FakeCloud()
  vi.stubGlobal('fetch', cloud.fetch)
  const boxes = new KeyValueStore('test')
  // The database has a fixed name, so a first page stored by one test could otherwise turn up in
  // the next.
  await deleteDB('test')
  const preferences = createInMemoryPreferenceStore()
  devices = createLocalCamerasUseCaseForTests(boxes)
  devices.cameras.setCached([mine])
  flags = new Gatekeeper()
  const useCase = new CloudGalleryUseCase(new CloudProvider([]), flags, devices)
  const feedback = { showMessage() {}, showFailure() {} } as unknown as Feedback
  firstPages = new GalleryInitialPageCacheUseCase(preferences, new GalleryInitialPageDBProvider(boxes))
  deletion = new MediaDeletionUseCase(useCase, firstPages, { request: new ServerData(async () => {}) }, feedback)
  // Each gallery gets the same `useCase` and `firstPages` as `deletion`, so a deletion started
  // from one gallery can reach the others.
  openGallery = () =>
    new GalleryBloc(
      {
        cloud: useCase,
        firstPages,
        newMedia: new GalleryNewMediaUseCase(preferences, flags),
        statusEvents: { eventsByDevice: NEVER, applyChangedEvents() {} },
        analytics: { track() {}, async updateUserProperties() {} } as unknown as AnalyticsUseCase,
        channel: { async clearBadgeNumber() {} } as unknown as ChannelProvider,
        feedback,
      } as never,
      unrestrictedGalleryFilter,
    )
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Loads at least `loaded` items. The cloud must have that many, or the loop wouldn't end.
 */
async function openWith(loaded: number): Promise<GalleryBloc> {
  const gallery = openGallery()
  await gallery.refresh()
  while (gallery.items.length < loaded) await gallery.loadMore()
  return gallery
}

/**
 * Returns while the deletion is still running, so a test can cancel it or change the filter. The
 * operation's total is the selection's count at the start, which stands for the number that the
 * user was told.
 */
const run = (gallery: GalleryBloc) => {
  const operation = new MediaBatchOperation(gallery.selection.count)
  return { operation, ended: deletion.deleteChosen(gallery, operation) }
}

describe('250 selected photos', () => {
  const choose = async () => {
    const gallery = await openWith(250)
    for (const item of gallery.items.slice(0, 250)) gallery.selection.toggle(item)
    return gallery
  }

  it('are deleted in batches; after a lost connection, the remaining ones are still listed and selected', async () => {
    const gallery = await choose()
    const other = await openWith(50)
    other.watch(onlineInForeground)
    // The first page must be stored before the deletion starts. Otherwise, the later check that it
    // lacks `photo300` could pass without any update.
    await vi.waitFor(async () => expect(await firstPages.getFirstPage(unrestrictedGalleryFilter)).toHaveLength(50))
    const cut = () => {
      throw new TypeError('Failed to fetch')
    }
    // Index 1 is the second batch, so 100 photos are deleted before the connection is lost. The
    // failed attempt isn't logged, and the second run adds 100 and 50 for the 150 photos left.
    cloud.before = { 1: cut }
    const { operation, ended } = run(gallery)
    await expect(ended).rejects.toMatchObject({ kind: 'unclear' })
    expect(operation.status.value).toMatchObject({ processed: 100, total: 250 })
    expect(gallery.items.map(guidOf)).toEqual(cloud.photos.slice(0, gallery.items.length).map(guidOf))
    expect([gallery.selection.count, gallery.total.value]).toEqual([150, 200])
    // Other open galleries and the stored first page are updated, too.
    await vi.waitFor(() => expect(other.items[0]?.imageGuid).toBe('photo200'))
    await vi.waitFor(async () =>
      expect((await firstPages.getFirstPage(unrestrictedGalleryFilter)).map(guidOf)).not.toContain('photo300'),
    )

    cloud.before = {}
    await run(gallery).ended
    expect(cloud.deletions).toEqual([100, 100, 50])
    // All loaded photos are deleted, so the gallery loads the remaining ones.
    await vi.waitFor(() => expect(gallery.items.map(guidOf)).toEqual(cloud.photos.map(guidOf)))
  })

  it('count as deleted if they were already deleted elsewhere', async () => {
    const gallery = await choose()
    // Removes `photo300` to `photo171`: all of the first batch and 30 of the second. The first
    // needs no repetition because nothing is left of it. The second is refused and repeated with
    // the other 70, and the third has 50.
    cloud.photos = cloud.photos.slice(130)
    await run(gallery).ended
    expect(cloud.deletions).toEqual([100, 100, 70, 50])
    expect(cloud.photos.map(guidOf)).toEqual(Array.from({ length: 50 }, (_, index) => `photo${50 - index}`))
  })

  it('are kept from the batch on at which the user cancels', async () => {
    const gallery = await choose()
    const { operation, ended } = run(gallery)
    operation.cancel()
    await ended
    expect([cloud.deletions, gallery.selection.count]).toEqual([[100], 150])
  })
})

describe('deleting everything except some photos', () => {
  it.each([
    ['a few photos', 50, 2, false],
    ['more photos than a request can name', 200, 150, false],
    ['more photos than a request can name, with the newer lists', 200, 150, true],
  ])('keeps %s, and all that arrive meanwhile', async (_, loaded, kept, isCursorBased) => {
    flags.install(new Map([['cursor_based_gallery', isCursorBased]]))
    const gallery = await openWith(loaded)
    gallery.selection.toggleAll()
    // Two photos fit into one request as exceptions. 150 exceed the limit of 100, so the app first
    // deletes the 50 other loaded photos by GUID, then everything after the first 150 in the list.
    for (const item of gallery.items.slice(10, 10 + kept)) gallery.selection.toggle(item)
    expect(gallery.selection.count).toBe(300 - kept)
    const wanted = gallery.items.slice(10, 10 + kept).map(guidOf)
    // Returns a function, so that it can serve as a hook. Photo 301 arrives before the deletion
    // starts, 302 just before the first deletion request, and 303 before the second, if there is
    // one.
    const arrive = (number: number) => () => {
      cloud.photos = [photo(number), ...cloud.photos]
    }
    arrive(301)()
    cloud.before = { 0: arrive(302), 1: arrive(303) }
    await run(gallery).ended
    expect(await deletion.countRemaining(gallery)).toBe(0)
    const left = cloud.photos.map(guidOf).filter(guid => !/photo30[123]/.test(guid))
    expect(left).toEqual(wanted)
    expect(cloud.photos.length).toBeGreaterThan(kept + 1)
  })

  it.each([
    ['few', 3],
    ['many', 120],
  ])('keeps %s photos even if the list was reloaded without them', async (_, kept) => {
    const gallery = await openWith(250)
    gallery.selection.toggleAll()
    const wanted = gallery.items.slice(100, 100 + kept).map(guidOf)
    for (const item of gallery.items.slice(100, 100 + kept)) gallery.selection.toggle(item)
    await gallery.refresh()
    // The selection still knows the excluded GUIDs although their items are no longer loaded.
    // Three can be sent as exceptions, but for 120 the app has to load the list again until it
    // contains them.
    expect([gallery.items.length, gallery.selection.count]).toEqual([50, 300 - kept])
    await run(gallery).ended
    expect(cloud.photos.map(guidOf)).toEqual(wanted)
  })

  // Another phone can add a camera to a group that the gallery filters by.
  it.each([
    ['counts the photos', 3, 'count', 300],
    ['loads the photos to keep', 120, 'load', 300],
    ['deletes the newer ones', 120, 'delete', 170],
  ] as const)('keeps unloaded photos if the filter changes while the app %s', async (_, kept, moment, left) => {
    const gallery = await openWith(250)
    gallery.selection.toggleAll()
    for (const item of gallery.items.slice(100, 100 + kept)) gallery.selection.toggle(item)
    await gallery.refresh()
    const changeFilter = () => gallery.setFilter({ ...unrestrictedGalleryFilter, onlyHq: true })
    if (moment === 'delete') cloud.before = { 0: changeFilter }
    const { ended } = run(gallery)
    // Attached before the filter changes, so the rejection already has a handler when it comes.
    const result = expect(ended).rejects.toMatchObject({ kind: 'unexpected' })
    if (moment === 'load') await firstValueFrom(gallery.paging.pipe(filter(state => state === 'loading')))
    if (moment !== 'delete') changeFilter()
    await result
    // In the last case, the app has loaded 250 photos and deletes the 130 that aren't kept. The
    // selection has ended by then, so the 50 photos that were never loaded stay as well: 120 + 50
    // = 170.
    expect(cloud.photos).toHaveLength(left)
  })

  it('deletes nothing by position if positions have shifted', async () => {
    const gallery = await openWith(200)
    gallery.selection.toggleAll()
    for (const item of gallery.items.slice(0, 150)) gallery.selection.toggle(item)
    // Another phone restores a photo from the trash, which shifts the positions in the server's list.
    cloud.before = { 0: () => void cloud.photos.splice(20, 0, { ...photo(280), imageGuid: 'restored' }) }
    // The restored photo lands among the 150 kept ones and pushes the last of them from index 149
    // to 150, where skipping 150 would delete it. The app checks index 149 first and stops, which
    // leaves 300 + 1 - 50 = 251.
    await expect(run(gallery).ended).rejects.toMatchObject({ kind: 'unexpected' })
    expect(cloud.deletions).toEqual([50])
    expect(cloud.photos).toHaveLength(251)
  })

  it('doesn’t repeat a deletion by position after a lost response: positions may have shifted', async () => {
    const gallery = await openWith(200)
    gallery.selection.toggleAll()
    const kept = gallery.items.slice(0, 150).map(guidOf)
    for (const item of gallery.items.slice(0, 150)) gallery.selection.toggle(item)
    const deleteAndLoseResponse = () => {
      // Without the hook, a repeated request would get through. The list now has 151 photos, so
      // skipping 150 would delete the last kept one.
      cloud.before = {}
      // Another phone has restored a photo since.
      cloud.photos = [{ ...photo(300), imageGuid: 'restored' }, ...cloud.photos.slice(0, 150)]
      throw new TypeError('Failed to fetch')
    }
    cloud.before = { 1: deleteAndLoseResponse }
    await expect(run(gallery).ended).rejects.toMatchObject({ kind: 'unclear' })
    expect(cloud.photos.map(guidOf)).toEqual(['restored', ...kept])
  })
})

describe('everything, if the user has got another camera meanwhile,', () => {
  const addPhotos = (count: number) => {
    // The length is read before the list grows, so GUIDs differ between calls, such as `300+0` and
    // `340+0`. Low numbers mean old upload times, so "select all" includes these photos instead of
    // treating them as new uploads.
    const isNew = (number: number) => ({ ...photo(number), deviceId: 9, imageGuid: `${cloud.photos.length}+${number}` })
    cloud.photos = [...cloud.photos, ...Array.from({ length: count }, (_, number) => isNew(number))]
  }

  it('is counted before the user is asked; nothing is deleted if this fails, or if the number grows again', async () => {
    const gallery = await openWith(50)
    gallery.selection.toggleAll()
    addPhotos(40)
    expect(await deletion.limitSelectionToDeletable(gallery)).toBe(340)
    expect([gallery.selection.count, gallery.total.value]).toEqual([340, 340])
    addPhotos(1)
    // The user agreed to 340, but the server now counts 341, so this rejects before any deletion
    // request.
    const deleted = deletion.deleteChosen(gallery, new MediaBatchOperation(340))
    await expect(deleted).rejects.toMatchObject({ kind: 'unexpected' })
    expect(cloud.photos).toHaveLength(341)
    cloud.fetch.mockRejectedValue(new TypeError('Failed to fetch'))
    await expect(deletion.limitSelectionToDeletable(gallery)).rejects.toMatchObject({ kind: 'unreachable' })
  })

  it('is shown as many as are deleted, also if the list contains more than the server had counted', async () => {
    const gallery = await openWith(50)
    addPhotos(40)
    while (gallery.items.length < 320) await gallery.loadMore()
    gallery.selection.toggleAll()
    addPhotos(40)
    expect(await deletion.limitSelectionToDeletable(gallery)).toBe(380)
    expect([gallery.selection.count, gallery.total.value]).toEqual([380, 380])
  })

  it('only means the listed photos if the list is complete', async () => {
    const gallery = await openWith(300)
    // Even with all 300 photos loaded, the list only counts as complete once `paging` says so. The
    // selected items are then deleted by GUID, which spares later additions.
    while (gallery.paging.value !== 'complete') await gallery.loadMore()
    gallery.selection.toggleAll()
    addPhotos(40)
    expect(await deletion.limitSelectionToDeletable(gallery)).toBe(300)
    await run(gallery).ended
    expect(cloud.photos).toHaveLength(40)
  })
})

it('keeps photos that only the owner of a shared camera may delete, and doesn’t count them', async () => {
  devices.cameras.add(shared)
  // Gives every tenth photo to the shared camera: 30 in all, 5 of them among the first 50.
  cloud.photos = cloud.photos.map((each, at) => (at % 10 === 3 ? { ...each, deviceId: 8 } : each))
  const gallery = await openWith(50)
  gallery.selection.toggleAll()
  expect(gallery.selection.deselectProtected('removePhoto')).toEqual([shared.name])
  // The array is evaluated in order, so the first count is read before the limit applies: 300
  // minus the 5 loaded shared photos. The server's count of 270 also leaves out the 25 that aren't
  // loaded.
  expect([gallery.selection.count, await deletion.limitSelectionToDeletable(gallery)]).toEqual([295, 270])
  expect([gallery.selection.count, gallery.selection.items.length]).toEqual([270, 45])
  await gallery.loadMore()
  expect([gallery.selection.count, gallery.selection.items.length]).toEqual([270, 90])
  await run(gallery).ended
  expect(cloud.photos.map(({ deviceId }) => deviceId)).toEqual(Array(30).fill(8))
  expect(await deletion.countRemaining(gallery)).toBe(0)
})

it('deselects everything if the user may only view the photos', async () => {
  devices.cameras.add(shared)
  devices.cameras.remove(mine.id)
  cloud.photos = cloud.photos.map(each => ({ ...each, deviceId: 8 }))
  const gallery = await openWith(50)
  gallery.selection.toggleAll()
  gallery.selection.deselectProtected('removePhoto')
  // No deletable camera is left, so the restricted filter is undefined and the result is 0 without
  // a request for the count.
  expect([await deletion.limitSelectionToDeletable(gallery), gallery.selection.count]).toEqual([0, 0])
})

it('excludes shared cameras whose photos the user may not delete', () => {
  const device = (physicalDeviceIdentifier: string, accessRights?: 'viewOnly') =>
    ({ physicalDeviceIdentifier, isForeign: accessRights !== undefined, accessRights }) as Device
  const devices = [device('mine'), device('other'), device('shared', 'viewOnly')]
  const camera = (id: string) => ({ id, name: id, isForeign: false })
  const group = (...devices: string[]) => ({ id: 1, name: 'Creek', devices })
  // Undefined means that nothing may be deleted. This includes a group without cameras, whose
  // empty ID list must not be taken for an unrestricted filter.
  const cases = [
    [{}, ['mine', 'other']],
    [{ cameras: [camera('mine')] }, ['mine']],
    [{ groups: [group('mine', 'shared')] }, ['mine']],
    [{ cameras: [camera('shared')] }, undefined],
    [{ groups: [group()] }, undefined],
  ] as const
  for (const [wish, ids] of cases) {
    const filter = restrictFilterToDeletableMedia({ ...unrestrictedGalleryFilter, ...wish }, devices)
    expect(filter && getGalleryFilterDeviceIds(filter)).toEqual(ids)
  }
  // The same object must come back: the use case compares filters by identity to see whether
  // cameras were excluded.
  expect(restrictFilterToDeletableMedia(unrestrictedGalleryFilter, devices.slice(0, 2))).toBe(unrestrictedGalleryFilter)
})
