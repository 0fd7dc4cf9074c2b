import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getTrackerGroups } from '../../cloud/operations/photo_tracker'
import { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { Disposables } from '../../kernel/disposables'
import type { Get } from '../../kernel/scope'
import type { ReadonlyValue } from '../../kernel/state'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { oldestOnboardingDay, onboardingDay } from '../../models/camera/onboarding_day'
import { withoutAiDetection } from '../../models/gallery/filter_kinds'
import { type FilterModel, filterDeviceIds, isSameFilter } from '../../models/gallery/filter_model'
import { toFilterRequest } from '../../models/gallery/filter_request_model'
import { Choices } from '../../storage/choices'
import { measurementUnit } from '../../storage/view_choices'
import { trackerTypeForClock } from '../../utils/period_labels'
import { PeriodPages } from '../../utils/period_pages'
import {
  type BoundedDateRange,
  earliest,
  intersectDateRanges,
  isDayType,
  phoneToday,
  type TrackerType,
} from '../../utils/periods'
import { CalendarBloc } from '../../widgets/charts/calendar_bloc'
import { PageController } from '../../widgets/pager/page_controller'
import { type CountedProperty, countPhotos, type PhotoCounts } from './photo_counts'

type Cameras = Pick<CamerasUseCase, 'loadOnboardingDate'>

/** Loads the number of photos that match the tracker's filter in a period, such as a week or a month. */
export class TrackerBloc {
  static readonly make = (get: Get): TrackerBloc =>
    new TrackerBloc(get(CloudProvider), get(FilterBloc), get(LocalCamerasUseCase), get(CamerasUseCase), get(Choices))

  readonly calendar: CalendarBloc<PhotoCounts>
  readonly pager = new PageController()
  /** The sections that show a table instead of a chart, in all periods. */
  readonly #tables = new BehaviorSubject<ReadonlySet<CountedProperty>>(new Set())
  readonly tables: ReadonlyValue<ReadonlySet<CountedProperty>> = this.#tables
  readonly #disposables = new Disposables()
  #since = oldestOnboardingDay

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly filters: Pick<FilterBloc, 'appliedFilter'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly cameras: Cameras,
    private readonly choices: Pick<Choices, 'of'>,
  ) {
    let previousFilter = this.#filter
    const { first, last } = this.#dateLimits
    this.calendar = new CalendarBloc((...period) => this.#load(...period), first, typeOf(previousFilter), { last })
    this.#disposables.add(this.calendar)
    this.#disposables.add(
      filters.appliedFilter.subscribe(({ filter }) => {
        if (isSameFilter(filter, previousFilter)) return
        const hasSameDays = dateKeyOf(filter) === dateKeyOf(previousFilter)
        previousFilter = filter
        if (hasSameDays) void this.calendar.reload()
        else {
          const { first, last } = this.#dateLimits
          this.calendar.changeBounds(first, last, filter.startDate && typeOf(filter))
          this.pager.jumpTo(0)
        }
      }),
    )
  }

  /** The first day that can have photos. */
  get firstDay(): Temporal.PlainDate {
    return this.#since
  }

  async load(): Promise<void> {
    await this.calendar.load(0)
    // Finds out when the oldest camera was added. This takes a request for each camera, so the charts don't wait for it.
    let firstDay: Temporal.PlainDate | undefined
    const devices = this.local.cameras.records.value ?? []
    for (const camera of devices.filter(({ isForeign, model }) => !isForeign && deviceTypeOf(model) === 'camera')) {
      if (this.#disposables.isClosed) return
      const day =
        onboardingDay(camera) ?? onboardingDay({ onboardingDate: await this.cameras.loadOnboardingDate(camera) })
      // If the date of this camera is unknown, so is the first day: the camera's photos may be the oldest.
      if (!day) return
      firstDay = firstDay ? earliest(firstDay, day) : day
    }
    if (!firstDay || this.#disposables.isClosed) return
    this.#since = firstDay
    if (!this.#filter.startDate) this.calendar.setFirstDay(firstDay)
  }

  /** Switches a section between chart and table. Returns whether it's a table now. */
  toggleTable(kind: CountedProperty): boolean {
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
    return this.filters.appliedFilter.value.filter
  }

  /** The first and last day of the calendar, which a filter by date can limit. */
  get #dateLimits(): { readonly first: Temporal.PlainDate; readonly last: Temporal.PlainDate | undefined } {
    const { startDate, endDate } = this.#filter
    return {
      first: startDate?.toPlainDate() ?? this.#since,
      last: endDate && earliest(endDate.toPlainDate(), phoneToday()),
    }
  }

  async #load(range: BoundedDateRange, type: TrackerType, signal: AbortSignal): Promise<PhotoCounts> {
    const filter = withoutAiDetection(this.#filter)
    const period = { start: range.startsAt, end: range.endsAt }
    const requestedDays = intersectDateRanges(period, {
      start: filter.startDate ?? period.start,
      end: filter.endDate ?? period.end,
    })
    const hasNoDevices = filter.groups.length > 0 && filterDeviceIds(filter).length === 0
    const request = {
      ...toFilterRequest({ ...filter, startDate: requestedDays?.start, endDate: requestedDays?.end }),
      granularity: isDayType(type) ? ('h' as const) : ('d' as const),
    }
    const groups = requestedDays && !hasNoDevices ? await this.cloud.send(getTrackerGroups(request), { signal }) : []
    return countPhotos(groups, { type, start: range.start, unit: this.choices.of(measurementUnit).value })
  }
}

const dateKeyOf = ({ startDate, endDate }: FilterModel): string => `${startDate} ${endDate}`

/**
 * Returns the length of the periods. With a filter by date, this is the shortest length with which a single period
 * shows all days, or the greatest length if there are too many days.
 */
function typeOf({ type, startDate, endDate }: FilterModel): TrackerType {
  if (type !== undefined && !isDayType(type)) return type
  const day = trackerTypeForClock()
  if (!startDate) return day
  const last = endDate && earliest(endDate.toPlainDate(), phoneToday())
  const includesAllDays = (each: TrackerType) => PeriodPages.latest(each, startDate.toPlainDate(), last).lastPage <= 0
  return ([day, 'week', 'month'] as const).find(includesAllDays) ?? 'quarter'
}
