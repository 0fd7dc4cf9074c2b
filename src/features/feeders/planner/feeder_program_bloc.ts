import { BehaviorSubject } from 'rxjs'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { getFeederRequestErrorCode } from '../../../domain/feeders/feeder_errors'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../../models/feeders/feeder_program'
import { hasValidLocation } from '../../../models/location_coordinates'
import { ConfirmationDialog, NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { deviceLocationEditorRoute } from '../../map/map_routes'
import { type FeedingProgramArgs, feedingProgramRoute } from '../feeders_routes'
import { feederPlannerTexts as texts } from './planner_texts'

const { refusals, limit, place } = texts

const usesSun = ({ sunPosition, isEnabled }: FeederProgramTimeSlot): boolean => isEnabled && sunPosition !== undefined

type BusyProgram = Pick<FeederProgramModel, 'id'>

/** Details for the message about a failed change. */
interface FailureDetails {
  readonly feeder?: AppCameraModel
  /** The program that the change was for. Someone else may have deleted it. */
  readonly program?: FeederProgramModel
  /** The feeding time that the change was for. */
  readonly slot?: FeederProgramTimeSlot
  /** Replaces the usual message. */
  readonly failureText?: string
}

/**
 * Changes feeding programs, and tells the user why a change has failed. Methods that return a boolean resolve to
 * whether the change was made, and never reject.
 */
export class FeederProgramBloc {
  static readonly provided = provideWhileSignedIn(
    get => new FeederProgramBloc(get(FeederProgramUseCase), get(LocalCamerasUseCase), get(Feedback), get(Router)),
  )

  /** Feeders that are being removed from a program, as "programId feederId". */
  readonly #removing = new Set<string>()
  readonly #busyPrograms = new BehaviorSubject<readonly BusyProgram[]>([])

  constructor(
    private readonly programs: FeederProgramUseCase,
    private readonly devices: LocalCamerasUseCase,
    private readonly feedback: Pick<
      Feedback,
      'showMessage' | 'showFailure' | 'clearMessage' | 'dialog' | 'rememberPlace'
    >,
    private readonly router: Pick<Router, 'push' | 'pages'>,
  ) {}

  /** The programs that are being duplicated, renamed or deleted. */
  get busyPrograms(): ObservableValue<readonly BusyProgram[]> {
    return this.#busyPrograms
  }

  async createProgram(
    name: string,
    slot: FeederProgramTimeSlot,
    feeder: AppCameraModel,
    /**
     * Only for a retry: the programs that existed before the first attempt. They show whether that attempt has created
     * the program although it seemed to fail.
     */
    before?: readonly FeederProgramModel[],
  ): Promise<FeederProgramModel | undefined> {
    let created: FeederProgramModel | undefined
    await this.#tryChange(
      async () => {
        created = await this.programs.createProgram(name, [slot], [feeder.cloudId], before)
      },
      { feeder, failureText: refusals.program(name) },
    )
    return created
  }

  duplicateProgram(program: FeederProgramModel): Promise<boolean> {
    const copy = async () => {
      await this.programs.duplicateProgram(program, texts.copyOf(program.name))
      this.feedback.showMessage(texts.copied(texts.copyOf(program.name)), { type: 'successful' })
    }
    return this.#markBusy(program, this.#tryChange(copy))
  }

  /** Renames a program. Continues even if the user closes the page meanwhile. */
  renameProgram(program: FeederProgramModel, name: string): Promise<boolean> {
    const rename = () => this.programs.renameProgram(program.id, name)
    return this.#markBusy(program, this.#tryChange(rename, { program, failureText: refusals.name(program.name) }))
  }

  deleteProgram(program: FeederProgramModel): Promise<boolean> {
    const remove = () => this.programs.deleteProgram(program.id)
    return this.#markBusy(program, this.#tryChange(remove, { failureText: refusals.deletion(program.name) }))
  }

  async turnProgram(feeder: AppCameraModel, program: FeederProgramModel, isOn: boolean): Promise<boolean> {
    if (isOn && !program.timeSlots.some(({ isEnabled }) => isEnabled)) {
      this.feedback.showMessage(refusals.noTimeIsOn)
      return false
    }
    if (isOn && !(await this.#ensureLocation(feeder, program.timeSlots))) return false
    return this.#tryChange(() => this.programs.setProgramActive(feeder.cloudId, program.id, isOn), { feeder, program })
  }

  async assignFeeder(feeder: AppCameraModel, program: FeederProgramModel, isAssigned: boolean): Promise<boolean> {
    const { cloudId } = feeder
    const details = { feeder, program }
    if (!isAssigned) return this.#tryChange(() => this.programs.unassignProgram(cloudId, program.id), details)
    if (!(await this.#ensureLocation(feeder, program.timeSlots))) return false
    return this.#tryChange(() => this.programs.assignProgram(cloudId, program.id), details)
  }

  /**
   * Updates an existing feeding time, or adds a new one. `tried` contains the new feeding times of earlier attempts
   * that failed: the server may have added them anyway.
   */
  saveTimeSlot(
    program: FeederProgramModel,
    slot: FeederProgramTimeSlot,
    tried: readonly FeederProgramTimeSlot[] = [],
  ): Promise<boolean> {
    const save = async () => {
      await this.removeFeedersWithoutLocation(program, [slot])
      if (slot.id === undefined) await this.programs.addTimeSlot(program, slot, tried)
      else {
        const opened = program.timeSlots.find(({ id }) => id === slot.id)
        await this.programs.updateTimeSlot(program.id, slot, opened)
      }
    }
    return this.#tryChange(save, { program, slot, failureText: refusals.time })
  }

  enableTimeSlot(program: FeederProgramModel, slot: FeederProgramTimeSlot, isEnabled: boolean): Promise<boolean> {
    const enable = async () => {
      await this.removeFeedersWithoutLocation(program, [{ ...slot, isEnabled }])
      await this.programs.enableTimeSlot(program.id, slot.id ?? '', isEnabled)
    }
    return this.#tryChange(enable, { program, slot })
  }

  duplicateTimeSlot(program: FeederProgramModel, slot: FeederProgramTimeSlot): Promise<boolean> {
    return this.#tryChange(() => this.programs.addTimeSlot(program, slot), { program })
  }

  deleteTimeSlot(program: FeederProgramModel, slot: FeederProgramTimeSlot): Promise<boolean> {
    return this.#tryChange(() => this.programs.deleteTimeSlot(program.id, slot.id ?? ''), { program, slot })
  }

  /**
   * Removes feeders without a location from a program that feeds at dawn or dusk, since these times depend on the
   * feeder's location. Feeders that are already being removed by an earlier call are skipped.
   */
  async removeFeedersWithoutLocation(program: FeederProgramModel, slots = program.timeSlots): Promise<void> {
    if (!slots.some(usesSun)) return
    const withoutLocation = this.#feeders.filter(
      feeder =>
        !hasValidLocation(feeder) &&
        !this.#removing.has(`${program.id} ${feeder.id}`) &&
        program.feeders.some(({ feederId, isActive }) => feederId === feeder.cloudId && isActive),
    )
    const [first] = withoutLocation
    if (!first) return
    const keys = withoutLocation.map(({ id }) => `${program.id} ${id}`)
    for (const key of keys) this.#removing.add(key)
    try {
      for (const { cloudId } of withoutLocation) await this.programs.unassignProgram(cloudId, program.id)
    } finally {
      for (const key of keys) this.#removing.delete(key)
    }
    this.feedback.showMessage(place.detached(first.name))
  }

  /** Offers to set the feeder's location. Resolves when the user has done so or declined. */
  async askForLocation({ id, model, name }: AppCameraModel): Promise<void> {
    const question = { title: place.title, message: place.message(name), action: place.action }
    if (!(await this.feedback.dialog(ConfirmationDialog, question))) return
    await this.router.push(deviceLocationEditorRoute, { cameraId: id, deviceModel: model, mode: 'editLocation' })
  }

  async showLimit({ name }: AppCameraModel): Promise<void> {
    await this.feedback.dialog(NoticeDialog, { title: limit.title, message: limit.message(name) })
  }

  /** The feeders that the user may change. People who may only view a feeder don't know its location. */
  get #feeders(): readonly AppCameraModel[] {
    const devices = this.devices.cameras.records.value ?? []
    return devices.filter(device => deviceTypeOf(device.model) === 'feeder' && hasPermission(device, 'changeSettings'))
  }

  async #ensureLocation(feeder: AppCameraModel, slots: readonly FeederProgramTimeSlot[]): Promise<boolean> {
    const hasLocation = () => hasValidLocation(this.devices.cameras.find(feeder.id) ?? feeder)
    if (!slots.some(usesSun) || hasLocation()) return true
    await this.askForLocation(feeder)
    return hasLocation()
  }

  async #markBusy({ id }: FeederProgramModel, work: Promise<boolean>): Promise<boolean> {
    const entry = { id }
    this.#busyPrograms.next([...this.#busyPrograms.value, entry])
    const isDone = await work
    this.#busyPrograms.next(this.#busyPrograms.value.filter(each => each !== entry))
    return isDone
  }

  async #tryChange(change: () => Promise<unknown>, details: FailureDetails = {}): Promise<boolean> {
    this.feedback.clearMessage()
    const isStillHere = this.feedback.rememberPlace()
    try {
      await change()
      return true
    } catch (error) {
      await this.#showFailure(AppFailure.from(error), details, isStillHere())
      return false
    }
  }

  async #showFailure(failure: AppFailure, details: FailureDetails, isStillHere: boolean): Promise<void> {
    const { feeder, failureText } = details
    // Reload the programs: the change may have been applied anyway, or somebody else has changed the program.
    const reload = failure.isRefused || failure.kind === 'unclear' ? this.programs.request.reload() : undefined
    switch (getFeederRequestErrorCode(failure)) {
      case 'MaxTimeSlotsPerProgramReached': {
        const message = feeder ? limit.message(feeder.name) : limit.inProgram
        if (isStillHere) await this.feedback.dialog(NoticeDialog, { title: limit.title, message })
        else this.feedback.showMessage(message, { type: 'error' })
        return
      }
      case 'FeederProgramUnassignNotAllowed':
      case 'FeederProgramAssignNotAllowed':
        return this.feedback.showMessage(refusals.notAllowed, { type: 'error' })
      case 'FeederProgramDoesNotBelongToUser':
        return this.feedback.showMessage(refusals.notYours, { type: 'error' })
      default:
        if (failure.isRefused && !failure.deviceRefusal) {
          const result = await reload
          if (result?.status === 'ready' && this.#showDeletion(details)) return
        }
        // Show this text even if the phone is offline. The general message about the connection wouldn't say which
        // change has failed.
        this.feedback.showFailure(failure, failureText ?? refusals.change, { force: failureText !== undefined })
    }
  }

  /**
   * If the program or the feeding time no longer exists, tells the user so and returns true: a retry couldn't help.
   */
  #showDeletion({ program, slot }: FailureDetails): boolean {
    if (!program) return false
    const current = this.programs.programs.value?.find(({ id }) => id === program.id)
    if (!current) {
      // If the program's page is open, it says so itself.
      const isPageOpen = this.router.pages.value.some(
        ({ path, argument }) =>
          path === feedingProgramRoute.path && (argument as FeedingProgramArgs).program.id === program.id,
      )
      if (!isPageOpen) this.feedback.showMessage(texts.namedProgramGone(program.name), { type: 'error' })
      return true
    }
    if (slot?.id === undefined || current.timeSlots.some(({ id }) => id === slot.id)) return false
    this.feedback.showMessage(`${texts.timeGone}. ${texts.goneHint}`, { type: 'error' })
    return true
  }
}
