import {
  BehaviorSubject,
  combineLatest,
  debounceTime,
  distinctUntilChanged,
  filter,
  first,
  firstValueFrom,
  map,
  merge,
  NEVER,
  Observable,
  Subject,
  switchMap,
} from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../kernel/clock'
import { DisposableResources } from '../../kernel/disposables'
import { Feedback } from '../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { type LoadingConditions, ServerData } from '../../kernel/server_data'
import type { Loadable, ObservableValue } from '../../kernel/state'
import { isMediaMatchingGalleryFilter } from '../../models/gallery/filter_matches'
import {
  type FilterModel,
  getGalleryFilterDeviceIds,
  isSameGalleryFilter,
  unrestrictedGalleryFilter,
} from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { BreadCrumbProvider, type StatusEventsByDeviceId } from '../devices/status_events/bread_crumb_provider'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'
import { FilterBloc } from './filter_bloc'
import { GalleryFavorites } from './gallery_favorites'
import { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import {
  createNextPageRequest,
  GalleryMediaStore,
  type ImageLists,
  isAfterEnd,
  maxItemsPerRequest,
  type PagingState,
  pageSize,
} from './gallery_media_store'
import { GalleryNewMarks } from './gallery_new_marks'
import { GalleryNewMediaUseCase, type MediaSeenByUser } from './gallery_new_media_use_case'
import { GallerySelection, isMediaUploadedAfterTime } from './gallery_selection'
import { appendGalleryItems, type GalleryItemsByDate, groupGalleryItemsByDate, timeOf } from './items_by_date'

/**
 * The scroll position of the grid. `guid` identifies an item in the top row, so that the position can be restored even
 * if the list has changed.
 */
export interface GridScrollPosition {
  readonly guid: string
  readonly rowTopPx: number
  readonly scrollTopPx: number
}

const freshForMs = 60_000
/**
 * How long the gallery waits before it reloads because of new media. Meanwhile, the user can scroll on to the next page
 * or select media. Otherwise, a camera that sends many photos would prevent both on a slow connection.
 */
const reloadDelayMs = 2000

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudGalleryUseCase),
  firstPages: get(GalleryInitialPageCacheUseCase),
  newMedia: get(GalleryNewMediaUseCase),
  statusEvents: get(BreadCrumbProvider),
  analytics: get(AnalyticsUseCase),
  channel: get(ChannelProvider),
  feedback: get(Feedback),
})

/**
 * A gallery's list of photos and videos. The grid and the page for single items share it, so both show the same
 * changes.
 */
export class GalleryBloc {
  /** The list of the gallery tab. Other pages create their own list with `GalleryBloc.of(filter)`. */
  static readonly provided = provideWhileSignedIn(get =>
    GalleryBloc.of(unrestrictedGalleryFilter)(get).applyFilterOf(get(FilterBloc)),
  )

  static readonly of = (filter: FilterModel) => (get: DependencyGetter) => new GalleryBloc(dependenciesOf(get), filter)

  /**
   * Creates the list for a page that a notification has opened. Unlike other lists, this one doesn't clear the badge
   * on the app's icon, since the badge also counts other notifications.
   */
  static readonly ofNotification = (filter: FilterModel) => (get: DependencyGetter) => {
    const gallery = GalleryBloc.of(filter)(get)
    gallery.#keepsBadge = true
    return gallery
  }

  /** Creates a list that only contains one item, for a page that was opened by a link to this item. */
  static readonly ofItem = (item: GalleryItemModel) => (get: DependencyGetter) => {
    const gallery = GalleryBloc.of(unrestrictedGalleryFilter)(get)
    gallery.#isSingleItem = true
    gallery.#list.show(groupGalleryItemsByDate([item]), { lastSeen: undefined })
    gallery.#list.setTotal(1)
    gallery.#list.nextPage.set('complete')
    gallery.request.set()
    return gallery
  }

