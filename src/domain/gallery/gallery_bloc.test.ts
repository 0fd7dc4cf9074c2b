/*
 * Runs the gallery with its use cases and a real key-value database against a simulated server
 * that replaces `fetch`. A test changes the server's photos, status or delays, drives the gallery
 * through refreshing, paging, selecting or marking favorites, and then compares the shown list,
 * the stored first page and the requests. The server, preferences, cameras and stored pages are
 * set up again before each test, while the mocks and the event subject are shared. Watching a
 * gallery plays the part of its page being visible, and ending the watch that of leaving it.
 */
import { deleteDB } from 'idb'
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { Feedback } from '../../kernel/feedback'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { type FilterModel, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { KeyValueStore } from '../../storage/key_value_store'
import type { PreferenceStore } from '../../storage/preference_store'
import { onlineInForeground } from '../../testing/loading_conditions'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { BreadCrumbProvider, type StatusEventsByDeviceId } from '../devices/status_events/bread_crumb_provider'
import type { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'
import { GalleryBloc } from './gallery_bloc'
import { GalleryInitialPageCacheUseCase, getGalleryCacheKey } from './gallery_initial_page_cache_use_case'
import { GalleryInitialPageDBProvider } from './gallery_initial_page_db_provider'
import { GalleryNewMediaUseCase, isNewMedia, markLatestUploadsAsNew } from './gallery_new_media_use_case'

const creek = { id: '530_1', name: 'Creek', isForeign: false }
/**
 * The `cloudId` of 7 equals the `deviceId` of the photos below. This match is what gives an item
 * its camera, and what lets a camera's counter of new photos apply to these items.
 */
const cameras = [AppCameraModel.parse({ ...creek, cloudId: 7, imei: '1', email: '', activationState: 'active' })]

/** A photo that was taken `number` minutes after midnight. */
const photo = (number: number) => ({
  imageGuid: `photo${number}`,
  deviceId: 7,
  type: 'CameraPhoto',
  imageUrls: [`https://media/${number}.jpg`],
  createdDateTime: new Date(Date.UTC(2024, 4, 1) + number * 60_000).toISOString(),
  uploadedTime: new Date(Date.UTC(2024, 4, 1) + number * 60_000 + 5000).toISOString(),
})

/**
 * The part of a list request that the server and the expectations read. `skipCount` is null in the
 * request for the first page.
 */
interface ListRequest {
  readonly skipCount: number | null
  readonly takeCount: number
  readonly createdDateTime: string
  readonly uploadedDateTime: string
}

/**
 * Answers the gallery's requests from a mutable list of photos. Tests replace `photos`, `status`,
 * `getPage` or `lastUpload` midway to act as other phones, cameras or a failing server.
 */
class FakeCloud {
  /**
   * Newest first: photo120 has index 0 and photo1 has index 119, so photo n is at index 120 - n.
   * Pages of 50 begin with photo120, photo70 and photo20. The numbers in the tests rest on this
   * order.
   */
  photos = Array.from({ length: 120 }, (_, index) => photo(120 - index))
  status = 200
  /**
   * One entry for each update request, holding the choice for its first photo. It shows both how
   * many requests were sent and in which order.
   */
  readonly favorites: boolean[] = []
  /** GUIDs of photos that are in the trash. */
  trashed: readonly string[] = []
  /**
   * Requests for pages of the list. The separate request for the latest upload isn't recorded, so
   * the length counts page loads alone.
   */
  readonly listRequests: ListRequest[] = []
  /** Responses wait for these promises, in the order of the requests. */
  readonly gates: Promise<void>[] = []

  /**
   * A null `skipCount` starts at the top. Skipping all 120 photos gives an empty page rather than
   * an error, which is how the gallery can learn that the list has ended.
   */
  getPage = ({ skipCount, takeCount }: ListRequest) => this.photos.slice(skipCount ?? 0, (skipCount ?? 0) + takeCount)

  /**
   * Comparing the times as text works because they are all ISO strings in UTC with the same
   * length. The initial `photo(0)` gives a result even if the list is empty.
   */
  lastUpload = () => this.photos.reduce((last, each) => (each.uploadedTime > last.uploadedTime ? each : last), photo(0))

  /**
   * The order of the checks matters little for lists, since their pattern is tied to the end of
   * the path, but the lookup of a single photo must come last because it ends in the general error
   * response.
   */
  readonly fetch = vi.fn(async (address: URL | string, init: RequestInit = {}) => {
    const { pathname } = new URL(address)
    if (pathname.endsWith('/images/count')) return Response.json(this.photos.length)
    if (pathname.endsWith('/update-favorites')) {
      const updates: { readonly imageGuid: string; readonly isFavorite: boolean }[] = JSON.parse(String(init.body))
      this.favorites.push(updates[0]?.isFavorite === true)
      // Without a gate, `shift` gives undefined and the response goes out without a delay. The
      // choice is recorded before the wait, so a test can see that a request has arrived while its
      // response is still held back.
      await this.gates.shift()
      const guids = this.photos.map(({ imageGuid }) => imageGuid)
      // One unknown photo makes the server refuse the whole request, including the photos that do
      // exist. The caller has to find out which one is missing before the others can be saved.
      if (updates.some(({ imageGuid }) => !guids.includes(imageGuid)))
        return Response.json({ errors: [{ code: 'InvalidValue' }] }, { status: 400 })
      // Photos in the trash don't make the request fail. The server reports them in a successful
      // response, so a caller that checks the status alone would count them as saved.
      const deletedImages = updates.flatMap(({ imageGuid }) => (this.trashed.includes(imageGuid) ? imageGuid : []))
      if (this.status === 200) return Response.json({ deletedImages })
      return Response.json({ errors: [{ code: 'NotAllowed' }] }, { status: this.status })
    }
    if (/\/images(-list)?$/.test(pathname)) {
      const request = JSON.parse(String(init.body))
      // Answered before anything is recorded or delayed, and regardless of `status`. A gate that a
      // test has added is therefore left for the next page of the list or update of a favorite.
      if (request.imagesOrderField === 'UploadedTime') return Response.json({ images: [this.lastUpload()] })
      this.listRequests.push(request)
      // The page is cut before the wait. A delayed response thus shows the list as it was when the
      // request arrived, which is what makes a late response outdated.
      const images = this.getPage(request)
      await this.gates.shift()
      return this.status === 200 ? Response.json({ images }) : new Response('{}', { status: this.status })
    }
    // The slash after the GUID keeps photo1 from matching the path of photo12. The details carry a
    // `deviceName` that the list lacks, so tests can tell whether an item has been completed.
    const item = this.photos.find(({ imageGuid }) => pathname.includes(`/images/${imageGuid}/`))
    if (item) return Response.json({ ...item, deviceName: 'Creek' })
    return Response.json({ errors: [{ code: 'InvalidValue' }] }, { status: 400 })
  })
}

let cloud: FakeCloud
const boxes = new KeyValueStore('test')
let preferences: PreferenceStore
let devices: LocalCamerasUseCase
let firstPages: GalleryInitialPageCacheUseCase
const showMessage = vi.fn()
const clearBadgeNumber = vi.fn(async () => {})
const eventsByDevice = new BehaviorSubject<StatusEventsByDeviceId>(new Map())
/**
 * Leaves an empty map in the subject, so that a gallery which subscribes later doesn't receive
 * events that were already dealt with.
 */
const applyChangedEvents = () => eventsByDevice.next(new Map())

// The database is deleted before the cameras are created and cached, or the deletion would remove
// them again. The two mocks are created once for all tests, so their calls must be cleared here.
beforeEach(async () => {
  cloud = new FakeCloud()
  vi.stubGlobal('fetch', cloud.fetch)
  const marks = new InMemorySynchronousStorage()
  preferences = createInMemoryPreferenceStore(marks)
  const pages = new GalleryInitialPageDBProvider(boxes)
  await deleteDB('test')
  firstPages = new GalleryInitialPageCacheUseCase(preferences, pages)
  devices = createLocalCamerasUseCaseForTests(boxes)
  devices.cameras.setCached(cameras)
  showMessage.mockClear()
  clearBadgeNumber.mockClear()
})
afterEach(() => {
  vi.unstubAllGlobals()
  devices.dispose()
})

/**
 * Galleries that share one use case learn of each other's favorites. By default each gallery gets
 * its own, so tests with two galleries have to pass the same one to both.
 */
const createUseCase = () => new CloudGalleryUseCase(new CloudProvider([]), new Gatekeeper(), devices)

/**
 * Builds a gallery without loading or watching it: each test decides when these happen. `make`
 * selects how the gallery was opened, for example from a notification.
 */
function openGallery(
  filter: FilterModel = unrestrictedGalleryFilter,
  make = GalleryBloc.of,
  useCase = createUseCase(),
): GalleryBloc {
  const parts = new Map<unknown, unknown>([
    [CloudGalleryUseCase, useCase],
    [GalleryInitialPageCacheUseCase, firstPages],
    [GalleryNewMediaUseCase, new GalleryNewMediaUseCase(preferences, new Gatekeeper())],
    [BreadCrumbProvider, { eventsByDevice, applyChangedEvents }],
    [AnalyticsUseCase, { track() {}, async updateUserProperties() {} }],
    [ChannelProvider, { clearBadgeNumber }],
    [Feedback, { showMessage, showFailure: showMessage, clearMessage: () => {} }],
  ])
  // Looks up each dependency by its class. A class that isn't in the map gives undefined, so a new
  // dependency of the gallery must be added to `parts`.
  return make(filter)(key => parts.get(key) as never)
}

/** Opens the gallery and leaves it once its first page is stored. */
async function visitGallery(): Promise<void> {
  const gallery = openGallery()
  const leave = gallery.watch(onlineInForeground)
  await gallery.refresh()
  // The first page may be written after `refresh` has resolved. Leaving earlier could let the next
  // gallery of the test start without a stored page.
  await vi.waitFor(async () => expect(await firstPages.getFirstPage(unrestrictedGalleryFilter)).toHaveLength(50))
  leave()
}

const guids = (gallery: GalleryBloc) => gallery.imageLists.value.data?.items.map(item => item.imageGuid) ?? []

it('ignores a late response to an earlier request', async () => {
  const gallery = openGallery()
  onTestFinished(gallery.watch(onlineInForeground))
  let respondToFirst = () => {}
  // Holds back the first request alone, since a gate is used up by the request that takes it. The
  // second request overtakes it.
  cloud.gates.push(new Promise(resolve => (respondToFirst = resolve)))
  const first = gallery.request.load()
  await vi.waitFor(() => expect(cloud.listRequests).toHaveLength(1))
  // Leaves photo20 to photo1. The held response still carries 50 photos, so a list of 20 proves
  // that it was dropped, both on the screen and in the stored page.
  cloud.photos = cloud.photos.slice(100)
  await gallery.refresh()
  respondToFirst()
  await first
  expect(guids(gallery)).toHaveLength(20)
  await vi.waitFor(async () => expect(await firstPages.getFirstPage(unrestrictedGalleryFilter)).toHaveLength(20))
  expect(firstPages.getPageCount(unrestrictedGalleryFilter)).toBe(20)
})

it.each([
  ['clears the badge on the app’s icon', GalleryBloc.of, 1],
  ['keeps the badge if a notification opened the gallery', GalleryBloc.ofNotification, 0],
])('%s', async (_, make, times) => {
  const gallery = openGallery(unrestrictedGalleryFilter, make)
  onTestFinished(gallery.watch(onlineInForeground))
  await gallery.refresh()
  // Gives a late call the chance to happen. Without this wait, the case that expects no call could
  // pass too early.
  await waitForPendingPromises()
  expect(clearBadgeNumber).toHaveBeenCalledTimes(times)
})

it('keeps photos new that have loaded behind another page, until the user returns', async () => {
  await visitGallery()
  devices.cameras.change('530_1', () => ({ newPhotoCounter: 2 }))
  cloud.photos = [photo(122), photo(121), ...cloud.photos]
  const gallery = openGallery()
  // Loads without `watch`, as a gallery does behind another page. The two new photos must stay
  // counted until the gallery is watched further below.
  await gallery.refresh()
  await waitForPendingPromises()
  const countNew = () => firstPages.getNewImageCount(unrestrictedGalleryFilter)
  expect(countNew()).toBe(2)
  // Meanwhile, the first photo is deleted.
  cloud.photos = cloud.photos.slice(1)
  // The server no longer knows photo122 and answers with an error, which removes the item. The
  // stored page must follow, so photo121 comes first there at the end.
  await gallery.reloadItem(gallery.items[0] as never)
  onTestFinished(gallery.watch(onlineInForeground))
  await vi.waitFor(() => expect(countNew()).toBe(0))
  expect((await firstPages.getFirstPage(unrestrictedGalleryFilter))[0]?.imageGuid).toBe('photo121')
})

it('loads pages up to the end, then sends no more requests', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  // Two simultaneous calls must share one request: the expected list below has a single entry that
  // skips 50.
  await Promise.all([gallery.loadMore(), gallery.loadMore()])
  for (let times = 0; times < 3; times++) await gallery.loadMore()
  expect(gallery.paging.value).toBe('complete')
  expect(new Set(guids(gallery)).size).toBe(120)
  // The third page holds the last 20 photos, and the request after it skips 120 and finds nothing.
  // The last call of the loop then sends no request, since paging is complete.
  expect(cloud.listRequests.map(({ skipCount, takeCount }) => [skipCount, takeCount])).toEqual([
    [null, 50],
    [50, 50],
    [100, 50],
    [120, 50],
  ])
  // The third request also names the last photo loaded so far. After 100 photos this is the one at
  // index 99, photo21.
  expect(cloud.listRequests[2]).toMatchObject({
    createdDateTime: photo(21).createdDateTime,
    uploadedDateTime: photo(21).uploadedTime,
  })
  expect(gallery.itemAt(0)?.device?.name).toBe('Creek')
})

it('stops at the end of the list if the server repeats its last photo there', async () => {
  // This server ignores `skipCount` and starts at the given capture time, including the photo
  // taken then. Each page therefore repeats the last known photo, and the final response holds
  // nothing but photo1. Paging has to see this as the end instead of asking forever.
  cloud.getPage = ({ createdDateTime: from }) =>
    cloud.photos.filter(({ createdDateTime }) => !from || createdDateTime <= from).slice(0, 50)
  const gallery = openGallery()
  await gallery.refresh()
  while (gallery.paging.value !== 'complete') await gallery.loadMore(200)
  expect(guids(gallery)).toEqual(cloud.photos.map(({ imageGuid }) => imageGuid))

  // Another phone deletes the photo that the user is looking at, and then all photos.
  cloud.photos = cloud.photos.slice(0, 110)
  await gallery.renewAddresses(gallery.items[119] as never)
  // Photo5 is gone from the server, so the reload can't reach the position of the user. It must
  // stop at the end of the 60 photos, which take two pages, and not go on searching.
  gallery.scrollPosition = { guid: 'photo5', rowTopPx: 0, scrollTopPx: 0 }
  cloud.photos = Array.from({ length: 60 }, (_, index) => photo(180 - index))
  await gallery.refresh()
  expect(guids(gallery)).toHaveLength(60)
})

it('shows a photo once if the server’s list has shifted between two pages', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  cloud.photos = [photo(122), photo(121), ...cloud.photos]
  await gallery.loadMore()
  // Two new photos move the list down, so skipping 50 gives photo72 to photo23. Photo72 and
  // photo71 are already shown, which leaves 50 + 48 = 98.
  expect(guids(gallery)).toHaveLength(98)
  expect(new Set(guids(gallery)).size).toBe(98)
  expect(gallery.imageLists.value.data?.sections.flatMap(({ items }) => items)).toHaveLength(98)
})

