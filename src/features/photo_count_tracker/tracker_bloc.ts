import { BehaviorSubject } from 'rxjs'
import { getTrackerGroups } from '../../cloud/api_calls/photo_count_tracker'
import { CloudProvider } from '../../cloud/cloud_provider'
import { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { DisposableResources } from '../../kernel/disposables'
import type { DependencyGetter } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { earliestPossibleDeviceSetupDate, getDeviceSetupDate } from '../../models/camera/device_setup_date'
import { type FilterModel, getGalleryFilterDeviceIds, isSameGalleryFilter } from '../../models/gallery/filter_model'
import { createGalleryFilterRequest } from '../../models/gallery/filter_request_model'
import { withoutAiDetection } from '../../models/gallery/heat_map_and_chart_filters'
import { measurementUnit } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import { CalendarPeriodPagination } from '../../utils/calendar_period_pagination'
import {
  type BoundedDateRange,
  getCurrentPhoneDate,
  getEarlierOfTwoDates,
  intersectDateRanges,
} from '../../utils/calendar_periods'
import { isSingleDayPeriod, type TrackerType, trackerTypeForClock } from '../../utils/tracker_and_calendar_periods'
import { CalendarBloc } from '../../widgets/charts/calendar_bloc'
import { calculatePhotoCountsForCharts, type PhotoCountChartKind, type PhotoCountsForCharts } from './photo_counts'

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  filters: get(FilterBloc),
  devices: get(LocalCamerasUseCase),
  cameras: get(CamerasUseCase),
  preferences: get(PreferenceStore),
})

/**
 * Loads the data for the charts of photo counts: how many photos were taken in a period, such as a week or a month.
 * Only counts photos that match the user's filter.
 */
export class TrackerBloc {
  static readonly make = (get: DependencyGetter): TrackerBloc => new TrackerBloc(dependenciesOf(get))

  readonly calendar: CalendarBloc<PhotoCountsForCharts>
  /**
   * The sections of the page that show a table instead of a chart. They stay tables when the user goes to another
   * period.
   */
  readonly #tables = new BehaviorSubject<ReadonlySet<PhotoCountChartKind>>(new Set())
  readonly tables: ObservableValue<ReadonlySet<PhotoCountChartKind>> = this.#tables
  readonly #disposables = new DisposableResources()
  #firstDay = earliestPossibleDeviceSetupDate

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    let previousFilter = this.#filter
    const { first, last } = this.#dateLimits
    this.calendar = new CalendarBloc((...period) => this.#load(...period), first, typeOf(previousFilter), { last })
    this.#disposables.add(this.calendar)
    this.#disposables.add(
      services.filters.appliedFilter.subscribe(({ filter }) => {
        if (isSameGalleryFilter(filter, previousFilter)) return
        const hasSameDays = dateKeyOf(filter) === dateKeyOf(previousFilter)
        previousFilter = filter
        if (hasSameDays) this.calendar.clear()
        else {
          const { first, last } = this.#dateLimits
          this.calendar.changeBounds(first, last, filter.startDate && typeOf(filter))
        }
      }),
    )
  }

  /** The first day that can have photos. */
  get firstDay(): Temporal.PlainDate {
    return this.#firstDay
  }

  async load(): Promise<void> {
    await this.calendar.load()
    // Finds out when the oldest camera was added. This can take a request for each camera, so the charts don't wait for
    // it.
    let firstDay: Temporal.PlainDate | undefined
    const devices = this.services.devices.cameras.records.value ?? []
    for (const camera of devices.filter(({ model }) => deviceTypeOf(model) === 'camera')) {
      if (this.#disposables.isClosed) return
      const day =
        getDeviceSetupDate(camera) ??
        getDeviceSetupDate({ onboardingDate: await this.services.cameras.loadOnboardingDate(camera) })
      // If it's unknown when a camera was added, the day of the oldest photos is unknown, too. So keep the charts'
      // first day.
      if (!day) return
      firstDay = firstDay ? getEarlierOfTwoDates(firstDay, day) : day
    }
    if (!firstDay || this.#disposables.isClosed) return
    this.#firstDay = firstDay
    if (!this.#filter.startDate) this.calendar.setFirstDay(firstDay)
  }

  /** Switches a section between chart and table. Returns whether it's a table now. */
  toggleTable(kind: PhotoCountChartKind): boolean {
    const tables = new Set(this.#tables.value)
    const isTable = !tables.delete(kind)
    if (isTable) tables.add(kind)
    this.#tables.next(tables)
    return isTable
  }

  dispose(): void {
    this.#disposables.dispose()
    this.#tables.complete()
  }

  get #filter(): FilterModel {
    return this.services.filters.appliedFilter.value.filter
  }

  /**
   * The first and last day for which the user can open charts. If the user filters by date, only the days of the
   * filter are available.
   */
  get #dateLimits(): { readonly first: Temporal.PlainDate; readonly last: Temporal.PlainDate | undefined } {
    const { startDate, endDate } = this.#filter
    return {
      first: startDate?.toPlainDate() ?? this.#firstDay,
      last: endDate && getEarlierOfTwoDates(endDate.toPlainDate(), getCurrentPhoneDate()),
    }
  }

  async #load(range: BoundedDateRange, type: TrackerType, signal: AbortSignal): Promise<PhotoCountsForCharts> {
    const filter = withoutAiDetection(this.#filter)
    const period = { start: range.startsAt, end: range.endsAt }
    const requestedDays = intersectDateRanges(period, {
      start: filter.startDate ?? period.start,
      end: filter.endDate ?? period.end,
    })
    const hasNoDevices = filter.groups.length > 0 && getGalleryFilterDeviceIds(filter).length === 0
    const request = {
      ...createGalleryFilterRequest({ ...filter, startDate: requestedDays?.start, endDate: requestedDays?.end }),
      granularity: isSingleDayPeriod(type) ? ('h' as const) : ('d' as const),
    }
    const groups =
      requestedDays && !hasNoDevices ? await this.services.cloud.send(getTrackerGroups(request), { signal }) : []
    return calculatePhotoCountsForCharts(groups, {
      type,
      start: range.start,
      unit: this.services.preferences.of(measurementUnit).value,
    })
  }
}

const dateKeyOf = ({ startDate, endDate }: FilterModel): string => `${startDate} ${endDate}`

/**
 * Returns the length of the period that each page of charts shows. If the filter has dates, that's the shortest
 * period that contains all of them, at most a quarter.
 */
function typeOf({ type, startDate, endDate }: FilterModel): TrackerType {
  if (type !== undefined && !isSingleDayPeriod(type)) return type
  const day = trackerTypeForClock()
  if (!startDate) return day
  const last = endDate && getEarlierOfTwoDates(endDate.toPlainDate(), getCurrentPhoneDate())
  const includesAllDays = (each: TrackerType) =>
    CalendarPeriodPagination.latest(each, startDate.toPlainDate(), last).lastPage <= 0
  return ([day, 'week', 'month'] as const).find(includesAllDays) ?? 'quarter'
}