  /** Reloads the list, which is in `imageLists` with the user's changes. */
  readonly request = new ServerData<void>(signal => this.#load(signal), {
    freshForMs,
    onError: error => AppLogger.e('Gallery: Failed to load the first page', error),
  })
  readonly #disposables = new DisposableResources()
  readonly #list: GalleryMediaStore
  readonly selection: GallerySelection
  readonly favorites: GalleryFavorites
  readonly newMarks: GalleryNewMarks
  readonly #scrollToTopRequests = new Subject<void>()
  readonly #filter: BehaviorSubject<FilterModel>
  /** Aborted when the list is reloaded, so that late responses about its items are ignored. */
  #shown = new AbortController()
  #hasStarted = false
  #isSingleItem = false
  #keepsBadge = false
  /** Whether media have arrived, or the list is outdated for another reason, since the last load began. */
  readonly #isOutdated = new BehaviorSubject(false)
  /** Whether the server's list has changed in a way that can't be applied to the loaded list. */
  #isRearranged = false
  /** Whether the user sees the list, and not another page on top of it. */
  readonly #isVisible = new BehaviorSubject(false)
  /** Whether the media that are marked as new stay so after a reload, because the user is still looking at them. */
  #keepsNewMarks = false
  #reportedCount = 0
  readonly #renewedAt = new Map<number, number>()
  /**
   * The grid's scroll position, which is restored when the grid is shown again. Undefined at the top. This is a plain
   * field instead of an observable, since no component renders it.
   */
  scrollPosition: GridScrollPosition | undefined
  /**
   * The list's `loadedUntil` when the user was last near its beginning. The list may have been reloaded since, but the
   * user hasn't seen the new photos.
   */
  seenUntil: string | undefined
  /** GUID of the item that the grid has to scroll into view. */
  revealedGuid: string | undefined
  /** GUID of the item that is open on a page of its own. Undefined while the user sees the list. */
  #openGuid: string | undefined

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    filter: FilterModel,
  ) {
    this.#filter = new BehaviorSubject(filter)
    this.#list = new GalleryMediaStore(services.cloud.devicesByCloudId, this.request, (page, signal) =>
      services.cloud.loadItems(this.#filter.value, page, signal),
    )
    this.selection = new GallerySelection(this.#list, () => this.#filter.value.onlyVideo)
    this.favorites = new GalleryFavorites(
      this.#list,
      services.cloud,
      services.firstPages,
      services.feedback,
      this.#filter,
    )
    this.newMarks = new GalleryNewMarks(this.#list, services.newMedia)
    this.#disposables.add(
      services.cloud.newPhotoCounts.subscribe(counts => services.firstPages.addNewImageCounts(counts)),
    )
    this.#disposables.add(services.cloud.deleted.subscribe(guids => this.#removeDeleted(guids)))
    this.#disposables.add(
      services.cloud.savedFavorites.subscribe(saved => {
        this.favorites.showSaved(saved)
        const isMissing = saved.isFavorite && saved.guids.some(guid => this.indexOf(guid) < 0)
        if (isMissing && this.#filter.value.onlyFavorites) this.outdate()
      }),
    )
    this.#disposables.add(
      services.cloud.listsOutdated.subscribe(() => {
        this.#isRearranged = true
        this.outdate()
      }),
    )
    this.#disposables.add(
      services.statusEvents.eventsByDevice.subscribe(events => {
        if (hasNewPhotosOf(getShownDeviceIds(this.#filter.value), events)) this.outdate()
      }),
    )
    this.#disposables.add(this.#isSelecting.subscribe(hasBegun => hasBegun && this.#postponeReload()))
    this.#disposables.add(
      services.cloud.devicesByCloudId.subscribe(devices => devices && this.#list.updateDevices(devices)),
    )
    this.#disposables.add(() => this.#shown.abort())
    this.#disposables.add(this.#list)
    this.#disposables.add(this.request)
  }

  /** Whether the list contains only one item, which was opened by a link. */
  get isSingleItem(): boolean {
    return this.#isSingleItem
  }

  /**
   * The items and their loading state. There is no data until the first items were loaded or restored from storage.
   * If a reload fails, the previous data stays.
   */
  get imageLists(): ObservableValue<Loadable<ImageLists>> {
    return this.#list.lists
  }

  get items(): readonly GalleryItemModel[] {
    return this.#list.items
  }

  /** The number of media on the server. Undefined until it is known. */
  get total(): ObservableValue<number | undefined> {
    return this.#list.total
  }

  get paging(): ObservableValue<PagingState> {
    return this.#list.paging
  }

  /** Watch this only after a failure. `loadMore` loads the next page. */
  get nextPage(): GalleryMediaStore['nextPage'] {
    return this.#list.nextPage
  }

  get scrollToTopRequests(): Observable<void> {
    return this.#scrollToTopRequests
  }

  get filter(): ObservableValue<FilterModel> {
    return this.#filter
  }

  /** Marks the list as outdated. It's reloaded soon if it's visible, or else when the user returns to it. */
  outdate(): void {
    this.request.outdate()
    this.#isOutdated.next(true)
  }

  /**
   * Keeps the list up to date until the returned function is called, but not while the user selects media: they could
   * move or disappear. Components call `useServerDataUpdates`.
   */
  watch(conditions: LoadingConditions): () => void {
    const updates = new Observable<never>(() => this.request.watch(conditions))
    const arrivals = combineLatest([this.#isOutdated, this.paging.pipe(), this.request.changes]).pipe(
      // After a failure, the request has its own retries.
      map(([isOutdated, paging, { status }]) => isOutdated && paging !== 'loading' && status === 'ready'),
      distinctUntilChanged(),
      debounceTime(reloadDelayMs),
      filter(Boolean),
    )
    this.#openGuid = undefined
    const watching = this.#isSelecting
      .pipe(switchMap(isSelecting => (isSelecting ? NEVER : merge(updates, arrivals))))
      .subscribe(() => {
        this.#keepsNewMarks = true
        void this.request.load()
      })
    watching.add(conditions.lifeCycle.state.subscribe(state => state === 'paused' && this.#endVisit()))
    this.#isVisible.next(true)
    return () => {
      watching.unsubscribe()
      this.#isVisible.next(false)
      this.#endVisit()
    }
  }

  backToTop(): void {
    this.#scrollToTopRequests.next()
    if (!this.selection.chosen.value) void this.refresh()
  }

  /** Applies the page's filter to this list, now and whenever the filter changes. */
  applyFilterOf(filters: Pick<FilterBloc, 'appliedFilter'>): this {
    this.#disposables.add(filters.appliedFilter.subscribe(({ filter }) => this.setFilter(filter)))
    return this
  }

  /** Counts the media that were uploaded after this time. 0 if they can't be counted. */
  async countNewer(than: string): Promise<number> {
    return this.services.cloud.countNewer(this.#filter.value, than, this.#shown.signal).catch(() => 0)
  }

  setFilter(filter: FilterModel): void {
    if (isSameGalleryFilter(filter, this.#filter.value)) return
    this.selection.end()
    this.#filter.next(filter)
    const matches = this.#findLoadedMatches(filter)
    this.#list.clear()
    if (matches.length > 0) this.#list.showStored(matches, 0, this.services.newMedia.getLastSeen())
    this.scrollPosition = undefined
    if (this.#hasStarted) void this.request.reload()
  }

  /**
   * Reloads the list from the beginning, for example after the user has pulled it down. Never rejects: `imageLists`
   * contains the error.
   */
  async refresh(): Promise<void> {
    this.#keepsNewMarks = false
    this.#isOutdated.next(true)
    await this.request.reload()
  }

  async #load(signal: AbortSignal): Promise<void> {
    this.#hasStarted = true
    this.#shown.abort()
    this.#shown = new AbortController()
    const filter = this.#filter.value
    const requestedAt = new Date().toISOString()
    this.#list.forgetSavedChanges()
    void this.#loadTotal(filter, this.#isOutdated.value, signal)
    this.#isOutdated.next(false)
    const currentMarks = this.#keepsNewMarks ? this.imageLists.value.data?.lastSeen : undefined
    const lastSeen = currentMarks ?? this.services.newMedia.getLastSeen()
    const newCounts = this.services.cloud.countNewByCamera()
    const stored = this.imageLists.value.data ? undefined : this.#showStoredPage(filter, lastSeen, signal)
    const lastUpload = this.#findLastUpload(filter, signal)
    try {
      const page = await this.services.cloud.loadItems(filter, { takeCount: pageSize }, signal)
      const lists = await this.#extendToCurrentItem(this.#list.withLocalChanges(page), filter, signal)
      signal.throwIfAborted()
      if (this.#lacksOpenItem(lists)) return this.outdate()
      this.#renewedAt.clear()
      this.#keepsNewMarks = true
      // If the list is outdated again, it may have been rearranged during this load.
      if (!this.#isOutdated.value) this.#isRearranged = false
      const wasAllSelected = this.selection.chosen.value?.allUploadedUntil !== undefined
      this.#list.show(lists, { lastSeen, loadedUntil: latestUpload(page) ?? requestedAt })
      void lastUpload.then(last => {
        if (!last || signal.aborted) return
        this.#extendLoadedUntil(last, wasAllSelected)
        // Only mark photos in an unfiltered list, because `newCounts` includes photos that the filter hides.
        if (!isFiltered(filter)) this.newMarks.markLatestUploads(last, newCounts)
      })
      void this.#recordVisit(filter, signal)
    } catch (error) {
      // Without a connection, the request fails before the stored page has been read. Wait for this page, so that the
      // error doesn't show first.
      await stored
      if (!signal.aborted) this.#list.removePlaceholders()
      throw error
    }
  }

  /** Appends the next page, or several at once if the user scrolls fast. */
  loadMore(count?: number): Promise<void> {
    return this.#list.loadMore(count)
  }

  itemAt(index: number): GalleryItemModel | undefined {
    return this.imageLists.value.data?.items[index]
  }

  /**
   * Returns the item's index, or -1 if it's no longer in the list. Indexes change when new media arrive, so remember an
   * item by its GUID.
   */
  indexOf(guid: string): number {
    return this.imageLists.value.data?.items.findIndex(item => item.imageGuid === guid) ?? -1
  }

  /**
   * Loads the item's details into the list. An item that no longer exists on the server is removed from the list.
   * Resolves to undefined in this case, and if the load fails.
   */
  async reloadItem({ imageGuid, deviceId }: GalleryItemModel): Promise<GalleryItemModel | undefined> {
    const { signal } = this.#shown
    try {
      const fresh = await this.services.cloud.loadItem(imageGuid, deviceId)
      if (!fresh) {
        this.#removeItem(imageGuid)
        return undefined
      }
      this.#list.replace([fresh])
      return this.itemAt(this.indexOf(imageGuid)) ?? fresh
    } catch (error) {
      if (!signal.aborted) AppLogger.e(`Gallery: Failed to load the details of ${imageGuid}`, error)
      return undefined
    }
  }

  /** Replaces items of the list with newer versions of them, which have the same GUIDs. */
  replace(fresh: readonly GalleryItemModel[]): void {
    this.#list.replace(fresh)
  }

  /**
   * Call this with the item that is open on a page of its own. Reloads keep it in the list. When the grid is shown next,
   * it scrolls to the item, unless the item is visible already.
   */
  revealIndex(index: number): void {
    this.#openGuid = this.itemAt(index)?.imageGuid
    this.revealedGuid = this.#openGuid
  }

  /**
   * Call this when an item's URL has expired. Reloads the whole page of the list that contains it, since the neighbors'
   * URLs have expired, too. The list keeps its length and scroll position.
   */
  async renewAddresses(item: GalleryItemModel): Promise<void> {
    if (this.#isSingleItem) return void (await this.reloadItem(item))
    const { imageGuid } = item
    const start = Math.floor(this.indexOf(imageGuid) / pageSize) * pageSize
    const last = this.items.slice(start, start + pageSize).at(-1)
    const isRenewed = getMillisecondsSince(this.#renewedAt.get(start) ?? 0) < freshForMs
    if (!last || isRenewed || this.imageLists.value.data?.source !== 'cloud') return
    this.#renewedAt.set(start, Date.now())
    const { signal } = this.#shown
    try {
      // If newer media have arrived, the items are now further down in the server's list. So load twice as many items as
      // necessary, and continue until the last item of the page is reached.
      let before = this.itemAt(start - 1)
      let skipCount = start
      do {
        const request = { takeCount: 2 * pageSize, skipCount, ...createNextPageRequest(before) }
        const items = await this.services.cloud.loadItems(this.#filter.value, request, signal)
        if (signal.aborted) return
        this.#list.replace(items)
        if (isAfterEnd(items, before)) return
        before = items.at(-1)
        skipCount += items.length
      } while (before && timeOf(before) > timeOf(last))
    } catch (error) {
      if (!signal.aborted) AppLogger.e('Gallery: Failed to renew expired URLs', error)
    }
  }

  dispose(): void {
    this.#disposables.dispose()
    this.#scrollToTopRequests.complete()
  }

  /**
   * Returns the item that was uploaded last. It can be far down the list, since cameras may deliver photos days late.
   * Undefined if it can't be loaded.
   */
  async #findLastUpload(filter: FilterModel, signal: AbortSignal): Promise<GalleryItemModel | undefined> {
    if (this.services.cloud.isDemoMode) return undefined
    try {
      return (await this.services.cloud.loadItems(filter, { takeCount: 1, imageOrder: 'uploadedTime' }, signal))[0]
    } catch (error) {
      if (!signal.aborted) AppLogger.i(`Gallery: Failed to find the last upload. ${error}`)
      return undefined
    }
  }

  /**
   * Sets `loadedUntil` to the time of the latest upload, unless a new photo is missing in the list. Only uploads
   * after `loadedUntil` are reported as new, so the missing photo would never be reported. If everything was selected
   * before the list was loaded, the selection stays as it was: the photo may have arrived since.
   */
  #extendLoadedUntil(last: GalleryItemModel, wasAllSelected: boolean): void {
    const { loadedUntil } = this.imageLists.value.data ?? {}
    const lowest = this.items[pageSize - 1]
    const isMissing = this.indexOf(last.imageGuid) < 0 && !(lowest && timeOf(last) < timeOf(lowest))
    if (!loadedUntil || !last.uploadedTime || isMissing || !isMediaUploadedAfterTime(last, loadedUntil)) return
    this.#list.setLoadedUntil(last.uploadedTime)
    if (!wasAllSelected) this.selection.extendAll(last.uploadedTime, loadedUntil)
  }

  async #loadTotal(filter: FilterModel, ignoreCache: boolean, signal: AbortSignal): Promise<void> {
    try {
      const total = await this.services.cloud.getMediaCount(filter, ignoreCache, signal)
      if (signal.aborted) return
      this.#list.setTotal(total)
      this.services.firstPages.setPageCount(total, filter)
      void this.services.analytics.updateUserProperties({ $total_media_count: total })
      if (total === 0 || total === this.#reportedCount) return
      this.#reportedCount = total
      this.services.analytics.track('Gallery Loaded', { 'Total Media Count': total })
    } catch (error) {
      if (!signal.aborted) AppLogger.w(`Gallery: Failed to count the media. ${error}`)
    }
  }

  /**
   * The loaded items that match a new filter, to show until the server responds. Without a filter, returns none, since
   * the stored first page is shown instead and is more complete.
   */
  #findLoadedMatches(filter: FilterModel): readonly GalleryItemModel[] {
    return isFiltered(filter) ? this.items.filter(item => isMediaMatchingGalleryFilter(filter, item)) : []
  }

  /** Shows the stored first page until the server responds, with placeholders for newer media. */
  async #showStoredPage(filter: FilterModel, lastSeen: MediaSeenByUser, signal: AbortSignal): Promise<void> {
    const expectedNew = Math.min(this.services.firstPages.getNewImageCount(filter), pageSize)
    const stored = await this.services.firstPages.getFirstPage(filter)
    const total = this.services.firstPages.getPageCount(filter)
    if (signal.aborted || this.imageLists.value.data || stored.length === 0) return
    this.#list.showStored(stored, expectedNew, lastSeen)
    if (total !== undefined && this.total.value === undefined) this.#list.setTotal(total)
  }

  /**
   * As soon as the user sees the loaded list, resets the counters of new media and stores the first page for the next
   * visit. Does nothing if the list is reloaded before.
   */
  async #recordVisit(filter: FilterModel, signal: AbortSignal): Promise<void> {
    await firstValueFrom(this.#isVisible.pipe(first(Boolean)))
    if (signal.aborted) return
    const cameraIds = getShownDeviceIds(filter)
    this.services.statusEvents.applyChangedEvents(cameraIds, ['newPhotos'])
    void this.services.cloud.resetNewPhotoCounters(cameraIds)
    if (!this.#keepsBadge) {
      this.services.channel.clearBadgeNumber().catch(error => AppLogger.e('Unable to clear badge', error))
    }
    if (this.services.cloud.isDemoMode || isFiltered(filter)) return
    const items = this.items.slice(0, pageSize)
    await this.services.firstPages.saveFirstPage(items, filter)
    if (signal.aborted) return
    this.services.firstPages.resetNewImageCount(filter)
    this.services.newMedia.updateLastSeen(cameraIds && [...new Set(items.map(item => item.deviceId))])
  }

  get #isSelecting(): Observable<boolean> {
    return this.selection.chosen.pipe(
      map(chosen => chosen !== undefined),
      distinctUntilChanged(),
    )
  }

  /** Cancels a reload, since no item may move or disappear while the user selects some. Reloads after the selection. */
  #postponeReload(): void {
    const { status, data } = this.imageLists.value
    if (status === 'ready' || data?.source !== 'cloud') return
    this.request.set()
    this.outdate()
  }

  /** Call this when the user leaves the gallery or the app. */
  #endVisit(): void {
    this.#keepsNewMarks = false
    // Further down, the list stays as it is for a while: the user is probably looking at one photo after the other.
    if (!this.scrollPosition && this.imageLists.value.status === 'ready') this.request.outdate()
  }

  /**
   * Adds items to the first page until it contains the item that the user is looking at, and all selected ones.
   * Otherwise, they could disappear after a reload, which only returns the first page. The items come from the list
   * that is already loaded or, if the new page doesn't overlap with this list, from the server.
   */
  async #extendToCurrentItem(
    firstPage: readonly GalleryItemModel[],
    filter: FilterModel,
    signal: AbortSignal,
  ): Promise<GalleryItemsByDate> {
    let lists = groupGalleryItemsByDate(firstPage)
    for (;;) {
      const loaded = this.imageLists.value.data?.items ?? []
      const current = loaded.findLast(item => this.#isNeeded(item))
      const last = lists.items.at(-1)
      if (!current || !last || lists.items.some(item => item.imageGuid === current.imageGuid)) return lists
      const overlapAt = this.#isRearranged ? -1 : loaded.findIndex(item => item.imageGuid === last.imageGuid)
      if (overlapAt >= 0 && overlapAt < loaded.indexOf(current))
        return appendGalleryItems(lists, loaded.slice(overlapAt + 1))
      // The list already reaches back to the time of the current item, but doesn't contain it. So the item was
      // deleted on the server.
      if (!(timeOf(last) > timeOf(current))) return lists
      const request = { takeCount: maxItemsPerRequest, skipCount: lists.items.length, ...createNextPageRequest(last) }
      const page = await this.services.cloud.loadItems(filter, request, signal)
      const extended = appendGalleryItems(lists, this.#list.withLocalChanges(page))
      if (extended.items.length === lists.items.length) return lists
      lists = extended
    }
  }

  /**
   * Whether the user is looking at the item or has selected it. After "select all", selected items aren't needed: the
   * whole list would have to load.
   */
  #isNeeded({ imageGuid }: GalleryItemModel): boolean {
    const { allUploadedUntil, toggledGuids } = this.selection.chosen.value ?? {}
    const isSelected = allUploadedUntil === undefined && toggledGuids?.has(imageGuid)
    return isSelected || imageGuid === (this.#openGuid ?? this.revealedGuid ?? this.scrollPosition?.guid)
  }

  /**
   * Whether another phone has deleted the open item. Then the list stays until the user returns to it. Otherwise, the
   * next item would appear, and a tap on "Delete" would mean that one.
   */
  #lacksOpenItem({ items }: GalleryItemsByDate): boolean {
    const isOpen = ({ imageGuid }: GalleryItemModel) => imageGuid === this.#openGuid
    return this.imageLists.value.data?.source === 'cloud' && this.items.some(isOpen) && !items.some(isOpen)
  }

  #removeDeleted(guids: ReadonlySet<string>): void {
    const hadItems = this.items.length > 0
    this.#list.remove(guids)
    if (this.total.value !== undefined && !this.#isSingleItem)
      this.services.firstPages.setPageCount(this.total.value, this.#filter.value)
    // If all loaded items were removed, reload the list: the gallery would look empty although the server may have more
    // items.
    if (hadItems && this.items.length === 0 && this.paging.value !== 'complete') void this.request.reload()
  }

  #removeItem(guid: string): void {
    const item = this.itemAt(this.indexOf(guid))
    this.#removeDeleted(new Set([guid]))
    if (item) void this.services.firstPages.removeItems([item])
  }
}

/** Whether the filter has any conditions besides the selected cameras. */
const isFiltered = (filter: FilterModel): boolean =>
  !isSameGalleryFilter(filter, unrestrictedGalleryFilter, { considerCamera: false })

/** The IDs of the devices whose media the filter shows. Undefined if it shows all devices. */
const getShownDeviceIds = (filter: FilterModel): readonly string[] | undefined =>
  filter.cameras.length === 0 && filter.groups.length === 0 ? undefined : getGalleryFilterDeviceIds(filter)

const hasNewPhotosOf = (ids: readonly string[] | undefined, events: StatusEventsByDeviceId): boolean =>
  (ids ?? [...events.keys()]).some(id => events.get(id)?.includes('newPhotos'))

/** Returns the latest upload time. It comes from the server, since the phone's clock may be wrong. */
function latestUpload(items: readonly GalleryItemModel[]): string | undefined {
  const times = items.flatMap(({ uploadedTime }) => uploadedTime ?? [])
  return times.sort((one, other) => Date.parse(other) - Date.parse(one))[0]
}