it.each([1, 2])('continues below the last photo if 100 new ones arrive after %i pages', async pages => {
  const older = cloud.photos
  const gallery = openGallery()
  await gallery.refresh()
  if (pages === 2) await gallery.loadMore()
  // With 50 skipped, the next page is photo170 to photo121, all newer than what is shown. With 100
  // skipped, it is photo120 to photo71, all shown already. Neither contains a photo that belongs
  // below the list, so one page isn't enough to continue.
  cloud.photos = [...Array.from({ length: 100 }, (_, index) => photo(220 - index)), ...older]
  // The app leaves out photos that it can't read, so a page in the middle of the list can have fewer than 50.
  cloud.photos[60] = { ...photo(160), imageGuid: null as unknown as string }
  await gallery.loadMore()
  expect(guids(gallery).length).toBeGreaterThan(50 * pages)
  while (gallery.paging.value !== 'complete') await gallery.loadMore()
  // The new photos are left out while paging down. Adding them below older ones would break the
  // order of the list.
  expect(guids(gallery)).toEqual(older.map(({ imageGuid }) => imageGuid))
})

it('renews expired links although 130 new photos have arrived', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  await gallery.loadMore()
  const renewed = cloud.photos.map(each => ({ ...each, imageUrls: ['https://media/renewed.jpg'] }))
  cloud.photos = [...Array.from({ length: 130 }, (_, index) => photo(250 - index)), ...renewed]
  // Index 20 is photo100 and index 70 is photo50, one from each loaded page. The new photos have
  // moved them to 150 and 200 on the server, so asking for the old positions would miss them. All
  // loaded items must have new links afterwards, not just these two.
  for (const index of [20, 70]) await gallery.renewAddresses(gallery.items[index] as never)
  expect(gallery.items.filter(({ imageUrls }) => imageUrls[0] !== 'https://media/renewed.jpg')).toEqual([])
})

