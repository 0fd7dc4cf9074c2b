import { BehaviorSubject, type Observable, Subject } from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { type Get, inHome } from '../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import { type FilterModel, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { ChannelProvider } from '../../platform/channel_provider'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'
import { appendPage, type DatedItems, datedItems, removeItems, replaceItems, withDevices } from './dated_items'
import { galleryDomainTexts as texts } from './gallery_domain_texts'
import { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import { GalleryNewMediaUseCase, type LastSeen } from './gallery_new_media_use_case'

/** What the gallery shows. */
export interface ImageLists extends DatedItems {
  /** `cache` until the cloud has answered for the first time: then nothing may be changed and no page follows. */
  readonly source: 'cache' | 'cloud'
  /** So many newer media are on their way; their places are kept free above the first item. */
  readonly expectedNew: number
  /** What has come since is marked as new. Undefined when the marks have done their work. */
  readonly lastSeen: LastSeen | undefined
}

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
  static readonly provided = inHome(get => GalleryBloc.of(initialFilter)(get))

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

  readonly #opened = new Disposables()
  readonly #imageLists = new BehaviorSubject<Loadable<ImageLists>>({ status: 'loading' })
  readonly #total = new BehaviorSubject<number | undefined>(undefined)
  readonly #paging = new BehaviorSubject<Paging>('idle')
  readonly #topWanted = new Subject<void>()
  readonly #filter: BehaviorSubject<FilterModel>
  /** Whatever belongs to the present list. A new list aborts it, so that a late answer changes nothing. */
  #run = new AbortController()
  /** How many media the cloud has handed out for this list, also those that came twice. */
  #handedOut = 0
  #hasStarted = false
  #loadedAt = Number.NEGATIVE_INFINITY
  #reportedCount = 0
  readonly #renewedAt = new Map<number, number>()
  /** What the user has chosen holds against answers that the cloud began before it knew. */
  readonly #favorites = new Map<string, { readonly isFavorite: boolean; readonly isSaved: boolean }>()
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
    this.#opened.add(cloud.devices.subscribe(devices => devices && this.#change(lists => withDevices(lists, devices))))
    this.#opened.add(() => this.#run.abort())
  }

  /** Loading without data: nothing is known yet. A failed load keeps what was there. */
  get imageLists(): Value<Loadable<ImageLists>> {
    return this.#imageLists
  }

  /** How many media there are in the cloud, as soon as it is known. */
  get total(): Value<number | undefined> {
    return this.#total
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
    const isUnderWay = this.#hasStarted && this.#imageLists.value.status === 'loading'
    if (!isUnderWay && (!this.place || ageMs(this.#loadedAt) > freshForMs)) void this.refresh()
  }

  /** There is something new: whoever comes to look next must find it. */
  expire(): void {
    this.#loadedAt = Number.NEGATIVE_INFINITY
  }

  /** The user, who is at the gallery, has asked for it again. */
  backToTop(): void {
    this.#topWanted.next()
    void this.refresh({ isPull: true })
  }

  /** Shows other media. */
  setFilter(filter: FilterModel): void {
    if (isSameFilter(filter, this.#filter.value)) return
    this.#filter.next(filter)
    this.#imageLists.next({ status: 'loading' })
    this.#total.next(undefined)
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
    const wasComplete = this.#paging.value === 'complete'
    for (const [guid, { isSaved }] of this.#favorites) if (isSaved) this.#favorites.delete(guid)
    this.#imageLists.next(loading(this.#imageLists.value))
    this.#paging.next('loading')
    void this.#count(filter, isPull, signal)
    const lastSeen = this.newMedia.getLastSeen()
    const stored = this.#imageLists.value.data ? undefined : this.#showStoredPage(filter, lastSeen, signal)
    try {
      const page = await this.cloud.loadItems(filter, { takeCount: pageSize }, signal)
      const lists = await this.#reachToItemInUse(this.#asKnown(page), filter, signal)
      if (signal.aborted) return
      this.#loadedAt = Date.now()
      this.#handedOut = lists.items.length
      this.#renewedAt.clear()
      this.#imageLists.next(ready({ ...lists, source: 'cloud', expectedNew: 0, lastSeen }))
      this.#paging.next(page.length === 0 ? 'complete' : 'idle')
      void this.#keep(lists.items.slice(0, pageSize), filter, signal)
    } catch (error) {
      // Without a network a request fails sooner than the phone has read what it kept.
      await stored
      if (signal.aborted) return
      AppLogger.e('Gallery: the first page did not come', error)
      this.#imageLists.next(failed(AppFailure.from(error), this.#imageLists.value))
      this.#paging.next(wasComplete ? 'complete' : 'idle')
    }
  }

  /**
   * Appends the next page, or several at once for who scrolls fast. Does nothing while one is on its way or when there is
   * none; tries again after a failure. Only an empty page is the end: what the cloud counts may be out of date.
   */
  async loadMore(wanted = pageSize): Promise<void> {
    const { data } = this.#imageLists.value
    if (this.#paging.value === 'loading' || this.#paging.value === 'complete' || data?.source !== 'cloud') return
    const { signal } = this.#run
    this.#paging.next('loading')
    try {
      const last = data.items.at(-1)
      const next = { createdDateTime: last?.createdDateTime, uploadedDateTime: last?.uploadedTime }
      const takeCount = Math.min(Math.ceil(wanted / pageSize) * pageSize, mostAtOnce)
      const request = { takeCount, skipCount: this.#handedOut, ...next }
      const page = await this.cloud.loadItems(this.#filter.value, request, signal)
      if (signal.aborted) return
      this.#handedOut += page.length
      if (page.length > 0) this.#change(lists => appendPage(lists, this.#asKnown(page)))
      this.#paging.next(page.length === 0 ? 'complete' : 'idle')
    } catch (error) {
      if (signal.aborted) return
      AppLogger.e('Gallery: the next page did not come', error)
      this.#paging.next('failed')
    }
  }

  itemAt(index: number): GalleryItemModel | undefined {
    return this.#imageLists.value.data?.items[index]
  }

  /** -1 when the list doesn't have it any more. Places move when new media arrive: who stays at an item keeps its guid. */
  indexOf(guid: string): number {
    return this.#imageLists.value.data?.items.findIndex(item => item.imageGuid === guid) ?? -1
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
      this.#change(lists => replaceItems(lists, this.#asKnown([fresh])))
      return this.itemAt(this.indexOf(imageGuid)) ?? fresh
    } catch (error) {
      if (!signal.aborted) AppLogger.e(`Gallery: no details of ${imageGuid}`, error)
      return undefined
    }
  }

  /** Shows at once, and is taken back when the cloud refuses. */
  async updateFavorite(item: GalleryItemModel, isFavorite: boolean): Promise<void> {
    const { imageGuid } = item
    const isBeingSent = this.#favorites.get(imageGuid)?.isSaved === false
    this.#showFavorite(imageGuid, isFavorite, false)
    // Two requests could overtake each other: the one under way is followed by the last choice.
    if (isBeingSent) return
    let saved = item.isFavorite ?? false
    try {
      for (let wanted = isFavorite; wanted !== saved; wanted = this.#favorites.get(imageGuid)?.isFavorite ?? saved) {
        await this.cloud.updateFavorite(item, wanted)
        saved = wanted
      }
    } catch (error) {
      AppLogger.e('Failed to update favorite items', error)
      this.feedback.showMessage(texts.galleryUpdateError, { type: 'error' })
    }
    this.#showFavorite(imageGuid, saved, true)
    void this.firstPages.updateItem({ ...item, isFavorite: saved }, deviceIdsOf(item))
    if (this.#filter.value.onlyFavorites && !saved) this.#remove(imageGuid)
  }

  /** The user opens an item. The marks of new media have then been seen, or this one's if they last for the session. */
  markSeen({ imageGuid }: GalleryItemModel): void {
    const { lastSeen } = this.#imageLists.value.data ?? {}
    if (!lastSeen) return
    const readGuids = this.newMedia.isKeptForSession ? this.newMedia.markRead(imageGuid) : undefined
    this.#change(() => ({ lastSeen: readGuids && { ...lastSeen, readGuids } }))
  }

  /** The grid scrolls there when it is shown next, unless the item is in sight already. */
  revealIndex(index: number): void {
    this.revealed = this.itemAt(index)?.imageGuid
  }

  /**
   * An item's address has run out. Its neighbours' have too, so a whole page of them gets new ones; the list keeps its
   * length and its place.
   */
  async renewAddresses({ imageGuid }: GalleryItemModel): Promise<void> {
    const start = Math.floor(this.indexOf(imageGuid) / pageSize) * pageSize
    const before = this.itemAt(start - 1)
    const renewedMsAgo = Date.now() - (this.#renewedAt.get(start) ?? 0)
    if (start < 0 || renewedMsAgo < 60_000 || this.#imageLists.value.data?.source !== 'cloud') return
    this.#renewedAt.set(start, Date.now())
    const { signal } = this.#run
    try {
      const after = { createdDateTime: before?.createdDateTime, uploadedDateTime: before?.uploadedTime }
      // Newer media may have moved them on.
      const request = { takeCount: 2 * pageSize, skipCount: start, ...after }
      const items = await this.cloud.loadItems(this.#filter.value, request, signal)
      if (!signal.aborted) this.#change(lists => replaceItems(lists, this.#asKnown(items)))
    } catch (error) {
      if (!signal.aborted) AppLogger.e('Gallery: no new addresses', error)
    }
  }

  dispose(): void {
    this.#opened.dispose()
    this.#topWanted.complete()
  }

  async #count(filter: FilterModel, isPull: boolean, signal: AbortSignal): Promise<void> {
    try {
      const total = await this.cloud.getMediaCount(filter, isPull, signal)
      if (signal.aborted) return
      this.#total.next(total)
      this.firstPages.setPageCount(total, filter)
      void this.analytics.updateUserProperties({ $total_media_count: total })
      if (total === 0 || total === this.#reportedCount) return
      this.#reportedCount = total
      this.analytics.track('Gallery Loaded', { 'Total Media Count': total })
    } catch (error) {
      if (!signal.aborted) AppLogger.w(`Gallery: the media were not counted. ${error}`)
    }
  }

  /** Until the cloud answers, the last visit's first page, with free places for what has come since. */
  async #showStoredPage(filter: FilterModel, lastSeen: LastSeen, signal: AbortSignal): Promise<void> {
    const expectedNew = this.firstPages.getNewImageCount(filter)
    if (expectedNew >= pageSize) return
    const stored = await this.firstPages.getFirstPage(filter)
    const total = this.firstPages.getPageCount(filter)
    const state = this.#imageLists.value
    if (signal.aborted || state.status === 'ready' || state.data || stored.length === 0) return
    const items = datedItems(stored.slice(0, pageSize - expectedNew))
    this.#imageLists.next({ ...state, data: { ...items, source: 'cache', expectedNew, lastSeen } })
    if (total !== undefined && this.#total.value === undefined) this.#total.next(total)
  }

  /** What follows from the user having seen the first page. */
  async #keep(items: readonly GalleryItemModel[], filter: FilterModel, signal: AbortSignal): Promise<void> {
    const cameraIds = filter.cameras.length > 0 ? filter.cameras.map(camera => camera.id) : undefined
    void this.cloud.resetNewPhotoCounters(cameraIds)
    this.channel.clearBadgeNumber().catch(error => AppLogger.e('Unable to clear badge', error))
    if (this.cloud.isDemoMode || !isSameFilter(filter, initialFilter, { considerCamera: false })) return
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
      const known = this.#imageLists.value.data?.items ?? []
      const used = known.find(item => item.imageGuid === (this.revealed ?? this.place?.guid))
      const last = lists.items.at(-1)
      if (!used || !last || lists.items.some(item => item.imageGuid === used.imageGuid)) return lists
      const joint = known.findIndex(item => item.imageGuid === last.imageGuid)
      if (joint >= 0 && joint < known.indexOf(used)) return appendPage(lists, known.slice(joint + 1))
      // Older than the item and without it: the cloud doesn't have it any more.
      if (!(timeOf(last) > timeOf(used))) return lists
      const after = { createdDateTime: last.createdDateTime, uploadedDateTime: last.uploadedTime }
      const request = { takeCount: mostAtOnce, skipCount: lists.items.length, ...after }
      const page = await this.cloud.loadItems(filter, request, signal)
      if (page.length === 0) return lists
      lists = appendPage(lists, this.#asKnown(page))
    }
  }

  #showFavorite(guid: string, isFavorite: boolean, isSaved: boolean): void {
    this.#favorites.set(guid, { isFavorite, isSaved })
    this.#change(lists => replaceItems(lists, this.#asKnown(lists.items.filter(item => item.imageGuid === guid))))
  }

  /** With the user's own choices, and with what is known of the cameras by now. */
  #asKnown(items: readonly GalleryItemModel[]): readonly GalleryItemModel[] {
    const devices = this.cloud.devices.value
    return items.map(item => {
      const isFavorite = this.#favorites.get(item.imageGuid)?.isFavorite ?? item.isFavorite
      const device = devices?.get(item.deviceId) ?? item.device
      return isFavorite === item.isFavorite && device === item.device ? item : { ...item, isFavorite, device }
    })
  }

  #forget(guid: string): void {
    const item = this.itemAt(this.indexOf(guid))
    this.#remove(guid)
    if (item) void this.firstPages.removeItem(guid, deviceIdsOf(item))
  }

  #remove(guid: string): void {
    if (this.indexOf(guid) < 0) return
    this.#handedOut--
    if (this.#total.value) this.#total.next(this.#total.value - 1)
    this.#change(lists => removeItems(lists, each => each.imageGuid === guid))
  }

  #change(change: (lists: ImageLists) => Partial<ImageLists>): void {
    const state = this.#imageLists.value
    if (state.data) this.#imageLists.next({ ...state, data: { ...state.data, ...change(state.data) } })
  }
}

const timeOf = ({ createdDateTime, uploadedTime }: GalleryItemModel): number =>
  Date.parse(createdDateTime ?? uploadedTime ?? '')

const deviceIdsOf = ({ device }: GalleryItemModel): readonly string[] =>
  device ? [device.physicalDeviceIdentifier] : []
