import { BehaviorSubject } from 'rxjs'
import { ServerDataByKey } from '../../kernel/server_data_by_key'
import type { LoadResult, ObservableValue } from '../../kernel/state'
import { CalendarPeriodPagination } from '../../utils/calendar_period_pagination'
import { type BoundedDateRange, getCurrentPhoneDate, isDateAfter } from '../../utils/calendar_periods'
import { type TrackerType, trackerTypeForClock } from '../../utils/tracker_and_calendar_periods'
import { PagerController } from '../pager/pager_controller'

const freshForMs = 30 * 60_000

interface CalendarOptions {
  /** Last day of the calendar. Defaults to today. */
  readonly last?: Temporal.PlainDate | undefined
  /** Today in the time zone of the shown device. Defaults to the phone's date. */
  readonly today?: () => Temporal.PlainDate
}

/**
 * State of a page with a calendar and a pager of periods: divides the time into pages, and has the data of each. Used
 * for photo counts, weather stations and feeders. If `fetchData` also depends on something else, such as a filter, call
 * `clear` when that changes. `ChartPager` loads the data.
 */
export class CalendarBloc<T> {
  /** Today in the time zone of the shown days. */
  readonly today: () => Temporal.PlainDate
  /** Page 0 shows the latest period. */
  readonly pager = new PagerController()
  readonly #pages: BehaviorSubject<CalendarPeriodPagination>
  readonly #data: BehaviorSubject<ServerDataByKey<BoundedDateRange, T>>
  #last: Temporal.PlainDate | undefined

  constructor(
    private readonly fetchData: (range: BoundedDateRange, type: TrackerType, signal: AbortSignal) => Promise<T>,
    first: Temporal.PlainDate,
    type: TrackerType = trackerTypeForClock(),
    { last, today = getCurrentPhoneDate }: CalendarOptions = {},
  ) {
    this.#last = last
    this.today = today
    this.#pages = new BehaviorSubject(CalendarPeriodPagination.latest(type, first, this.#end))
    this.#data = new BehaviorSubject(this.#createData())
    this.pager.position.subscribe(() => this.#alignPages())
  }

  get pages(): ObservableValue<CalendarPeriodPagination> {
    return this.#pages
  }

  /** The data of each period. `clear` replaces them. */
  get data(): ObservableValue<ServerDataByKey<BoundedDateRange, T>> {
    return this.#data
  }

  /** Resolves to the data of the period that the pager shows. Doesn't load them again if they are only outdated. */
  async load(): Promise<LoadResult<T>> {
    const data = this.#data.value.of(this.#pages.value.range(this.pager.page))
    const { value } = data
    return value.status === 'ready' ? value : data.load()
  }

  /** Discards the data of all periods. */
  clear(): void {
    this.#data.value.dispose()
    this.#data.next(this.#createData())
  }

  /**
   * Adds the new day if one has begun. Then shows the new day if the latest period was shown before, otherwise the same
   * days as before.
   */
  extendTo(today: Temporal.PlainDate): void {
    const pages = this.#pages.value
    const { page } = this.pager
    if (this.#last || !isDateAfter(today, pages.bounds.last)) return
    if (page > 0) this.selectDate(pages.range(page).start)
    else this.changeBounds(pages.bounds.first)
  }

  /** Sets the first day with data, which is often unknown until the first page has loaded. */
  setFirstDay(first: Temporal.PlainDate): void {
    const pages = this.#pages.value.since(first)
    this.#pages.next(pages)
    if (this.pager.page > pages.lastPage) this.pager.jumpTo(pages.lastPage)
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

  dispose(): void {
    this.#data.value.dispose()
  }

  get #end(): Temporal.PlainDate {
    return this.#last ?? this.today()
  }

  #goTo(pages: CalendarPeriodPagination, page: number): void {
    this.clear()
    this.#pages.next(pages)
    this.pager.jumpTo(page)
  }

  #alignPages(): void {
    const pages = this.#pages.value.alignedTo(this.pager.page)
    if (pages !== this.#pages.value) this.#pages.next(pages)
  }

  #createData(): ServerDataByKey<BoundedDateRange, T> {
    return new ServerDataByKey(
      (range, signal) => this.fetchData(range, this.#pages.value.type, signal),
      ({ key }) => key,
      { freshForMs },
    )
  }
}