it('loads the oldest photo even if new ones arrive meanwhile', async () => {
  cloud.photos = cloud.photos.slice(20)
  const gallery = openGallery()
  await gallery.refresh()
  // The second page now holds photo51 to photo2. Photo51 is a repetition, so 99 photos are loaded
  // and photo1 needs one more page, although two full pages have arrived for 100 photos.
  cloud.photos = [photo(101), ...cloud.photos]
  while (gallery.paging.value !== 'complete') await gallery.loadMore()
  expect(guids(gallery)).toHaveLength(100)
  expect(guids(gallery).at(-1)).toBe('photo1')
})

it.each([
  ['includes a photo that a camera delivered late', photo(3), true],
  ['excludes a photo that arrived between the two responses', photo(121), false],
])('%s when everything is selected', async (_, late, isKnown) => {
  const uploadedTime = new Date(Date.UTC(2024, 4, 9)).toISOString()
  // Changes photo3, which the list contains. For photo121 it changes nothing: that photo is known
  // from the response about the latest upload alone.
  cloud.photos = cloud.photos.map(each => (each.imageGuid === late.imageGuid ? { ...each, uploadedTime } : each))
  cloud.lastUpload = () => ({ ...late, uploadedTime })
  const gallery = openGallery()
  await gallery.refresh()
  gallery.selection.toggleAll()
  // Photo3 was taken before the newest photo in the list, so it belongs to the list although its
  // page isn't loaded yet. Photo121 is newer than the whole list, so the limit stays at the upload
  // of photo120.
  const until = isKnown ? uploadedTime : photo(120).uploadedTime
  await vi.waitFor(() => expect(gallery.selection.chosen.value?.allUploadedUntil).toBe(until))
  expect(gallery.imageLists.value.data?.loadedUntil).toBe(until)
})

