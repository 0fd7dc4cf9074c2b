import { BehaviorSubject } from 'rxjs'
import { getMillisecondsSince } from '../../kernel/clock'
import { PaginatedDataLoader } from '../../kernel/paginated_data_loader'
import type { Loadable, ObservableValue } from '../../kernel/state'
import { CalendarPeriodPagination } from '../../utils/calendar_period_pagination'
import { type BoundedDateRange, getCurrentPhoneDate, isDateAfter } from '../../utils/calendar_periods'
import { type TrackerType, trackerTypeForClock } from '../../utils/tracker_and_calendar_periods'

const maxAgeMs = 30 * 60_000

interface CalendarOptions {
  /** Last day of the calendar. Defaults to today. */
  readonly last?: Temporal.PlainDate | undefined
  /** Today in the time zone of the shown device. Defaults to the phone's date. */
  readonly today?: () => Temporal.PlainDate
}

/**
 * State of a page with a calendar and a pager of periods: divides the time into pages, and loads the data of each. Used
 * for photo counts, weather stations and feeders. If `load` also depends on something else, such as a filter, call
 * `reload` when that changes.
 *
 *   const range = bloc.pages.value.range(page)
 *   const contents = bloc.results.value.get(range.key)
 */
export class CalendarBloc<T> {
  /** Today in the time zone of the shown days. */
  readonly today: () => Temporal.PlainDate
  readonly #pages: BehaviorSubject<CalendarPeriodPagination>
  readonly #loader: PaginatedDataLoader<BoundedDateRange, T>
  #currentPage = 0
  #last: Temporal.PlainDate | undefined
  #loadedAt = Date.now()

  constructor(
    load: (range: BoundedDateRange, type: TrackerType, signal: AbortSignal) => Promise<T>,
    first: Temporal.PlainDate,
    type: TrackerType = trackerTypeForClock(),
    { last, today = getCurrentPhoneDate }: CalendarOptions = {},
  ) {
    this.#last = last
    this.today = today
    this.#pages = new BehaviorSubject(CalendarPeriodPagination.latest(type, first, this.#end))
    this.#loader = new PaginatedDataLoader((range, signal) => load(range, this.#pages.value.type, signal))
  }

  get pages(): ObservableValue<CalendarPeriodPagination> {
    return this.#pages
  }
  /** The loaded data of each page, by the key of the page's date range. */
  get results(): ObservableValue<ReadonlyMap<string, Loadable<T>>> {
    return this.#loader.pages
  }

  /** Loads the page and makes it the current one. Retries if it failed before. */
  load(page: number): Promise<T | undefined> {
    this.#currentPage = page
    return this.#show()
  }

  /** Discards the data of all pages and reloads the current one. */
  reload(): Promise<T | undefined> {
    this.#clear()
    return this.#show()
  }

  /**
   * Call this when the user returns to the app. Reloads outdated data, and adds the new day if one has begun. Returns
   * the page to show now: page 0 (the latest) if it was shown before, otherwise the page with the same days as
   * before.
   */
  refresh(page: number): number {
    const pages = this.#pages.value
    if (!this.#last && isDateAfter(this.today(), pages.bounds.last)) {
      if (page > 0) return this.selectDate(pages.range(page).start)
      this.changeBounds(pages.bounds.first)
    } else if (getMillisecondsSince(this.#loadedAt) > maxAgeMs) {
      this.#loadedAt = Date.now()
      void this.#loader.reload(pages.range(page))
      void this.load(page)
    }
    return page
  }

  /** Sets the first day with data, which is often unknown until the first page has loaded. */
  setFirstDay(first: Temporal.PlainDate): void {
    const pages = this.#pages.value.since(first)
    this.#pages.next(pages)
    this.#currentPage = Math.min(this.#currentPage, pages.lastPage)
    if (this.results.value.size > 0) void this.#show({ retry: false })
  }

  /**
   * Changes the calendar's first and last day, for example to those of a filter. Afterwards, the caller has to turn
   * the pager to page 0, which shows the latest period.
   */
  changeBounds(first: Temporal.PlainDate, last?: Temporal.PlainDate, type = this.#pages.value.type): void {
    this.#last = last
    this.#goTo(CalendarPeriodPagination.latest(type, first, this.#end), 0)
  }

  /**
   * Changes the length of the periods. Afterwards, the caller has to turn the pager to page 0, which shows the latest
   * period.
   */
  changeType(type: TrackerType): void {
    const pages = this.#pages.value
    if (type !== pages.type) this.#goTo(CalendarPeriodPagination.latest(type, pages.bounds.first, this.#end), 0)
  }

  /** Selects the period that contains this day. Returns the number of the page that the pager has to show for it. */
  selectDate(day: Temporal.PlainDate): number {
    const { type, bounds } = this.#pages.value
    const pages = CalendarPeriodPagination.around(day, type, bounds.first, this.#end)
    const page = pages.pageOf(day)
    this.#goTo(pages, page)
    return page
  }

  /** Loads the pages that the pager shows. Between two pages, `position` is a fraction. */
  onScroll(position: number): void {
    this.#currentPage = Math.max(0, Math.round(position))
    const pages = this.#pages.value.alignedTo(this.#currentPage)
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

  #goTo(pages: CalendarPeriodPagination, page: number): void {
    this.#clear()
    this.#pages.next(pages)
    void this.load(page)
  }

  #clear(): void {
    this.#loadedAt = Date.now()
    this.#loader.clear()
  }

  /** Loads the current page first, so that the adjacent pages don't delay it. */
  async #show(options?: { readonly retry: boolean }): Promise<T | undefined> {
    const page = this.#currentPage
    const pages = this.#pages.value
    const shown = await this.#loader.load(pages.range(page), options)
    if (shown !== undefined && page === this.#currentPage && pages === this.#pages.value) {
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
