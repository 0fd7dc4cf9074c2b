import { BehaviorSubject } from 'rxjs'
import { ageMs } from '../../kernel/clock'
import { PageLoader } from '../../kernel/page_loader'
import type { Loadable, Value } from '../../kernel/state'
import { trackerTypeForClock } from '../../utils/period_labels'
import { PeriodPages } from '../../utils/period_pages'
import { type BoundedDateRange, isAfter, phoneToday, type TrackerType } from '../../utils/periods'

const freshForMs = 30 * 60_000

interface CalendarOptions {
  /** Without one the pages end with today. */
  readonly last?: Temporal.PlainDate | undefined
  /** By the clock of the device whose days are shown, where that isn't the phone's. */
  readonly today?: () => Temporal.PlainDate
}

/**
 * What a page with a calendar and a pager of periods knows: how the time is parted into pages, and what was loaded for
 * each. Photo trackers, weather stations and feeders show different things this way. What else `load` depends on, such
 * as a filter, is its owner's matter, who calls `reload` when it changes.
 *
 *   const range = bloc.pages.value.range(page)
 *   const contents = bloc.results.value.get(range.key)
 */
export class CalendarBloc<T> {
  /** Where the days belong that it shows. */
  readonly today: () => Temporal.PlainDate
  readonly #pages: BehaviorSubject<PeriodPages>
  readonly #loader: PageLoader<BoundedDateRange, T>
  #shownPage = 0
  #last: Temporal.PlainDate | undefined
  #renewedAt = Date.now()

  constructor(
    load: (range: BoundedDateRange, type: TrackerType, signal: AbortSignal) => Promise<T>,
    first: Temporal.PlainDate,
    type: TrackerType = trackerTypeForClock(),
    { last, today = phoneToday }: CalendarOptions = {},
  ) {
    this.#last = last
    this.today = today
    this.#pages = new BehaviorSubject(PeriodPages.latest(type, first, this.#end))
    this.#loader = new PageLoader((range, signal) => load(range, this.#pages.value.type, signal))
  }

  get pages(): Value<PeriodPages> {
    return this.#pages
  }
  /** By the key of the page's range. */
  get results(): Value<ReadonlyMap<string, Loadable<T>>> {
    return this.#loader.pages
  }

  /** Loads a page that someone wants to see, also one that failed before. */
  load(page: number): Promise<T | undefined> {
    this.#shownPage = page
    return this.#show()
  }

  /** Loads the shown page anew and forgets the others. */
  reload(): Promise<T | undefined> {
    this.#clear()
    return this.#show()
  }

  /**
   * The user comes back to the app: what was loaded long ago has grown since, and today may be another day. Answers the
   * page that shows the same days as this one, or today.
   */
  renew(page: number): number {
    const pages = this.#pages.value
    if (!this.#last && isAfter(this.today(), pages.bounds.last)) {
      if (page > 0) return this.selectDate(pages.range(page).start)
      this.changeDays(pages.bounds.first)
    } else if (ageMs(this.#renewedAt) > freshForMs) {
      this.#renewedAt = Date.now()
      void this.#loader.renew(pages.range(page))
      void this.load(page)
    }
    return page
  }

  /** Since when there can be anything, which often becomes known after the first page. */
  setFirstDay(first: Temporal.PlainDate): void {
    const pages = this.#pages.value.since(first)
    this.#pages.next(pages)
    this.#shownPage = Math.min(this.#shownPage, pages.lastPage)
    if (this.results.value.size > 0) void this.#show({ retry: false })
  }

  /** Other days to look at, such as those of a filter. The pager goes to page 0. */
  changeDays(first: Temporal.PlainDate, last?: Temporal.PlainDate, type = this.#pages.value.type): void {
    this.#last = last
    this.#turnTo(PeriodPages.latest(type, first, this.#end), 0)
  }

  /** The pager goes to page 0. */
  changeType(type: TrackerType): void {
    const pages = this.#pages.value
    if (type !== pages.type) this.#turnTo(PeriodPages.latest(type, pages.bounds.first, this.#end), 0)
  }

  /** Answers the page that the pager goes to. */
  selectDate(day: Temporal.PlainDate): number {
    const { type, bounds } = this.#pages.value
    const pages = PeriodPages.around(day, type, bounds.first, this.#end)
    const page = pages.pageOf(day)
    this.#turnTo(pages, page)
    return page
  }

  /** With every move of the pager; between two pages the position is a fraction. */
  onScroll(position: number): void {
    this.#shownPage = Math.max(0, Math.round(position))
    const pages = this.#pages.value.alignedTo(this.#shownPage)
    if (pages !== this.#pages.value) this.#pages.next(pages)
    void this.#show({ retry: false })
    for (const page of [Math.ceil(position), Math.floor(position)]) this.#loadAhead(page)
  }

  dispose(): void {
    this.#loader.dispose()
    this.#pages.complete()
  }

  get #end(): Temporal.PlainDate {
    return this.#last ?? this.today()
  }

  #turnTo(pages: PeriodPages, page: number): void {
    this.#clear()
    this.#pages.next(pages)
    void this.load(page)
  }

  #clear(): void {
    this.#renewedAt = Date.now()
    this.#loader.clear()
  }

  /** Once the page is there its neighbours follow: who swipes on finds them filled, and none of them has held it back. */
  async #show(options?: { readonly retry: boolean }): Promise<T | undefined> {
    const page = this.#shownPage
    const pages = this.#pages.value
    const shown = await this.#loader.load(pages.range(page), options)
    if (shown !== undefined && page === this.#shownPage && pages === this.#pages.value) {
      this.#loadAhead(page + 1)
      this.#loadAhead(page - 1)
    }
    return shown
  }

  #loadAhead(page: number): void {
    const pages = this.#pages.value
    if (page >= 0 && page <= pages.lastPage) void this.#loader.load(pages.range(page), { retry: false })
  }
}
