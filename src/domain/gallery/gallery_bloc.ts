import { BehaviorSubject, type Observable, Subject } from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { type Get, inHome } from '../../kernel/scope'
import type { Loadable, Value } from '../../kernel/state'
import { filterMatches } from '../../models/gallery/filter_matches'
import { type FilterModel, filterDeviceIds, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { ChannelProvider } from '../../platform/channel_provider'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'
import { appendPage, type DatedItems, datedItems } from './dated_items'
import { FilterBloc } from './filter_bloc'
import { galleryDomainTexts as texts } from './gallery_domain_texts'
import { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import { after, GalleryList, type ImageLists } from './gallery_list'
import { GalleryNewMediaUseCase, type LastSeen, withCounted } from './gallery_new_media_use_case'
import { GallerySelection, isLater } from './gallery_selection'

/** How far the list reaches: whether more items follow the last one. */
export type Paging = 'idle' | 'loading' | 'failed' | 'complete'

/** How far the grid was scrolled, and the item whose row was at the top then: by it the place is found again. */
export interface GridPlace {
  readonly guid: string
  readonly rowTopPx: number
  readonly scrollTopPx: number
}

const pageSize = 50
const mostAtOnce = 4 * pageSize
const freshForMs = 60_000

/**
 * The list behind a gallery, shared by its grid and by the view of a single item: both show the same items at the same
 * places, and what one changes the other shows.
 */
export class GalleryBloc {
  /** The one of the gallery's tab. A page with a list of its own binds `GalleryBloc.of(filter)`. */
  static readonly provided = inHome(get => GalleryBloc.of(initialFilter)(get).follow(get(FilterBloc)))

  static readonly of = (filter: FilterModel) => (get: Get) =>
    new GalleryBloc(
      get(CloudGalleryUseCase),
      get(GalleryInitialPageCacheUseCase),
      get(GalleryNewMediaUseCase),
      get(AnalyticsUseCase),
      get(ChannelProvider),
      get(Feedback),
      filter,
    )

  /** For who has come by a notification: the app's icon goes on counting what the others were about. */
  static readonly ofNotification = (filter: FilterModel) => (get: Get) => {
    const gallery = GalleryBloc.of(filter)(get)
    gallery.#keepsBadge = true
    return gallery
  }

  /** A list of a single item, for who has come by a link to it. */
  static readonly ofItem = (item: GalleryItemModel) => (get: Get) => {
    const gallery = GalleryBloc.of(initialFilter)(get)
    gallery.#isOfOne = true
    gallery.#list.show(datedItems([item]), { lastSeen: undefined })
    gallery.#list.count(1)
    gallery.#paging.next('complete')
    return gallery
  }

  readonly #opened = new Disposables()
  readonly #list: GalleryList
  /** What the user has chosen to do something with. */
  readonly selection: GallerySelection
  readonly #paging = new BehaviorSubject<Paging>('idle')
  readonly #topWanted = new Subject<void>()
  readonly #filter: BehaviorSubject<FilterModel>
  /** Whatever belongs to the present list. A new list aborts it, so that a late answer changes nothing. */
  #run = new AbortController()
  #hasStarted = false
  #isOfOne = false
  #keepsBadge = false
  #loadedAt = Number.NEGATIVE_INFINITY
  /** How often the cloud's list has changed in ways that nobody can follow here, now and when it was loaded. */
  #upheavals = 0
  #loadedUpheavals = 0
  #reportedCount = 0
  readonly #renewedAt = new Map<number, number>()
  /** Where the grid stands, so that it comes back there. Nobody draws it, so nobody is told of a change. */
  place: GridPlace | undefined
  /** The item that the grid must bring into sight. */
  revealed: string | undefined

  constructor(
    private readonly cloud: CloudGalleryUseCase,
    private readonly firstPages: GalleryInitialPageCacheUseCase,
    private readonly newMedia: GalleryNewMediaUseCase,
    private readonly analytics: AnalyticsUseCase,
    private readonly channel: ChannelProvider,
    private readonly feedback: Feedback,
    filter: FilterModel,
  ) {
    this.#filter = new BehaviorSubject(filter)
    this.#list = new GalleryList(cloud.devices)
    this.selection = new GallerySelection(this.#list)
    this.#opened.add(cloud.newPhotoCounts.subscribe(counts => firstPages.addNewImageCounts(counts)))
    this.#opened.add(cloud.deleted.subscribe(guids => this.#drop(guids)))
    this.#opened.add(cloud.rearranged.subscribe(() => this.#upheavals++))
    this.#opened.add(cloud.devices.subscribe(devices => devices && this.#list.tellDevices(devices)))
    this.#opened.add(() => this.#run.abort())
  }

  /** Whether it is a single item's, and no list that one could go on in. */
  get isOfOne(): boolean {
    return this.#isOfOne
  }

  /** Loading without data: nothing is known yet. A failed load keeps what was there. */
  get imageLists(): Value<Loadable<ImageLists>> {
    return this.#list.lists
  }

  get items(): readonly GalleryItemModel[] {
    return this.#list.items
  }

  /** How many media there are in the cloud, as soon as it is known. */
  get total(): Value<number | undefined> {
    return this.#list.total
  }

  get paging(): Value<Paging> {
    return this.#paging
  }

  /** For the grid: the user wants to see the newest media. */
  get topWanted(): Observable<void> {
    return this.#topWanted
  }

  get filter(): Value<FilterModel> {
    return this.#filter
  }

  /** Who comes to look, or comes back, wants to see what is new. Those who were further down keep their place. */
  open(): void {
    const { status } = this.imageLists.value
    const isUnderWay = this.#hasStarted && status === 'loading'
    // What the user has chosen must stay before their eyes.
    if (isUnderWay || this.selection.chosen.value) return
    const isStale = status === 'failed' || this.#isOutdated || ageMs(this.#loadedAt) > freshForMs
    if (!this.place || isStale) void this.refresh()
    else if (this.#paging.value === 'failed') void this.loadMore()
  }

  /** There is something new: whoever comes to look next must find it. */
  expire(): void {
    this.#loadedAt = Number.NEGATIVE_INFINITY
  }

  /** The user, who is at the gallery, has asked for it again. */
  backToTop(): void {
    this.#topWanted.next()
    if (!this.selection.chosen.value) void this.refresh({ isPull: true })
  }

  /** From now on it shows what passes the filter of its place. */
  follow(filters: Pick<FilterBloc, 'appliedFilter'>): this {
    this.#opened.add(filters.appliedFilter.subscribe(({ filter }) => this.setFilter(filter)))
    return this
  }

  /** How many media have come since the list was loaded. None when that can't be told. */
  async countNewer(): Promise<number> {
    const { loadedUntil } = this.imageLists.value.data ?? {}
    if (!loadedUntil) return 0
    return this.cloud.countNewer(this.#filter.value, loadedUntil, this.#run.signal).catch(() => 0)
  }

  /** Shows other media. */
  setFilter(filter: FilterModel): void {
    if (isSameFilter(filter, this.#filter.value)) return
    this.selection.end()
    this.#filter.next(filter)
    const known = this.#knownMatches(filter)
    this.#list.clear()
    if (known.length > 0) this.#list.showStored(known, 0, this.newMedia.getLastSeen())
    this.place = undefined
    if (this.#hasStarted) void this.refresh()
  }

  /** Loads the first page anew. Never throws; the outcome shows in `imageLists`. */
  async refresh({ isPull = false } = {}): Promise<void> {
    this.#hasStarted = true
    this.#run.abort()
    this.#run = new AbortController()
    const { signal } = this.#run
    const filter = this.#filter.value
    const askedAt = new Date().toISOString()
    const upheavals = this.#upheavals
    const wasComplete = this.#paging.value === 'complete'
    this.#list.wait()
    this.#paging.next('loading')
    void this.#count(filter, isPull, signal)
    const lastSeen = this.newMedia.getLastSeen()
    const newCounts = this.cloud.countNewByCamera()
    const stored = this.imageLists.value.data ? undefined : this.#showStoredPage(filter, lastSeen, signal)
    const lastUpload = this.#findLastUpload(filter, signal)
    try {
      const page = await this.cloud.loadItems(filter, { takeCount: pageSize }, signal)
      const lists = await this.#reachToItemInUse(this.#list.asKnown(page), filter, signal)
      if (signal.aborted) return
      this.#loadedAt = Date.now()
      this.#renewedAt.clear()
      this.#loadedUpheavals = upheavals
      this.#list.show(lists, { lastSeen, loadedUntil: latestUpload(page) ?? askedAt })
      this.#paging.next(page.length === 0 ? 'complete' : 'idle')
      void lastUpload.then(last => {
        if (!last || signal.aborted) return
        this.#reachTo(last)
        // The counts are of all media: of a filtered list they would mark old ones.
        if (!isFiltered(filter)) this.#markCounted(last, newCounts)
      })
      void this.#keep(this.items.slice(0, pageSize), filter, signal)
    } catch (error) {
      // Without a network a request fails sooner than the phone has read what it kept.
      await stored
      if (signal.aborted) return
      AppLogger.e('Gallery: the first page did not come', error)
      this.#list.fail(AppFailure.from(error))
      this.#paging.next(wasComplete ? 'complete' : 'idle')
    }
  }

  /**
   * Appends the next page, or several at once for who scrolls fast. Does nothing while one is on its way or when there is
   * none; tries again after a failure. Only an empty page is the end: what the cloud counts may be out of date.
   */
  async loadMore(wanted = pageSize): Promise<void> {
    const { data } = this.imageLists.value
    if (this.#paging.value === 'loading' || this.#paging.value === 'complete' || data?.source !== 'cloud') return
    const { signal } = this.#run
    this.#paging.next('loading')
    try {
      const takeCount = Math.min(Math.ceil(wanted / pageSize) * pageSize, mostAtOnce)
      const page = await this.#list.loadNext(from =>
        this.cloud.loadItems(this.#filter.value, { takeCount, ...from }, signal),
      )
      if (signal.aborted) return
      this.#list.append(page)
      this.#paging.next(page.length === 0 ? 'complete' : 'idle')
    } catch (error) {
      if (signal.aborted) return
      AppLogger.e('Gallery: the next page did not come', error)
      this.#paging.next('failed')
    }
  }

  itemAt(index: number): GalleryItemModel | undefined {
    return this.imageLists.value.data?.items[index]
  }

  /** -1 when the list doesn't have it any more. Places move when new media arrive: who stays at an item keeps its guid. */
  indexOf(guid: string): number {
    return this.imageLists.value.data?.items.findIndex(item => item.imageGuid === guid) ?? -1
  }

  /**
   * Loads the item's details and puts them into the list. An item that the cloud doesn't have any more leaves the list;
   * then, and when the load failed, there is no result.
   */
  async reloadItem({ imageGuid, deviceId }: GalleryItemModel): Promise<GalleryItemModel | undefined> {
    const { signal } = this.#run
    try {
      const fresh = await this.cloud.loadItem(imageGuid, deviceId)
      if (!fresh) {
        this.#forget(imageGuid)
        return undefined
      }
      this.#list.replace([fresh])
      return this.itemAt(this.indexOf(imageGuid)) ?? fresh
    } catch (error) {
      if (!signal.aborted) AppLogger.e(`Gallery: no details of ${imageGuid}`, error)
      return undefined
    }
  }

  /** Fresh copies take the places of the items that they belong to. */
  replace(fresh: readonly GalleryItemModel[]): void {
    this.#list.replace(fresh)
  }

  /** Shows at once, and is taken back when the cloud refuses. */
  async updateFavorite(item: GalleryItemModel, isFavorite: boolean): Promise<void> {
    const { imageGuid } = item
    const isBeingSent = this.#list.favoriteOf(imageGuid)?.isSaved === false
    this.feedback.forgetMessage()
    this.#list.setFavorite(imageGuid, isFavorite, { isSaved: false })
    // Two requests could overtake each other: the one under way is followed by the last choice.
    if (isBeingSent) return
    let saved = item.isFavorite ?? false
    try {
      for (let wanted = isFavorite; wanted !== saved; wanted = this.#list.favoriteOf(imageGuid)?.isFavorite ?? saved) {
        await this.cloud.updateFavorites([item], wanted)
        saved = wanted
      }
    } catch (error) {
      AppLogger.e('Failed to update favorite items', error)
      this.feedback.showFailure(error, texts.galleryUpdateError)
    }
    this.#list.setFavorite(imageGuid, saved, { isSaved: true })
    void this.firstPages.updateItem({ ...item, isFavorite: saved })
    if (this.#filter.value.onlyFavorites && !saved) this.#list.drop(new Set([imageGuid]))
  }

  /** Says whether the cloud has taken them. Those that are favorites already stay so. */
  async addFavorites(chosen: readonly GalleryItemModel[]): Promise<boolean> {
    const items = chosen.filter(item => !item.isFavorite)
    if (items.length === 0) return true
    this.feedback.forgetMessage()
    try {
      await this.cloud.updateFavorites(items, true)
    } catch (error) {
      AppLogger.e('Failed to update favorite items', error)
      this.feedback.showFailure(error, texts.galleryUpdateError)
      return false
    }
    for (const item of items) {
      this.#list.setFavorite(item.imageGuid, true, { isSaved: true })
      void this.firstPages.updateItem({ ...item, isFavorite: true })
    }
    return true
  }

  /** The user opens an item. The marks of new media have then been seen, or this one's if they last for the session. */
  markSeen({ imageGuid }: GalleryItemModel): void {
    const { lastSeen } = this.imageLists.value.data ?? {}
    if (!lastSeen) return
    const readGuids = this.newMedia.isKeptForSession ? this.newMedia.markRead(imageGuid) : undefined
    this.#list.mark(readGuids && { ...lastSeen, readGuids })
  }

  /** The grid scrolls there when it is shown next, unless the item is in sight already. */
  revealIndex(index: number): void {
    this.revealed = this.itemAt(index)?.imageGuid
  }

  /**
   * An item's address has run out. Its neighbours' have too, so a whole page of them gets new ones; the list keeps its
   * length and its place.
   */
  async renewAddresses(item: GalleryItemModel): Promise<void> {
    if (this.#isOfOne) return void (await this.reloadItem(item))
    const { imageGuid } = item
    const start = Math.floor(this.indexOf(imageGuid) / pageSize) * pageSize
    const before = this.itemAt(start - 1)
    const isRenewed = ageMs(this.#renewedAt.get(start) ?? 0) < freshForMs
    if (start < 0 || isRenewed || this.imageLists.value.data?.source !== 'cloud') return
    this.#renewedAt.set(start, Date.now())
    const { signal } = this.#run
    try {
      // Newer media may have moved them on.
      const request = { takeCount: 2 * pageSize, skipCount: start, ...after(before) }
      const items = await this.cloud.loadItems(this.#filter.value, request, signal)
      if (!signal.aborted) this.#list.replace(items)
    } catch (error) {
      if (!signal.aborted) AppLogger.e('Gallery: no new addresses', error)
    }
  }

  dispose(): void {
    this.#opened.dispose()
    this.#topWanted.complete()
  }

  /** A camera can deliver days late: then the last upload lies far down the list. Not worth an error. */
  async #findLastUpload(filter: FilterModel, signal: AbortSignal): Promise<GalleryItemModel | undefined> {
    if (this.cloud.isDemoMode) return undefined
    try {
      return (await this.cloud.loadItems(filter, { takeCount: 1, imageOrder: 'uploadedTime' }, signal))[0]
    } catch (error) {
      if (!signal.aborted) AppLogger.i(`Gallery: the last upload isn't known. ${error}`)
      return undefined
    }
  }

  /** The list has all that was uploaded until then, unless that is a new photo which has just missed the first page. */
  #reachTo(last: GalleryItemModel): void {
    const { loadedUntil } = this.imageLists.value.data ?? {}
    const lowest = this.items[pageSize - 1]
    const isMissing = this.indexOf(last.imageGuid) < 0 && !(lowest && timeOf(last) < timeOf(lowest))
    if (!loadedUntil || !last.uploadedTime || isMissing || !isLater(last, loadedUntil)) return
    this.#list.reachTo(last.uploadedTime)
    this.selection.reachTo(last.uploadedTime, loadedUntil)
  }

  /** Where the last uploads lie further down, the list can't tell which they are. */
  #markCounted(last: GalleryItemModel, counts: ReadonlyMap<number, number>): void {
    const { lastSeen } = this.imageLists.value.data ?? {}
    if (lastSeen && counts.size > 0 && this.indexOf(last.imageGuid) >= 0) {
      this.#list.mark(withCounted(lastSeen, this.items, counts))
    }
  }

  get #isOutdated(): boolean {
    return this.#upheavals !== this.#loadedUpheavals
  }

  async #count(filter: FilterModel, isPull: boolean, signal: AbortSignal): Promise<void> {
    try {
      const total = await this.cloud.getMediaCount(filter, isPull, signal)
      if (signal.aborted) return
      this.#list.count(total)
      this.firstPages.setPageCount(total, filter)
      void this.analytics.updateUserProperties({ $total_media_count: total })
      if (total === 0 || total === this.#reportedCount) return
      this.#reportedCount = total
      this.analytics.track('Gallery Loaded', { 'Total Media Count': total })
    } catch (error) {
      if (!signal.aborted) AppLogger.w(`Gallery: the media were not counted. ${error}`)
    }
  }

  /** Until the cloud answers, what was on the screen and is wanted still. Without a filter the stored page is better. */
  #knownMatches(filter: FilterModel): readonly GalleryItemModel[] {
    return isFiltered(filter) ? this.items.filter(item => filterMatches(filter, item)) : []
  }

  /** Until the cloud answers, the last visit's first page, with free places for what has come since. */
  async #showStoredPage(filter: FilterModel, lastSeen: LastSeen, signal: AbortSignal): Promise<void> {
    const expectedNew = this.firstPages.getNewImageCount(filter)
    if (expectedNew >= pageSize) return
    const stored = await this.firstPages.getFirstPage(filter)
    const total = this.firstPages.getPageCount(filter)
    const state = this.imageLists.value
    if (signal.aborted || state.status === 'ready' || state.data || stored.length === 0) return
    this.#list.showStored(stored.slice(0, pageSize - expectedNew), expectedNew, lastSeen)
    if (total !== undefined && this.total.value === undefined) this.#list.count(total)
  }

  /** What follows from the user having seen the first page. */
  async #keep(items: readonly GalleryItemModel[], filter: FilterModel, signal: AbortSignal): Promise<void> {
    const isOfAll = filter.cameras.length === 0 && filter.groups.length === 0
    const cameraIds = isOfAll ? undefined : filterDeviceIds(filter)
    void this.cloud.resetNewPhotoCounters(cameraIds)
    if (!this.#keepsBadge) {
      this.channel.clearBadgeNumber().catch(error => AppLogger.e('Unable to clear badge', error))
    }
    if (this.cloud.isDemoMode || isFiltered(filter)) return
    await this.firstPages.saveFirstPage(items, filter)
    if (signal.aborted) return
    this.firstPages.resetNewImageCount(filter)
    this.newMedia.updateLastSeen(cameraIds && [...new Set(items.map(item => item.deviceId))])
  }

  /**
   * Who looks at an item that a new first page doesn't reach any more must not lose it: what follows the page is known
   * already, or further pages are loaded until they meet.
   */
  async #reachToItemInUse(
    firstPage: readonly GalleryItemModel[],
    filter: FilterModel,
    signal: AbortSignal,
  ): Promise<DatedItems> {
    let lists = datedItems(firstPage)
    for (;;) {
      const known = this.imageLists.value.data?.items ?? []
      const used = known.find(item => item.imageGuid === (this.revealed ?? this.place?.guid))
      const last = lists.items.at(-1)
      if (!used || !last || lists.items.some(item => item.imageGuid === used.imageGuid)) return lists
      const joint = this.#isOutdated ? -1 : known.findIndex(item => item.imageGuid === last.imageGuid)
      if (joint >= 0 && joint < known.indexOf(used)) return appendPage(lists, known.slice(joint + 1))
      // Older than the item and without it: the cloud doesn't have it any more.
      if (!(timeOf(last) > timeOf(used))) return lists
      const request = { takeCount: mostAtOnce, skipCount: lists.items.length, ...after(last) }
      const page = await this.cloud.loadItems(filter, request, signal)
      if (page.length === 0) return lists
      lists = appendPage(lists, this.#list.asKnown(page))
    }
  }

  #drop(guids: ReadonlySet<string>): void {
    const hadItems = this.items.length > 0
    this.#list.drop(guids)
    if (this.total.value !== undefined && !this.#isOfOne)
      this.firstPages.setPageCount(this.total.value, this.#filter.value)
    // There may be more in the cloud: it would look as if everything had gone.
    if (hadItems && this.items.length === 0 && this.#paging.value !== 'complete') void this.refresh()
  }

  #forget(guid: string): void {
    const item = this.itemAt(this.indexOf(guid))
    this.#drop(new Set([guid]))
    if (item) void this.firstPages.removeItems([item])
  }
}

/** Whether the filter leaves out some media of its cameras. */
const isFiltered = (filter: FilterModel): boolean => !isSameFilter(filter, initialFilter, { considerCamera: false })

const timeOf = ({ createdDateTime, uploadedTime }: GalleryItemModel): number =>
  Date.parse(createdDateTime ?? uploadedTime ?? '')

/** By the cloud's clock. The phone's own may be wrong. */
function latestUpload(items: readonly GalleryItemModel[]): string | undefined {
  const times = items.flatMap(({ uploadedTime }) => uploadedTime ?? [])
  return times.sort((one, other) => Date.parse(other) - Date.parse(one))[0]
}
