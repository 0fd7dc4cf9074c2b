import { formatSd } from '../../../cloud/api_calls/devices'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { CameraListTouchMonitor } from '../../../domain/home/camera_list_touch_monitor'
import { Feedback } from '../../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { storageProblemStatusEvents } from '../../../models/camera/device_status_changes'
import { hasRunningPlan } from '../../../models/camera/running_plan'

const loadDialogs = () => import('./sd_issue_dialogs')
type Dialogs = Awaited<ReturnType<typeof loadDialogs>>

const dependenciesOf = (get: DependencyGetter) => ({
  statusEvents: get(BreadCrumbProvider),
  devices: get(LocalCamerasUseCase),
  cameras: get(CamerasBloc),
  cloud: get(CloudProvider),
  feedback: get(Feedback),
  touchMonitor: get(CameraListTouchMonitor),
})

/**
 * Shows a dialog for each camera that can't store photos any more, one after the other. A problem is shown again if it
 * was solved and then returns, or after a restart of the app. Meanwhile, the camera's card shows the problem.
 */
export class CameraSdIssueController {
  static readonly provided = provideWhileSignedIn(get => new CameraSdIssueController(dependenciesOf(get)))

  #queue: readonly string[] = []
  readonly #shown = new Set<string>()
  #isShowing = false

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /**
   * Resolves to a function that shows dialogs for the current problems, or to undefined if there are none. The function
   * resolves when the user has closed all dialogs.
   */
  async findCurrentIssues(): Promise<(() => Promise<void>) | undefined> {
    if (this.#findNew().length === 0) return undefined
    await loadDialogs()
    return async () => {
      this.#queue = this.#findNew()
      await this.#showAll(0)
    }
  }

  /**
   * Shows a dialog whenever a camera has a new storage problem. Call this when the list of cameras opens, and the
   * returned function when the list closes.
   */
  start(): () => void {
    const events = this.services.statusEvents.eventsByDevice.subscribe(() => this.#updateQueue())
    return () => {
      events.unsubscribe()
      this.#queue = []
    }
  }

  #updateQueue(): void {
    this.#queue = this.#findNew()
    if (!this.#isShowing && this.#queue.length > 0) void this.#showAll()
  }

  #findNew(): readonly string[] {
    const affected = [...this.services.statusEvents.eventsByDevice.value]
      .filter(([, active]) => storageProblemStatusEvents.some(event => active.includes(event)))
      .map(([id]) => id)
    for (const id of this.#shown) if (!affected.includes(id)) this.#shown.delete(id)
    return affected.filter(id => !this.#shown.has(id) && this.#isConcerned(id))
  }

  /** Whether the user can do something about the camera's storage, and the camera needs it. */
  #isConcerned(id: string): boolean {
    const camera = this.services.devices.cameras.find(id)
    return camera !== undefined && hasPermission(camera, 'changeSettings') && hasRunningPlan(camera)
  }

  /**
   * Shows the dialogs one after the other. The first one opens when the user hasn't touched the list for
   * `firstAfterMs`.
   */
  async #showAll(firstAfterMs?: number): Promise<void> {
    this.#isShowing = true
    let afterMs = firstAfterMs
    try {
      // Without a good connection, the code of the dialogs may fail to load. The app then tries again when it
      // receives the next status events of the devices.
      const dialogs = await loadDialogs()
      while (this.#queue.length > 0 && (await this.services.touchMonitor.whenIdle(afterMs))) {
        afterMs = undefined
        // The queue may be empty by now: the user has left the list, or the problem is solved.
        const [id] = this.#queue
        if (id !== undefined) await this.#showDialogs(id, dialogs)
      }
    } catch (error) {
      AppLogger.w(`Failed to show a storage problem: ${error}`)
    } finally {
      this.#isShowing = false
    }
  }

  async #showDialogs(id: string, { SdIssueDialog, FormatSdDialog }: Dialogs): Promise<void> {
    const isMounted = !this.services.statusEvents.eventsByDevice.value.get(id)?.includes('sdCardNotMounted')
    this.#shown.add(id)
    this.#queue = this.#queue.filter(other => other !== id)
    const camera = this.services.devices.cameras.find(id)
    if (!camera) return
    const choice = await this.services.feedback.dialog(
      SdIssueDialog,
      { camera, isMounted },
      { closesOnOutsideTap: false },
    )
    if (choice !== 'format') return
    const format = () => this.#format(id)
    await this.services.feedback.dialog(FormatSdDialog, { camera, format }, { closesOnOutsideTap: false })
  }

  async #format(id: string): Promise<void> {
    try {
      await this.services.cloud.send(formatSd(id))
    } catch (error) {
      AppLogger.e('CameraSdIssueController: format error', error)
      throw error
    }
    void this.services.cameras.refreshItem(id)
  }
}