it('excludes a photo that a camera delivers after everything was selected, even if the list is reloaded', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  gallery.selection.toggleAll()
  const late = { ...photo(3), imageGuid: 'late', uploadedTime: photo(121).uploadedTime }
  // Inserted before the last three photos, where its capture time belongs. It is deep in the list
  // and not loaded, so the upload time is what keeps it out of the selection.
  cloud.photos = cloud.photos.toSpliced(-3, 0, late)
  await gallery.refresh()
  await vi.waitFor(() => expect(gallery.imageLists.value.data?.loadedUntil).toBe(late.uploadedTime))
  // The reload moves the limit of the list forward, but the selection keeps the one it had when
  // everything was selected.
  expect(gallery.selection.chosen.value?.allUploadedUntil).toBe(photo(120).uploadedTime)
})

it.each([
  [false, undefined],
  [true, 120],
])('tells how many videos are selected if all are, although most aren’t loaded: %s', async (onlyVideo, videos) => {
  const gallery = openGallery({ ...unrestrictedGalleryFilter, onlyVideo })
  await gallery.refresh()
  gallery.selection.toggleAll()
  // With 50 of 120 items loaded, the kinds of the others are unknown, so the number of videos is
  // undefined. If the filter admits nothing but videos, it equals the total.
  expect(gallery.selection.countMedia()).toEqual({ count: 120, videos })
})

it('keeps the current photo if the new first page no longer contains it', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  cloud.photos = [photo(122), photo(121), ...cloud.photos]
  // Index 49 is photo71, the last one loaded. The two new photos push it to index 51, just beyond
  // the new first page.
  gallery.revealIndex(49)
  await gallery.refresh()
  expect(gallery.indexOf('photo71')).toBe(51)
  await gallery.loadMore()
  // The 52 photos down to photo71 are followed by a page of 50, without a gap or repetition. Once
  // the user is back at the top, a refresh may shorten the list to one page again.
  expect(guids(gallery)).toEqual(cloud.photos.slice(0, 102).map(({ imageGuid }) => imageGuid))
  gallery.revealIndex(0)
  await gallery.refresh()
  expect(guids(gallery)).toHaveLength(50)
})

