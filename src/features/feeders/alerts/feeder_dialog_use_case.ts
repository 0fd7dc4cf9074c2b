import { combineLatest, distinctUntilChanged, map, skip } from 'rxjs'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { BreadCrumbProvider } from '../../../domain/devices/bread_crumb_provider'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { alertProperties } from '../../../domain/feeders/feeder_analytics'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { QuietMoment } from '../../../domain/home/quiet_moment'
import { Disposables } from '../../../kernel/disposables'
import { Feedback } from '../../../kernel/feedback'
import { inHome } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { Choices, userChoice } from '../../../storage/choices'
import { FeederLevelWarningDialog } from './feeder_level_warning_dialog'
import {
  alertOf,
  FeederDialogTimestamp,
  keyOfAlert,
  type LevelAlert,
  levelEvents,
  levelsRunningOut,
  withoutRefilled,
} from './level_alerts'

const shownAlerts = userChoice('FeederShowedDialogKey', z.record(z.string(), FeederDialogTimestamp), {})

const names = { emptyFeedLevel: 'Homepage_Hopper Empty Alert', lowFeedLevel: 'Homepage_Low Feed Alert' } as const

/** Says over the list of cameras that a feeder runs out of feed: when the home opens, and while somebody looks at it. */
export class FeederDialogUseCase {
  static readonly provided = inHome(
    get =>
      new FeederDialogUseCase(
        get(BreadCrumbProvider),
        get(LocalCamerasUseCase),
        get(FeederProgramUseCase),
        get(QuietMoment),
        get(Feedback),
        get(Choices),
        get(AnalyticsUseCase),
      ),
  )

  readonly #opened = new Disposables()
  #isTelling = false

  constructor(
    private readonly crumbs: Pick<BreadCrumbProvider, 'eventsByDevice' | 'hideEvents' | 'refresh'>,
    private readonly local: LocalCamerasUseCase,
    private readonly programs: Pick<FeederProgramUseCase, 'programs' | 'refreshIfOld'>,
    private readonly quiet: Pick<QuietMoment, 'next'>,
    private readonly feedback: Pick<Feedback, 'dialog'>,
    private readonly choices: Choices,
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
  ) {
    this.#opened.add(
      local.cameras.records.subscribe((feeders = []) => {
        const shown = choices.of(shownAlerts).value
        const kept = withoutRefilled(shown, feeders)
        if (kept !== shown) choices.set(shownAlerts, kept)
      }),
    )
  }

  /** Gives what tells the alerts, when there are any. */
  async whenDue(): Promise<(() => Promise<void>) | undefined> {
    if (this.#running.length === 0) return undefined
    await this.programs.refreshIfOld()
    return this.#due.length > 0 ? () => this.#tellAll() : undefined
  }

  /** From then on an alert comes when it arises, as soon as nobody is doing anything on the list. */
  start(): void {
    const { eventsByDevice } = this.crumbs
    const causes = [eventsByDevice.pipe(), this.programs.programs.pipe(), this.local.cameras.records.pipe()]
    this.#opened.add(combineLatest(causes).subscribe(() => void this.#tellLater()))
    this.#opened.add(
      eventsByDevice.subscribe(() => {
        if (this.#running.length > 0) void this.programs.refreshIfOld()
      }),
    )
    // A level that has just sunk may come with a new event, and one that was refilled ends the old.
    const lowLevels = this.local.cameras.records.pipe(map(levelsRunningOut), distinctUntilChanged(), skip(1))
    this.#opened.add(lowLevels.subscribe(() => void this.crumbs.refresh()))
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** The feeders that report a low or an empty hopper. */
  get #running(): readonly AppCameraModel[] {
    const events = this.crumbs.eventsByDevice.value
    return (this.local.cameras.records.value ?? []).filter(
      ({ id, model }) => deviceTypeOf(model) === 'feeder' && levelEvents.some(event => events.get(id)?.includes(event)),
    )
  }

  get #due(): readonly LevelAlert[] {
    const { data: programs = [] } = this.programs.programs.value
    const shown = this.choices.of(shownAlerts).value
    const events = this.crumbs.eventsByDevice.value
    return this.#running.flatMap(feeder => alertOf(feeder, events.get(feeder.id) ?? [], programs, shown) ?? [])
  }

  async #tellLater(): Promise<void> {
    if (this.#isTelling || this.#due.length === 0) return
    this.#isTelling = true
    const isQuiet = await this.quiet.next()
    this.#isTelling = false
    if (isQuiet && !this.#opened.isClosed) await this.#tellAll()
  }

  async #tellAll(): Promise<void> {
    if (this.#isTelling) return
    this.#isTelling = true
    for (const alert of this.#due) await this.#tell(alert)
    this.#isTelling = false
  }

  async #tell({ feeder, event, timestamp }: LevelAlert): Promise<void> {
    const track = (step: string, action?: boolean) =>
      this.analytics.track(`${names[event]}${step}`, alertProperties(feeder, action))
    const answer = this.feedback.dialog(FeederLevelWarningDialog, {
      name: feeder.name,
      event,
      onToggle: (isOn: boolean) => track('_DoNotRemind', isOn),
    })
    // It is on the screen by now. What the user never saw has to come again.
    this.choices.change(shownAlerts, shown => ({ ...shown, [keyOfAlert(feeder.id, event)]: timestamp }))
    track('')
    const isEnough = await answer
    track('_Ok', isEnough)
    if (isEnough) this.crumbs.hideEvents(feeder.id, [event])
  }
}
