import {
  BoundedDateRange,
  countDaysBetween,
  countMonthsBetween,
  getCurrentPhoneDate,
  getEarlierOfTwoDates,
  getFirstDayOfMonth,
  getLaterOfTwoDates,
  isDateAfter,
  type SelectableDateRange,
} from './calendar_periods'
import type { TrackerType } from './tracker_and_calendar_periods'

/**
 * Pages of a pager that goes back in time: page 0 is the latest period, page 1 the one before. Immutable.
 *
 *   let pages = CalendarPeriodPagination.latest('week', cameraSince)
 *   pages.range(1), pages.range(1).key, pages.lastPage
 *   pages = CalendarPeriodPagination.around(pickedDay, 'week', cameraSince)           // then show pages.pageOf(pickedDay)
 */
export class CalendarPeriodPagination {
  private constructor(
    readonly type: TrackerType,
    /** First day of page 0. For months and quarters, only the year and month of this date matter. */
    readonly anchor: Temporal.PlainDate,
    readonly bounds: SelectableDateRange,
  ) {}

  /** Returns the pages for all periods from `first` until today. Page 0 contains today. */
  static latest(type: TrackerType, first: Temporal.PlainDate, today = getCurrentPhoneDate()): CalendarPeriodPagination {
    const bounds = { first: getEarlierOfTwoDates(first, today), last: today }
    return new CalendarPeriodPagination(type, latestAnchor(type, bounds), bounds)
  }

  /**
   * Returns the pages for all periods from `first` until today. Weeks are divided so that one page begins with the
   * given day. For other periods, the day has no effect.
   */
  static around(
    day: Temporal.PlainDate,
    type: TrackerType,
    first: Temporal.PlainDate,
    today = getCurrentPhoneDate(),
  ): CalendarPeriodPagination {
    const pages = CalendarPeriodPagination.latest(type, first, today)
    if (type !== 'week' || isDateAfter(day, today)) return pages
    const weeks = Math.floor(countDaysBetween(day, today) / 7)
    return new CalendarPeriodPagination(type, day.add({ weeks }), pages.bounds)
  }

  /**
   * Returns a copy whose pages go back to the day `first`. Call this when the date of the oldest data has been
   * loaded.
   */
  since(first: Temporal.PlainDate): CalendarPeriodPagination {
    const bounds = { first: getEarlierOfTwoDates(first, this.bounds.last), last: this.bounds.last }
    const wasLatest = this.anchor.equals(latestAnchor(this.type, this.bounds))
    return new CalendarPeriodPagination(
      this.type,
      wasLatest ? latestAnchor(this.type, bounds) : getLaterOfTwoDates(this.anchor, first),
      bounds,
    )
  }

  range(page: number): BoundedDateRange {
    return BoundedDateRange.forPeriod(this.type, this.anchor, this.bounds, page)
  }

  /** Index of the page with the oldest period. */
  get lastPage(): number {
    const { first, last } = this.bounds
    if (this.type === 'month' || this.type === 'quarter') return countMonthsBetween(first, this.anchor)
    if (this.type !== 'week') return countDaysBetween(first, this.anchor)
    // Less than a week of data fits on one page.
    if (countDaysBetween(first, last) < 7) return 0
    return Math.max(0, Math.ceil(countDaysBetween(first, this.anchor) / 7))
  }

  /**
   * Returns the number of the page that begins with this day. If pages show months or quarters, returns the page that
   * begins with the day's month.
   */
  pageOf(day: Temporal.PlainDate): number {
    const steps =
      this.type === 'month' || this.type === 'quarter'
        ? countMonthsBetween(day, this.anchor)
        : Math.trunc(countDaysBetween(day, this.anchor) / (this.type === 'week' ? 7 : 1))
    return Math.min(Math.max(0, steps), this.lastPage)
  }

  /**
   * Returns the pages to use after the user has turned to `page`. The first and the last week are shifted so that all
   * of their days have data. If `page` shows one of them, the other weeks are shifted, too. Otherwise, some days
   * would appear on two pages.
   */
  alignedTo(page: number): CalendarPeriodPagination {
    if (this.type !== 'week' || page < 0) return this
    const { first, last } = this.bounds
    const { start, end } = this.range(page)
    let anchor = this.anchor
    if (page > 0 && start.equals(first)) anchor = first.add({ weeks: page })
    else if (end.equals(last)) anchor = latestAnchor('week', this.bounds)
    // Don't align the weeks if the newest week would then begin after the last day with data. Otherwise, the first
    // two pages would show the same days.
    if (anchor.equals(this.anchor) || isDateAfter(anchor, last)) return this
    return new CalendarPeriodPagination(this.type, anchor, this.bounds)
  }
}

function latestAnchor(type: TrackerType, { first, last }: SelectableDateRange): Temporal.PlainDate {
  if (type === 'week') return getLaterOfTwoDates(last.subtract({ days: 6 }), first)
  if (type === 'month') return getFirstDayOfMonth(last)
  if (type === 'quarter')
    return getLaterOfTwoDates(getFirstDayOfMonth(last).subtract({ months: 2 }), getFirstDayOfMonth(first))
  return last
}