it('keeps the current photo if more new ones have arrived than a page holds', async () => {
  await visitGallery()
  cloud.photos = [...Array.from({ length: 130 }, (_, index) => photo(250 - index)), ...cloud.photos]
  let answer = () => {}
  cloud.gates.push(new Promise(resolve => (answer = resolve)))
  const gallery = openGallery()
  const refreshed = gallery.refresh()
  await vi.waitFor(() => expect(guids(gallery)).toHaveLength(50))
  gallery.revealIndex(gallery.indexOf('photo100'))
  answer()
  await refreshed
  // Photo100 was at index 20 of the stored page, and 130 new photos come before it. The check
  // below makes sure that no photo is missing between the new ones and the stored ones.
  expect(gallery.indexOf('photo100')).toBe(150)
  expect(guids(gallery)).toEqual(cloud.photos.slice(0, guids(gallery).length).map(({ imageGuid }) => imageGuid))
})

it('shows photos without a capture time, and removes duplicates', async () => {
  cloud.photos = [photo(3), photo(2), photo(3), photo(1)].map(each => ({ ...each, createdDateTime: '' }))
  const gallery = openGallery()
  await gallery.refresh()
  expect(guids(gallery)).toEqual(['photo3', 'photo2', 'photo1'])
  expect(gallery.imageLists.value.data?.sections.map(({ items }) => items.length)).toEqual([3])
})

it('adds the camera to an item as soon as the cameras are loaded', async () => {
  devices.dispose()
  await deleteDB('test')
  devices = createLocalCamerasUseCaseForTests(boxes)
  const gallery = openGallery()
  await gallery.refresh()
  // The photos can arrive before the cameras are known. The item gets its camera when it is read
  // again, without another load.
  expect(gallery.itemAt(0)?.device).toBeUndefined()
  devices.cameras.setCached(cameras)
  expect(gallery.itemAt(0)?.device?.name).toBe('Creek')
})

it('shows the stored first page after a failed load, until a retry succeeds', async () => {
  await visitGallery()
  devices.cameras.change('530_1', () => ({ newPhotoCounter: 60 }))
  cloud.status = 500
  const gallery = openGallery()
  await gallery.refresh()
  await vi.waitFor(() => expect(guids(gallery)).toHaveLength(50))
  // After the failure no new photos are announced any more, although the camera counts 60.
  // Otherwise the space for them would stay empty above the stored page.
  expect(gallery.imageLists.value).toMatchObject({ status: 'failed', data: { source: 'cache', expectedNew: 0 } })
  await gallery.loadMore()
  expect(await firstPages.getFirstPage(unrestrictedGalleryFilter)).toHaveLength(50)

  cloud.status = 200
  await gallery.refresh()
  expect(gallery.imageLists.value).toMatchObject({ status: 'ready', data: { source: 'cloud' } })
})

it('reports a failed load instead of showing an empty gallery', async () => {
  cloud.status = 500
  const gallery = openGallery()
  await gallery.refresh()
  expect(gallery.imageLists.value).toMatchObject({ status: 'failed', data: undefined })
})

it('reports a failure if no photo can be read, instead of showing an empty gallery', async () => {
  cloud.photos = cloud.photos.map(each => ({ ...each, imageUrls: null as unknown as string[] }))
  const gallery = openGallery()
  await gallery.refresh()
  // The server responds with success here, but leaving out each unreadable photo would give an
  // empty list that looks like a gallery without photos.
  expect(gallery.imageLists.value).toMatchObject({ status: 'failed', error: { kind: 'unreadable' } })
})

it('doesn’t restart a load in progress when a page opens', async () => {
  const gallery = openGallery()
  const refreshed = gallery.refresh()
  // Opens and leaves the page at once while the first load is still running. One list request in
  // total shows that the running load was kept.
  gallery.watch(onlineInForeground)()
  await refreshed
  expect(gallery.imageLists.value.status).toBe('ready')
  expect(cloud.listRequests).toHaveLength(1)
})

