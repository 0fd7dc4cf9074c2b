import { BehaviorSubject, distinctUntilChanged, map, merge, skip } from 'rxjs'
import * as z from 'zod/mini'
import { getFeederProgramStatuses, type TimeSlotPeriod } from '../../cloud/api_calls/feeding_calendar'
import { CloudProvider } from '../../cloud/cloud_provider'
import { sendInBatches } from '../../cloud/send_in_batches'
import { AppLogger } from '../../diagnostics/app_logger'
import { DisposableResources } from '../../kernel/disposables'
import { ForegroundPoller } from '../../kernel/foreground_poller'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { ServerDataByKey } from '../../kernel/server_data_by_key'
import type { ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { FeederProgramStatus } from '../../models/feeders/feeder_program'
import { AppLifeCycle } from '../../platform/life_cycle'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { getDatesInSameWeek, startOfWeek } from '../../utils/calendar_periods'
import { getCurrentDeviceTime } from '../devices/device_clock'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'
import { FeederProgramUseCase } from './feeder_program_use_case'
import { getFeedingDate } from './feeding_calendar_dots'

/**
 * The feedings of each day. Keys have feeder ID and date, as in "31607 2024-05-31". Days that aren't loaded are
 * missing.
 */
type FeedingDays = ReadonlyMap<string, readonly FeederProgramStatus[]>

export const getFeederAndDateKey = (feederId: number, day: Temporal.PlainDate): string => `${feederId} ${day}`

/**
 * The feedings of the current week as last loaded, so that they can be shown if the app starts without a connection.
 */
const cachedDays = defineUserPreference('feeding_days', z.record(z.string(), z.array(FeederProgramStatus)), {})

/** How often the current week is reloaded while it's shown. */
const pollIntervalMs = 300_000

/** What a calendar shows: the current week of all feeders, or one feeder's month, by its first day. */
type Period = 'thisWeek' | { readonly feederId: number; readonly month: Temporal.PlainDate }

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  devices: get(LocalCamerasUseCase),
  programs: get(FeederProgramUseCase),
  lifeCycle: get(AppLifeCycle),
  preferences: get(PreferenceStore),
})

/**
 * The feedings of each day, past and planned, in each feeder's own time zone. Nothing is loaded until a calendar is
 * shown.
 */
export class FeedingCalendarUseCase {
  static readonly provided = provideWhileSignedIn(get => new FeedingCalendarUseCase(dependenciesOf(get)))

  readonly #days: BehaviorSubject<FeedingDays>
  readonly #requests = new BehaviorSubject(this.#createRequests())
  readonly #disposables = new DisposableResources()
  readonly #poller: ForegroundPoller
  /** Numbers the requests, so that the response to an older request doesn't replace a newer one. */
  #requestCount = 0
  readonly #latestRequests = new Map<string, number>()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#days = new BehaviorSubject(new Map(Object.entries(services.preferences.of(cachedDays).value)) as FeedingDays)
    this.#disposables.add(() => this.#requests.value.dispose())
    this.#poller = this.#disposables.add(
      new ForegroundPoller(services.lifeCycle, {
        triggers: [],
        intervalMs: isWatched => (isWatched ? pollIntervalMs : undefined),
        poll: async () => {
          await Promise.all([this.#requests.value.of('thisWeek').load(), services.programs.request.load()])
        },
      }),
    )
    const feederChanges = services.devices.cameras.records.pipe(
      map(() => this.#feeders.map(({ cloudId }) => cloudId).join()),
      distinctUntilChanged(),
      skip(1),
    )
    this.#disposables.add(
      merge(feederChanges, services.programs.changes).subscribe(() => {
        this.#requests.value.dispose()
        this.#requests.next(this.#createRequests())
      }),
    )
  }

  get days(): ObservableValue<FeedingDays> {
    return this.#days
  }

  /** Update `days`. They are replaced when the feeders or a feeding program have changed: all days are outdated then. */
  get requests(): ObservableValue<ServerDataByKey<Period, void>> {
    return this.#requests
  }

