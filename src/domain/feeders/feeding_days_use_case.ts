import { BehaviorSubject, distinctUntilChanged, map } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getFeederProgramStatuses, type TimeSlotPeriod } from '../../cloud/operations/feeder_programs'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { WatchedPoller } from '../../kernel/watched_poller'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { FeederProgramStatus } from '../../models/feeders/feeder_program'
import { LifeCycle } from '../../platform/life_cycle'
import { Choices, userChoice } from '../../storage/choices'
import { startOfWeek, weekOf } from '../../utils/periods'
import { clockOf } from '../devices/device_clock'
import { LocalCamerasUseCase } from '../devices/local_cameras_use_case'
import { FeederProgramUseCase } from './feeder_program_use_case'
import { dayOfStatus } from './feeding_dots'

/** By feeder and day, as in "31607 2024-05-31". A day that nobody has told of yet is missing. */
type FeedingDays = ReadonlyMap<string, readonly FeederProgramStatus[]>

export const keyOfDay = (feederId: number, day: Temporal.PlainDate): string => `${feederId} ${day}`

/** The present week, as the phone last knew it. */
const keptDays = userChoice('feeding_days', z.record(z.string(), z.array(FeederProgramStatus)), {})

/** So often somebody who looks on hears what was fed meanwhile. */
const everyMs = 300_000
const freshForMs = 60_000

/**
 * What the feeders' programs have done day by day, and are going to do, by each feeder's own calendar. Nothing is asked
 * for until somebody looks.
 */
export class FeedingDaysUseCase {
  static readonly provided = inHome(
    get =>
      new FeedingDaysUseCase(
        get(CloudProvider),
        get(LocalCamerasUseCase),
        get(FeederProgramUseCase),
        get(LifeCycle),
        get(Choices),
      ),
  )

  readonly #days: BehaviorSubject<FeedingDays>
  readonly #opened = new Disposables()
  readonly #closed = new AbortController()
  readonly #poller: WatchedPoller
  /** Questions are counted, so that a late answer doesn't go before a newer one. */
  #asked = 0
  readonly #answered = new Map<string, number>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: LocalCamerasUseCase,
    private readonly programs: Pick<FeederProgramUseCase, 'changes' | 'refreshIfOld'>,
    lifeCycle: LifeCycle,
    private readonly choices: Choices,
  ) {
    this.#days = new BehaviorSubject(new Map(Object.entries(choices.of(keptDays).value)) as FeedingDays)
    this.#opened.add(() => this.#closed.abort())
    this.#poller = this.#opened.add(
      new WatchedPoller(lifeCycle, {
        causes: [local.cameras.records],
        everyMs: isWatched => (isWatched && this.#feeders.length > 0 ? everyMs : undefined),
        freshForMs,
        ask: () => this.#loadWeeks(),
      }),
    )
    const ids = local.cameras.records.pipe(map(() => this.#feeders.map(({ cloudId }) => cloudId).join()))
    const askNow = () => this.#poller.askNow()
    this.#opened.add(ids.pipe(distinctUntilChanged()).subscribe(askNow))
    this.#opened.add(programs.changes.subscribe(askNow))
  }

  get days(): Value<FeedingDays> {
    return this.#days
  }

  /** For whatever shows the present week of a feeder. Ends with the function that it gives. */
  watch(): () => void {
    return this.#poller.watch()
  }

  /** Never fails: a month that doesn't come stays unknown. */
  async loadMonth({ cloudId }: AppCameraModel, month: Temporal.PlainDate): Promise<void> {
    const first = month.with({ day: 1 })
    const days = Array.from({ length: month.daysInMonth }, (_, days) => first.add({ days }))
    await this.#load([cloudId], 'Month', days)
  }

  dispose(): void {
    this.#opened.dispose()
  }

  get #feeders(): readonly AppCameraModel[] {
    return this.local.cameras.records.value?.filter(({ model }) => deviceTypeOf(model) === 'feeder') ?? []
  }

  /** The cloud's weeks begin on Monday, those of a calendar often on Sunday: then one week lies in two. */
  async #loadWeeks(): Promise<void> {
    const feeders = this.#feeders
    void this.programs.refreshIfOld()
    const byMonday = new Map<string, { readonly monday: Temporal.PlainDate; readonly ids: number[] }>()
    for (const feeder of feeders) {
      const [first, ...others] = weekOf(clockOf(feeder).toPlainDate())
      for (const day of [first, others.at(-1)]) {
        const monday = day && startOfWeek(day)
        if (!monday) continue
        const week = byMonday.get(`${monday}`) ?? { monday, ids: [] }
        if (!week.ids.includes(feeder.cloudId)) week.ids.push(feeder.cloudId)
        byMonday.set(`${monday}`, week)
      }
    }
    await Promise.all([...byMonday.values()].map(({ monday, ids }) => this.#load(ids, 'Week', weekOf(monday, 1))))
    this.#keepWeeks(feeders)
  }

  async #load(feederIds: readonly number[], period: TimeSlotPeriod, days: readonly Temporal.PlainDate[]) {
    const asked = ++this.#asked
    const [first] = days
    if (!first) return
    try {
      const question = getFeederProgramStatuses(feederIds, period, first.toPlainDateTime('12:00'))
      const statuses = await this.cloud.send(question, { signal: this.#closed.signal })
      const told = new Map(this.#days.value)
      for (const id of feederIds) {
        for (const day of days) {
          const key = keyOfDay(id, day)
          if ((this.#answered.get(key) ?? 0) > asked) continue
          this.#answered.set(key, asked)
          told.set(key, [])
        }
      }
      for (const status of statuses) {
        const key = `${status.feederId} ${dayOfStatus(status)}`
        const known = told.get(key)
        if (known && this.#answered.get(key) === asked) told.set(key, [...known, status])
      }
      this.#days.next(told)
    } catch (error) {
      if (!this.#closed.signal.aborted) AppLogger.d(`No feeding statuses: ${error}`)
    }
  }

  #keepWeeks(feeders: readonly AppCameraModel[]): void {
    if (this.#opened.isClosed) return
    const keys = feeders.flatMap(feeder =>
      weekOf(clockOf(feeder).toPlainDate()).map(day => keyOfDay(feeder.cloudId, day)),
    )
    const days = keys.flatMap(key => {
      const statuses = this.#days.value.get(key)
      return statuses ? [[key, [...statuses]] as const] : []
    })
    this.choices.set(keptDays, Object.fromEntries(days))
  }
}