describe('while a gallery is visible', () => {
  // The gallery waits with an interval before it reloads. All other timers are real.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] }))
  afterEach(() => void vi.useRealTimers())

  const openVisibleGallery = async () => {
    const gallery = openGallery({ ...unrestrictedGalleryFilter, cameras: [creek] })
    await gallery.refresh()
    onTestFinished(gallery.watch(onlineInForeground))
    // Lets the opening settle, so that reloads counted later are due to events. At this point the
    // server has received one list request.
    await pass(5)
    return gallery
  }
  // Moves the simulated interval and clock, then waits for real promises, because the responses
  // and the database don't depend on the simulated time.
  const pass = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    await waitForPendingPromises()
  }
  // Adds the photo before the event is sent, so a reload that the event causes can already find
  // it. The event names a camera, and the visible gallery is restricted to `creek`.
  const receive = (number: number, id = creek.id) => {
    cloud.photos = [photo(number), ...cloud.photos]
    eventsByDevice.next(new Map([[id, ['newPhotos']]]))
  }
  // Call this before the request that is to wait. The next list page or favorite update takes the
  // gate, and the returned function lets its response through.
  const delayResponse = () => {
    let respond = () => {}
    cloud.gates.push(new Promise(resolve => (respond = resolve)))
    return () => respond()
  }

  it('loads each new photo, also one that arrives during a load, and keeps the “new” marks', async () => {
    const gallery = await openVisibleGallery()
    // The event is about a camera outside the filter and must not cause a reload.
    receive(121, '530_2')
    await pass(5)
    expect(cloud.listRequests).toHaveLength(1)
    const respond = delayResponse()
    receive(122)
    await pass(3)
    // The running response was cut before this photo arrived, so it ends with photo122 on top. The
    // event must be remembered, so that a further load brings photo123.
    receive(123)
    respond()
    await pass(1)
    expect(guids(gallery)[0]).toBe('photo122')
    await pass(2)
    expect(guids(gallery)[0]).toBe('photo123')
    const { lastSeen } = gallery.imageLists.value.data ?? {}
    await pass(60)
    // The three requests are the opening and one for each of photo122 and photo123. A minute
    // without events adds none.
    expect(cloud.listRequests).toHaveLength(3)
    receive(124)
    await pass(3)
    expect(gallery.imageLists.value.data?.lastSeen).toEqual(lastSeen)
  })

  it('loads the next page first if a camera sends photos all the time', async () => {
    const gallery = await openVisibleGallery()
    receive(121)
    const respond = delayResponse()
    const nextPage = gallery.loadMore()
    // Sends 18 events, one each second, while the next page is delayed. If each event restarted
    // loading, the next page would never be completed.
    for (let number = 122; number < 140; number++) {
      receive(number)
      await pass(1)
    }
    respond()
    await nextPage
    expect(guids(gallery).length).toBeGreaterThan(50)
    await pass(3)
    expect(guids(gallery)[0]).toBe('photo139')
  })

  it('loads the next page and the list again by itself after a failure', async () => {
    const gallery = await openVisibleGallery()
    cloud.status = 500
    await gallery.loadMore()
    onTestFinished(gallery.nextPage.watch(onlineInForeground))
    cloud.status = 200
    await pass(10)
    expect(guids(gallery)).toHaveLength(100)
    cloud.status = 500
    await gallery.refresh()
    cloud.status = 200
    await pass(10)
    expect(gallery.imageLists.value.status).toBe('ready')
  })

  it('keeps the list unchanged during a selection, and reloads it afterwards', async () => {
    const gallery = await openVisibleGallery()
    const shown = guids(gallery)
    const respond = delayResponse()
    receive(121)
    await pass(3)
    // Starts a selection while a reload is under way. Its response, the event for photo122 and
    // reopening the page must all leave the list alone, or items would move under the user's
    // finger.
    gallery.selection.toggle(gallery.items[49] as never)
    respond()
    receive(122)
    await pass(60)
    gallery.watch(onlineInForeground)()
    expect([guids(gallery), gallery.imageLists.value.status]).toEqual([shown, 'ready'])
    await gallery.loadMore()
    // Paging still works during a selection. The two new photos at the top are skipped, so the
    // list runs from photo120 to photo23. They appear after the selection has ended.
    expect(guids(gallery)).toEqual(cloud.photos.slice(2, 100).map(({ imageGuid }) => imageGuid))
    gallery.selection.end()
    await pass(3)
    expect(guids(gallery).slice(0, 3)).toEqual(['photo122', 'photo121', 'photo120'])
  })
})

it('never replaces an open photo: not if new ones arrive, and not if another phone has deleted it', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  await gallery.loadMore()
  gallery.revealIndex(60)
  // The grid does so while the page of the photo slides in.
  gallery.revealedGuid = undefined
  cloud.photos = [photo(121), ...cloud.photos]
  await gallery.refresh()
  expect(gallery.indexOf('photo60')).toBe(61)
  // With photo121 on top, index 21 is now photo100. It stays in the list while it is open, even
  // after its deletion, and disappears when the user returns to the grid.
  gallery.revealIndex(21)
  cloud.photos = cloud.photos.filter(({ imageGuid }) => imageGuid !== 'photo100')
  await gallery.refresh()
  expect(gallery.indexOf('photo100')).toBe(21)
  onTestFinished(gallery.watch(onlineInForeground))
  await vi.waitFor(() => expect(gallery.indexOf('photo100')).toBe(-1))
})

it('keeps photos that the user has selected before the server has responded', async () => {
  await visitGallery()
  cloud.photos = [...Array.from({ length: 30 }, (_, index) => photo(150 - index)), ...cloud.photos]
  let answer = () => {}
  cloud.gates.push(new Promise(resolve => (answer = resolve)))
  const gallery = openGallery()
  const refreshed = gallery.refresh()
  await vi.waitFor(() => expect(guids(gallery)).toHaveLength(50))
  // Selects photo119 and photo75 from the stored page. The new first page runs from photo150 to
  // photo101, so photo75 isn't in it and would be lost if the response simply replaced the list.
  for (const index of [1, 45]) gallery.selection.toggle(gallery.items[index] as never)
  answer()
  await refreshed
  expect(gallery.selection.items.map(({ imageGuid }) => imageGuid)).toEqual(['photo119', 'photo75'])
})

it('keeps the list when the next page fails to load, and retries', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  cloud.status = 500
  await gallery.loadMore()
  expect(gallery.paging.value).toBe('failed')
  expect(guids(gallery)).toHaveLength(50)
  cloud.status = 200
  await gallery.loadMore()
  expect(guids(gallery)).toHaveLength(100)
})

it.each([3, 60])('shows the whole stored page until the server responds, below %i new photos', async newPhotos => {
  await visitGallery()
  devices.cameras.change('530_1', () => ({ newPhotoCounter: newPhotos }))
  let answer = () => {}
  cloud.gates.push(new Promise(resolve => (answer = resolve)))
  const gallery = openGallery()
  onTestFinished(gallery.watch(onlineInForeground))
  const refreshed = gallery.request.load()
  await vi.waitFor(() => expect(guids(gallery)).toHaveLength(50))
  // At most one page of new photos is announced: 60 counted photos give 50, and 3 give 3. After
  // the response the number returns to 0.
  const expectedNew = Math.min(newPhotos, 50)
  expect(gallery.imageLists.value).toMatchObject({ status: 'loading', data: { source: 'cache', expectedNew } })
  answer()
  await refreshed
  expect(gallery.imageLists.value).toMatchObject({ status: 'ready', data: { source: 'cloud', expectedNew: 0 } })
  await vi.waitFor(() => expect(firstPages.getNewImageCount(unrestrictedGalleryFilter)).toBe(0))
})

