import { CloudProvider } from '../../../cloud/cloud_provider'
import { formatSd } from '../../../cloud/operations/devices'
import { AppLogger } from '../../../diagnostics/app_logger'
import { BreadCrumbProvider, type EventsByDevice } from '../../../domain/devices/bread_crumb_provider'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { QuietMoment } from '../../../domain/home/quiet_moment'
import { Feedback } from '../../../kernel/feedback'
import { inHome } from '../../../kernel/scope'
import { storageTroubles } from '../../../models/camera/changed_event'

const loadDialogs = () => import('./sd_issue_dialogs')
type Dialogs = Awaited<ReturnType<typeof loadDialogs>>

/**
 * Walks the user through the cameras that can't store photos any more, one after the other. What was told comes back
 * only when the cloud reports it anew; the cards go on showing it until it's over.
 */
export class CameraSdIssueController {
  static readonly provided = inHome(
    get =>
      new CameraSdIssueController(
        get(BreadCrumbProvider),
        get(LocalCamerasUseCase),
        get(CamerasBloc),
        get(CloudProvider),
        get(Feedback),
        get(QuietMoment),
      ),
  )

  #queue: readonly string[] = []
  readonly #told = new Set<string>()
  #isTelling = false

  constructor(
    private readonly crumbs: Pick<BreadCrumbProvider, 'eventsByDevice'>,
    private readonly local: LocalCamerasUseCase,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly feedback: Pick<Feedback, 'dialog'>,
    private readonly quiet: Pick<QuietMoment, 'next'>,
  ) {}

  /** Tells what is reported by now, if there is anything, and ends when the user has heard it all. */
  async whenReported(): Promise<(() => Promise<void>) | undefined> {
    if (this.#untold(this.crumbs.eventsByDevice.value).length === 0) return undefined
    await loadDialogs()
    return async () => {
      this.#queue = this.#untold(this.crumbs.eventsByDevice.value)
      await this.#tellAll(0)
    }
  }

  /** For the page that the user hears it on. Ends with the function that it gives. */
  start(): () => void {
    const events = this.crumbs.eventsByDevice.subscribe(active => this.#take(active))
    return () => {
      events.unsubscribe()
      this.#queue = []
    }
  }

  #take(events: EventsByDevice): void {
    this.#queue = this.#untold(events)
    if (!this.#isTelling && this.#queue.length > 0) void this.#tellAll()
  }

  #untold(events: EventsByDevice): readonly string[] {
    const reporting = [...events]
      .filter(([, active]) => storageTroubles.some(trouble => active.includes(trouble)))
      .map(([id]) => id)
    for (const id of this.#told) if (!reporting.includes(id)) this.#told.delete(id)
    return reporting.filter(id => !this.#told.has(id))
  }

  /** `firstAfterMs`: how long nobody must have touched the list before the first one. */
  async #tellAll(firstAfterMs?: number): Promise<void> {
    this.#isTelling = true
    let afterMs = firstAfterMs
    try {
      // On a thin line they may not come. Then the next report is another try.
      const dialogs = await loadDialogs()
      while (this.#queue.length > 0 && (await this.quiet.next(afterMs))) {
        afterMs = undefined
        // The user may have left the list meanwhile, or the device may be well again.
        const [id] = this.#queue
        if (id !== undefined) await this.#tell(id, dialogs)
      }
    } catch (error) {
      AppLogger.w(`A camera's storage issue couldn't be told: ${error}`)
    } finally {
      this.#isTelling = false
    }
  }

  async #tell(id: string, { SdIssueDialog, FormatSdDialog }: Dialogs): Promise<void> {
    const isMounted = !this.crumbs.eventsByDevice.value.get(id)?.includes('sdCardNotMounted')
    this.#told.add(id)
    this.#queue = this.#queue.filter(other => other !== id)
    const camera = this.local.cameras.find(id)
    if (!camera) return
    const answer = await this.feedback.dialog(SdIssueDialog, { camera, isMounted }, { closesOnTapBeside: false })
    if (answer !== 'format') return
    const format = () => this.#format(id)
    await this.feedback.dialog(FormatSdDialog, { camera, format }, { closesOnTapBeside: false })
  }

  async #format(id: string): Promise<void> {
    try {
      await this.cloud.send(formatSd(id))
    } catch (error) {
      AppLogger.e('CameraSdIssueController: format error', error)
      throw error
    }
    void this.cameras.refreshItem(id)
  }
}
