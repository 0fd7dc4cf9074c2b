import { BehaviorSubject } from 'rxjs'
import { getMillisecondsSince } from '../../kernel/clock'
import { PaginatedDataLoader } from '../../kernel/paginated_data_loader'
import type { Loadable, ObservableValue } from '../../kernel/state'
import { CalendarPeriodPagination } from '../../utils/calendar_period_pagination'
import { type BoundedDateRange, getCurrentPhoneDate, isDateAfter } from '../../utils/calendar_periods'
import { type TrackerType, trackerTypeForClock } from '../../utils/tracker_and_calendar_periods'
import { PagerController } from '../pager/pager_controller'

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
 *   const range = bloc.pages.value.range(bloc.pager.page)
 *   const contents = bloc.results.value.get(range.key)
 */
export class CalendarBloc<T> {
  /** Today in the time zone of the shown days. */
  readonly today: () => Temporal.PlainDate
  /** Page 0 shows the latest period. */
  readonly pager = new PagerController()
  readonly #pages: BehaviorSubject<CalendarPeriodPagination>
  readonly #loader: PaginatedDataLoader<BoundedDateRange, T>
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

  /**
   * Loads the current page first, so that the adjacent pages don't delay it. If `retry` is false, a failed page isn't
   * requested again.
   */
  async load(options?: { readonly retry: boolean }): Promise<T | undefined> {
    const { page } = this.pager
    const pages = this.#pages.value
    const shown = await this.#loader.load(pages.range(page), options)
    if (shown !== undefined && page === this.pager.page && pages === this.#pages.value) {
      this.#loadAhead(page + 1)
      this.#loadAhead(page - 1)
    }
    return shown
  }

  /** Discards the data of all pages and reloads the current one. */
  reload(): Promise<T | undefined> {
    this.#clear()
    return this.load()
  }

  /**
   * Call this when the user returns to the app. Reloads outdated data, and adds the new day if one has begun. Then
   * shows the new day if the latest period was shown before, otherwise the same days as before.
   */
  refresh(): void {
    const pages = this.#pages.value
    const { page } = this.pager
    if (!this.#last && isDateAfter(this.today(), pages.bounds.last)) {
      if (page > 0) this.selectDate(pages.range(page).start)
      else this.changeBounds(pages.bounds.first)
    } else if (getMillisecondsSince(this.#loadedAt) > maxAgeMs) {
      this.#loadedAt = Date.now()
      void this.#loader.reload(pages.range(page))
      void this.load()
    }
  }

  /** Sets the first day with data, which is often unknown until the first page has loaded. */
  setFirstDay(first: Temporal.PlainDate): void {
    const pages = this.#pages.value.since(first)
    this.#pages.next(pages)
    if (this.pager.page > pages.lastPage) this.pager.jumpTo(pages.lastPage)
    if (this.results.value.size > 0) void this.load({ retry: false })
  }

  /** Changes the calendar's first and last day, for example to those of a filter, and shows the latest period. */
  changeBounds(first: Temporal.PlainDate, last?: Temporal.PlainDate, type = this.#pages.value.type): void {
    this.#last = last
    this.#goTo(CalendarPeriodPagination.latest(type, first, this.#end), 0)
  }

  /** Changes the length of the periods, and shows the latest one. */
  changeType(type: TrackerType): void {
    const pages = this.#pages.value
    if (type !== pages.type) this.#goTo(CalendarPeriodPagination.latest(type, pages.bounds.first, this.#end), 0)
  }

  /** Shows the period that contains this day. */
  selectDate(day: Temporal.PlainDate): void {
    const { type, bounds } = this.#pages.value
    const pages = CalendarPeriodPagination.around(day, type, bounds.first, this.#end)
    this.#goTo(pages, pages.pageOf(day))
  }

  /** Call this when the pager's position has changed. Loads the pages that it shows: two of them during a swipe. */
  onScroll(): void {
    const position = this.pager.position.value
    const pages = this.#pages.value.alignedTo(this.pager.page)
    if (pages !== this.#pages.value) this.#pages.next(pages)
    void this.load({ retry: false })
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
    this.pager.jumpTo(page)
    void this.load()
  }

  #clear(): void {
    this.#loadedAt = Date.now()
    this.#loader.clear()
  }

  #loadAhead(page: number): void {
    const pages = this.#pages.value
    if (page >= 0 && page <= pages.lastPage) void this.#loader.load(pages.range(page), { retry: false })
  }
}
