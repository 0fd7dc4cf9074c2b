import { combineLatest, distinctUntilChanged, map, skip } from 'rxjs'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { getHopperAlertAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { CameraListTouchMonitor } from '../../../domain/home/camera_list_touch_monitor'
import { DisposableResources } from '../../../kernel/disposables'
import { Feedback } from '../../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasFeedingPlanner } from '../../../models/camera/feeder_request_rules'
import { defineUserPreference, PreferenceStore } from '../../../storage/preference_store'
import { FeederLevelWarningDialog } from './feeder_level_warning_dialog'
import {
  createLowHopperAlertId,
  findLowHopperAlertToShow,
  type LowHopperAlert,
  LowHopperAlertHistoryEntry,
  lowHopperAlertTypes,
  removeAlertsOfRefilledFeeders,
  serializeLowFeedLevels,
} from './level_alerts'

const shownAlerts = defineUserPreference('FeederShowedDialogKey', z.record(z.string(), LowHopperAlertHistoryEntry), {})

const eventNames = { emptyFeedLevel: 'Homepage_Hopper Empty Alert', lowFeedLevel: 'Homepage_Low Feed Alert' } as const

const dependenciesOf = (get: DependencyGetter) => ({
  statusEvents: get(BreadCrumbProvider),
  devices: get(LocalCamerasUseCase),
  programs: get(FeederProgramUseCase),
  touchMonitor: get(CameraListTouchMonitor),
  feedback: get(Feedback),
  preferences: get(PreferenceStore),
  analytics: get(AnalyticsUseCase),
})

/** Shows dialogs about low and empty hoppers on top of the list of cameras. */
export class FeederDialogUseCase {
  static readonly provided = provideWhileSignedIn(get => new FeederDialogUseCase(dependenciesOf(get)))

  readonly #disposables = new DisposableResources()
  #isShowing = false

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#disposables.add(
      services.devices.cameras.records.subscribe((feeders = []) => {
        const shown = services.preferences.of(shownAlerts).value
        const remaining = removeAlertsOfRefilledFeeders(shown, feeders)
        if (remaining !== shown) services.preferences.set(shownAlerts, remaining)
      }),
    )
  }

  /**
   * Looks for alerts that should be shown now. Resolves to a function that shows them, or to undefined if there are
   * none.
   */
  async findDueAlerts(): Promise<(() => Promise<void>) | undefined> {
    if (this.#lowFeeders.length === 0) return undefined
    await this.services.programs.request.load()
    return this.#dueAlerts.length > 0 ? () => this.#showAll() : undefined
  }

  /** From now on, shows new alerts as soon as the user hasn't touched the screen for a moment. */
  start(): void {
    const { eventsByDevice } = this.services.statusEvents
    const triggers = [
      eventsByDevice.pipe(),
      this.services.programs.programs.pipe(),
      this.services.devices.cameras.records.pipe(),
    ]
    this.#disposables.add(combineLatest(triggers).subscribe(() => void this.#showWhenQuiet()))
    this.#disposables.add(
      eventsByDevice.subscribe(() => {
        if (this.#lowFeeders.length > 0) void this.services.programs.request.load()
      }),
    )
    // Reload the feeders' events when a feed level changes: a low level may have caused a new event, and a refill may
    // have ended one.
    const lowLevels = this.services.devices.cameras.records.pipe(
      map(serializeLowFeedLevels),
      distinctUntilChanged(),
      skip(1),
    )
    this.#disposables.add(lowLevels.subscribe(() => void this.services.statusEvents.request.reload()))
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /**
   * The feeders that report a low or an empty hopper. Without a running plan, they don't feed, so there is no need to
   * refill them.
   */
  get #lowFeeders(): readonly AppCameraModel[] {
    const events = this.services.statusEvents.eventsByDevice.value
    return (this.services.devices.cameras.records.value ?? []).filter(
      feeder => hasFeedingPlanner(feeder) && lowHopperAlertTypes.some(event => events.get(feeder.id)?.includes(event)),
    )
  }

  get #dueAlerts(): readonly LowHopperAlert[] {
    const programs = this.services.programs.programs.value ?? []
    const shown = this.services.preferences.of(shownAlerts).value
    const events = this.services.statusEvents.eventsByDevice.value
    return this.#lowFeeders.flatMap(
      feeder => findLowHopperAlertToShow(feeder, events.get(feeder.id) ?? [], programs, shown) ?? [],
    )
  }

  async #showWhenQuiet(): Promise<void> {
    if (this.#isShowing || this.#dueAlerts.length === 0) return
    this.#isShowing = true
    const isQuiet = await this.services.touchMonitor.whenIdle()
    if (isQuiet && !this.#disposables.isClosed) await this.#showAll()
    this.#isShowing = false
  }

  async #showAll(): Promise<void> {
    for (const alert of this.#dueAlerts) await this.#show(alert)
  }

  async #show({ feeder, event, timestamp }: LowHopperAlert): Promise<void> {
    const track = (step: string, action?: boolean) =>
      this.services.analytics.track(`${eventNames[event]}${step}`, getHopperAlertAnalyticsProperties(feeder, action))
    const result = this.services.feedback.dialog(FeederLevelWarningDialog, {
      name: feeder.name,
      event,
      onToggle: (isOn: boolean) => track('_DoNotRemind', isOn),
    })
    // Don't remember the alert before its dialog is open: an alert that the user hasn't seen has to appear again.
    this.services.preferences.change(shownAlerts, shown => ({
      ...shown,
      [createLowHopperAlertId(feeder.id, event)]: timestamp,
    }))
    track('')
    const isHidden = await result
    track('_Ok', isHidden)
    if (isHidden) this.services.statusEvents.hideEvents(feeder.id, [event])
  }
}