  /** Reloads the current week regularly while a page shows it, until the returned function is called. */
  poll(): () => void {
    return this.#poller.watch()
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  get #feeders(): readonly AppCameraModel[] {
    return this.services.devices.cameras.records.value?.filter(({ model }) => deviceTypeOf(model) === 'feeder') ?? []
  }

  #createRequests(): ServerDataByKey<Period, void> {
    return new ServerDataByKey<Period, void>(
      (period, signal) => (period === 'thisWeek' ? this.#loadWeek(signal) : this.#loadMonth(period, signal)),
      period => (period === 'thisWeek' ? period : `${period.feederId} ${period.month}`),
      { freshForMs: 60_000, onError: error => AppLogger.d(`Failed to get feeding statuses: ${error}`) },
    )
  }

  async #loadMonth({ feederId, month }: Exclude<Period, 'thisWeek'>, signal: AbortSignal): Promise<void> {
    const days = Array.from({ length: month.daysInMonth }, (_, days) => month.add({ days }))
    await this.#load([feederId], 'Month', days, signal)
  }

  /**
   * Loads the current week of the calendar. The server's weeks always start on Monday. So if the calendar's weeks
   * start on Sunday, this loads the two server weeks that contain parts of the calendar's week.
   */
  async #loadWeek(signal: AbortSignal): Promise<void> {
    const feeders = this.#feeders
    const byMonday = new Map<string, { readonly monday: Temporal.PlainDate; readonly ids: number[] }>()
    for (const feeder of feeders) {
      const [first, ...others] = getDatesInSameWeek(getCurrentDeviceTime(feeder).toPlainDate())
      for (const day of [first, others.at(-1)]) {
        const monday = day && startOfWeek(day)
        if (!monday) continue
        const week = byMonday.get(`${monday}`) ?? { monday, ids: [] }
        if (!week.ids.includes(feeder.cloudId)) week.ids.push(feeder.cloudId)
        byMonday.set(`${monday}`, week)
      }
    }
    await Promise.all(
      [...byMonday.values()].map(({ monday, ids }) => this.#load(ids, 'Week', getDatesInSameWeek(monday, 1), signal)),
    )
    this.#cacheWeek(feeders)
  }

  async #load(
    feederIds: readonly number[],
    period: TimeSlotPeriod,
    days: readonly Temporal.PlainDate[],
    signal: AbortSignal,
  ): Promise<void> {
    const requestNumber = ++this.#requestCount
    const [first] = days
    if (!first) return
    const noon = first.toPlainDateTime('12:00')
    const responses = await sendInBatches(feederIds, ids =>
      this.services.cloud.send(getFeederProgramStatuses(ids, period, noon), { signal }),
    )
    signal.throwIfAborted()
    const updated = new Map(this.#days.value)
    for (const id of feederIds) {
      for (const day of days) {
        const key = getFeederAndDateKey(id, day)
        if ((this.#latestRequests.get(key) ?? 0) > requestNumber) continue
        this.#latestRequests.set(key, requestNumber)
        updated.set(key, [])
      }
    }
    for (const status of responses.flat()) {
      const key = `${status.feederId} ${getFeedingDate(status)}`
      const dayStatuses = updated.get(key)
      if (dayStatuses && this.#latestRequests.get(key) === requestNumber) updated.set(key, [...dayStatuses, status])
    }
    this.#days.next(updated)
  }

  #cacheWeek(feeders: readonly AppCameraModel[]): void {
    const keys = feeders.flatMap(feeder =>
      getDatesInSameWeek(getCurrentDeviceTime(feeder).toPlainDate()).map(day =>
        getFeederAndDateKey(feeder.cloudId, day),
      ),
    )
    const days = keys.flatMap(key => {
      const statuses = this.#days.value.get(key)
      return statuses ? [[key, [...statuses]] as const] : []
    })
    this.services.preferences.set(cachedDays, Object.fromEntries(days))
  }
}