it('adds an item’s details to the list, and removes an item that no longer exists', async () => {
  const gallery = openGallery()
  await gallery.refresh()
  const [first, second] = gallery.imageLists.value.data?.items ?? []
  if (!first || !second) throw new Error('no items')
  expect(await gallery.reloadItem(first)).toMatchObject({ deviceName: 'Creek', device: { name: 'Creek' } })
  expect(gallery.itemAt(0)?.deviceName).toBe('Creek')

  cloud.photos = cloud.photos.filter(({ imageGuid }) => imageGuid !== second.imageGuid)
  expect(await gallery.reloadItem(second)).toBeUndefined()
  expect(gallery.indexOf(second.imageGuid)).toBe(-1)
  expect(gallery.total.value).toBe(119)
  await gallery.loadMore()
  // 49 items are left after the removal, and a page of 50 brings them to 99. The set shows that
  // none of them appears twice.
  expect(new Set(guids(gallery)).size).toBe(99)
})

describe('a favorite', () => {
  // Reads the item from the list on each call, so that every step of a test works with its current
  // state.
  const firstOf = (gallery: GalleryBloc) => {
    const item = gallery.itemAt(0)
    if (!item) throw new Error('no items')
    return item
  }

  it('keeps the user’s last choice: requests are sent one by one, and a late list doesn’t revert it', async () => {
    const gallery = openGallery()
    await gallery.refresh()
    const open: (() => void)[] = []
    // The first gate holds the first favorite and the second holds the refreshed list. The later
    // choices aren't sent yet, so they don't take a gate.
    for (let gate = 0; gate < 2; gate++) cloud.gates.push(new Promise(resolve => open.push(resolve)))
    const saved = gallery.favorites.update(firstOf(gallery), true)
    await vi.waitFor(() => expect(cloud.favorites).toEqual([true]))
    const refreshed = gallery.refresh()
    await vi.waitFor(() => expect(cloud.listRequests).toHaveLength(2))
    // These three choices are made while the first request is still running. They resolve without
    // sending anything, and just the last of them is sent once the first response is there.
    await gallery.favorites.update(firstOf(gallery), false)
    await gallery.favorites.update(firstOf(gallery), true)
    await gallery.favorites.update(firstOf(gallery), false)
    expect(cloud.favorites).toEqual([true])
    open[0]?.()
    await saved
    expect(cloud.favorites).toEqual([true, false])
    await gallery.favorites.update(firstOf(gallery), true)
    // The delayed page was cut from photos that aren't marked as favorites. Applying it as it is
    // would undo the choice that the user has made since.
    open[1]?.()
    await refreshed
    expect(firstOf(gallery).isFavorite).toBe(true)
  })

  it('shows in all open galleries once the server has saved it, and is reverted if the server refuses it', async () => {
    const useCase = createUseCase()
    const [gallery, other] = [openGallery(undefined, undefined, useCase), openGallery(undefined, undefined, useCase)]
    await Promise.all([gallery.refresh(), other.refresh()])
    const areFavorites = () => [firstOf(gallery).isFavorite, firstOf(other).isFavorite]
    await gallery.favorites.update(firstOf(gallery), true)
    expect(areFavorites()).toEqual([true, true])
    // The server refuses the change, so both galleries must show the saved state again, with a
    // single message.
    cloud.status = 400
    await gallery.favorites.update(firstOf(gallery), false)
    expect([areFavorites(), showMessage.mock.calls.length]).toEqual([[true, true], 1])
  })

  it('returns to the list of favorites, although the user has scrolled down there, if it was removed by mistake', async () => {
    const useCase = createUseCase()
    cloud.photos = cloud.photos.map(each => ({ ...each, isFavorite: true }))
    const favorites = openGallery({ ...unrestrictedGalleryFilter, onlyFavorites: true }, undefined, useCase)
    const gallery = openGallery(undefined, undefined, useCase)
    await Promise.all([gallery.refresh(), favorites.refresh()])
    // The user is at photo100, far from the top where photo120 belongs. The reload on return must
    // bring it back nevertheless.
    favorites.scrollPosition = { guid: 'photo100', rowTopPx: 0, scrollTopPx: 900 }
    await gallery.favorites.update(firstOf(gallery), false)
    expect(guids(favorites)[0]).toBe('photo119')
    await gallery.favorites.update(firstOf(gallery), true)
    onTestFinished(favorites.watch(onlineInForeground))
    await vi.waitFor(() => expect(guids(favorites)[0]).toBe('photo120'))
  })

  it('isn’t counted if another phone has deleted its photo, and the user learns this if no photo is left', async () => {
    const gallery = openGallery()
    await gallery.refresh()
    const [first, second, third] = gallery.items
    if (!first || !second || !third) throw new Error('no items')
    cloud.photos = cloud.photos.slice(1)
    // The server refuses a request with an unknown photo as a whole. Reaching 2 therefore requires
    // sending the remaining two again without photo120. No message appears, because something was
    // saved.
    expect(await gallery.favorites.addAll([first, second, third])).toBe(2)
    expect(guids(gallery)[0]).toBe(second.imageGuid)
    expect(showMessage).not.toHaveBeenCalled()
    cloud.photos = cloud.photos.slice(1)
    await gallery.favorites.update(firstOf(gallery), false)
    expect(guids(gallery)[0]).toBe(third.imageGuid)
    expect(showMessage.mock.lastCall?.[0]).toMatchObject({ explanation: 'This photo or video is no longer there.' })
  })

  it('isn’t added to a photo that another phone has put into the trash', async () => {
    const gallery = openGallery()
    await gallery.refresh()
    cloud.trashed = ['photo120', 'photo118']
    // Of photo120 and photo119, the first is in the trash, so one is counted although the response
    // reports success. Both trashed photos leave the list once the server has named them.
    expect(await gallery.favorites.addAll(gallery.items.slice(0, 2))).toBe(1)
    expect(guids(gallery).slice(0, 2)).toEqual(['photo119', 'photo118'])
    await gallery.favorites.update(gallery.items[1] as never, true)
    expect(guids(gallery).slice(0, 2)).toEqual(['photo119', 'photo117'])
    expect(showMessage.mock.lastCall?.[0]).toMatchObject({ explanation: 'This photo or video is no longer there.' })
  })

  it('leaves the list of favorites when it is unmarked, but not the stored first page', async () => {
    await visitGallery()
    const gallery = openGallery({ ...unrestrictedGalleryFilter, onlyFavorites: true })
    cloud.photos = cloud.photos.map(each => ({ ...each, isFavorite: true }))
    await gallery.refresh()
    await gallery.favorites.update(firstOf(gallery), false)
    expect(guids(gallery)).not.toContain('photo120')
    await vi.waitFor(async () =>
      expect((await firstPages.getFirstPage(unrestrictedGalleryFilter))[0]?.isFavorite).toBe(false),
    )
    // Unmarking removes the photo from a list restricted to favorites. The stored page is
    // unrestricted, so there the photo stays and just its mark changes.
    expect(await firstPages.getFirstPage(unrestrictedGalleryFilter)).toHaveLength(50)
  })
})

it.each([
  ['everything', unrestrictedGalleryFilter, 'general'],
  ['one camera', { ...unrestrictedGalleryFilter, cameras: [creek] }, 'device_530_1'],
  ['two cameras', { ...unrestrictedGalleryFilter, cameras: [creek, { ...creek, id: '530_2' }] }, undefined],
  ['any other filter', { ...unrestrictedGalleryFilter, onlyVideo: true }, undefined],
])('finds the key of the stored first page for %s', (_, filter, key) => {
  // Two kinds of filter have a stored first page: no restriction, and exactly one camera with
  // nothing else. Undefined means that there is none for the filter.
  expect(getGalleryCacheKey(filter)).toBe(key)
})

it('marks as many of a camera’s last uploads as its card counts, even on a new phone', () => {
  const seen = new GalleryNewMediaUseCase(preferences, new Gatekeeper()).getLastSeen()
  const items = [3, 2, 1].map(photo) as unknown as Parameters<typeof isNewMedia>[0][]
  // The counts are keyed by the camera's number in the cloud, which is 7 for all three items. A
  // count of 2 marks photo3 and photo2, a count for camera 8 marks none, and a count of 9 marks
  // the three that exist.
  const isNew = (counts: [number, number][]) =>
    items.map(item => isNewMedia(item, markLatestUploadsAsNew(seen, items, new Map(counts))))
  expect(isNew([])).toEqual([false, false, false])
  expect(isNew([[7, 2]])).toEqual([true, true, false])
  expect(isNew([[8, 2]])).toEqual([false, false, false])
  expect(isNew([[7, 9]])).toEqual([true, true, true])
})

it.each([
  ['all media', unrestrictedGalleryFilter, 2],
  ['filtered media', { ...unrestrictedGalleryFilter, tags: ['Deer'] }, 0],
])('marks the new photos that a camera’s card counts, but not in a filtered list: %s', async (_, filter, marked) => {
  devices.cameras.change(creek.id, () => ({ newPhotoCounter: 2 }))
  // The server ignores the filter and returns the same photos in both cases, so the difference in
  // marks comes from the gallery alone.
  const gallery = openGallery(filter)
  await gallery.refresh()
  await waitForPendingPromises()
  const { items, lastSeen } = gallery.imageLists.value.data ?? {}
  expect(items?.filter(item => lastSeen && isNewMedia(item, lastSeen))).toHaveLength(marked)
})

it('marks media that arrived after the last visit, separately for each camera', async () => {
  const everywhere = new GalleryNewMediaUseCase(preferences, new Gatekeeper())
  vi.useFakeTimers({ now: Date.UTC(2024, 4, 1), toFake: ['Date'] })
  everywhere.updateLastSeen()
  vi.setSystemTime(Date.UTC(2024, 4, 3))
  // Records a later visit for camera 7 alone. Camera 8 keeps the general visit of May 1.
  everywhere.updateLastSeen([7])
  vi.useRealTimers()
  const seen = everywhere.getLastSeen()
  const uploaded = (deviceId: number, uploadedTime: string) =>
    isNewMedia({ ...photo(1), deviceId, uploadedTime } as unknown as Parameters<typeof isNewMedia>[0], seen)
  // The offsets matter: 10:00 at -05:00 is 15:00 UTC. May 2 is thus before the visit to camera 7
  // on May 3, but after the general visit that counts for camera 8.
  expect(uploaded(7, '2024-05-02T10:00:00-05:00')).toBe(false)
  expect(uploaded(7, '2024-05-03T10:00:00-05:00')).toBe(true)
  expect(uploaded(8, '2024-05-02T10:00:00-05:00')).toBe(true)
  // This is 23:59 UTC on April 30, one minute before the general visit, so it isn't new.
  expect(uploaded(8, '2024-04-30T18:59:00-05:00')).toBe(false)
})
