import { BehaviorSubject } from 'rxjs'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { refusalOf } from '../../../domain/feeders/feeder_refusals'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import { inHome } from '../../../kernel/scope'
import type { Value } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../../models/feeders/feeder_program'
import { hasValidLocation } from '../../../models/location_coordinates'
import { NoticeDialog, QuestionDialog } from '../../../widgets/frames/question_dialog'
import { editLocationRoute } from '../../map/map_routes'
import { plannerTexts as texts } from './planner_texts'

const { refusals, limit, place } = texts

const isSunny = ({ sunPosition, isEnabled }: FeederProgramTimeSlot): boolean => isEnabled && sunPosition !== undefined

type InWork = Pick<FeederProgramModel, 'id'>

/** What the user hears of a change that failed: whose it was, or in words of its own. */
interface ChangeWords {
  readonly feeder?: AppCameraModel
  readonly refusal?: string
}

/**
 * Changes feeding programs for the user, who hears why something wasn't changed. Each step says whether it was; none of
 * them fails.
 */
export class FeederProgramBloc {
  static readonly provided = inHome(
    get => new FeederProgramBloc(get(FeederProgramUseCase), get(LocalCamerasUseCase), get(Feedback), get(Router)),
  )

  /** Which feeders are being taken off which programs. */
  readonly #detaching = new Set<string>()
  readonly #inWork = new BehaviorSubject<readonly InWork[]>([])

  constructor(
    private readonly programs: FeederProgramUseCase,
    private readonly local: LocalCamerasUseCase,
    private readonly feedback: Pick<
      Feedback,
      'showMessage' | 'showFailure' | 'forgetMessage' | 'dialog' | 'rememberPlace'
    >,
    private readonly router: Pick<Router, 'push'>,
  ) {}

  /** Which programs are being copied, renamed or deleted. */
  get inWork(): Value<readonly InWork[]> {
    return this.#inWork
  }

  async createProgram(
    name: string,
    slot: FeederProgramTimeSlot,
    feeder: AppCameraModel,
    /** For another try: the programs that there were before the first. */
    before?: readonly FeederProgramModel[],
  ): Promise<FeederProgramModel | undefined> {
    let created: FeederProgramModel | undefined
    await this.#attempt(
      async () => {
        created = await this.programs.createProgram(name, [slot], [feeder.cloudId], before)
      },
      { feeder, refusal: refusals.program(name) },
    )
    return created
  }

  duplicateProgram(program: FeederProgramModel): Promise<boolean> {
    const copy = async () => {
      await this.programs.duplicateProgram(program, texts.copyOf(program.name))
      this.feedback.showMessage(texts.copied(texts.copyOf(program.name)), { type: 'successful' })
    }
    return this.#workOn(program, this.#attempt(copy))
  }

  /** Goes on behind whatever page the user opens next. */
  renameProgram(program: FeederProgramModel, name: string): Promise<boolean> {
    const rename = () => this.programs.renameProgram(program.id, name)
    return this.#workOn(program, this.#attempt(rename, { refusal: refusals.name(program.name) }))
  }

  deleteProgram(program: FeederProgramModel): Promise<boolean> {
    return this.#workOn(
      program,
      this.#attempt(() => this.programs.deleteProgram(program.id)),
    )
  }

  async turnProgram(feeder: AppCameraModel, program: FeederProgramModel, isOn: boolean): Promise<boolean> {
    if (isOn && !program.timeSlots.some(({ isEnabled }) => isEnabled)) {
      this.feedback.showMessage(refusals.noTimeIsOn)
      return false
    }
    if (isOn && !(await this.#isPlaced(feeder, program.timeSlots))) return false
    return this.#attempt(() => this.programs.setProgramActive(feeder.cloudId, program.id, isOn), { feeder })
  }

  async assignFeeder(feeder: AppCameraModel, program: FeederProgramModel, isAssigned: boolean): Promise<boolean> {
    const { cloudId } = feeder
    if (!isAssigned) return this.#attempt(() => this.programs.unassignProgram(cloudId, program.id), { feeder })
    if (!(await this.#isPlaced(feeder, program.timeSlots))) return false
    return this.#attempt(() => this.programs.assignProgram(cloudId, program.id), { feeder })
  }

  /** Changes a feeding time that the program has, or adds one. `tried` is what was to be added before and failed. */
  saveTimeSlot(
    program: FeederProgramModel,
    slot: FeederProgramTimeSlot,
    tried: readonly FeederProgramTimeSlot[] = [],
  ): Promise<boolean> {
    const save = async () => {
      await this.detachUnplaced(program, [slot])
      if (slot.id === undefined) await this.programs.addTimeSlot(program, slot, tried)
      else {
        const opened = program.timeSlots.find(({ id }) => id === slot.id)
        await this.programs.updateTimeSlot(program.id, slot, opened)
      }
    }
    return this.#attempt(save, { refusal: refusals.time })
  }

  enableTimeSlot(program: FeederProgramModel, slot: FeederProgramTimeSlot, isEnabled: boolean): Promise<boolean> {
    return this.#attempt(async () => {
      await this.detachUnplaced(program, [{ ...slot, isEnabled }])
      await this.programs.enableTimeSlot(program.id, slot.id ?? '', isEnabled)
    })
  }

  duplicateTimeSlot(program: FeederProgramModel, slot: FeederProgramTimeSlot): Promise<boolean> {
    return this.#attempt(() => this.programs.addTimeSlot(program, slot))
  }

  deleteTimeSlot(program: FeederProgramModel, { id = '' }: FeederProgramTimeSlot): Promise<boolean> {
    return this.#attempt(() => this.programs.deleteTimeSlot(program.id, id))
  }

  /**
   * A feeder that nobody has placed can't follow the sun: a program that does is taken off it, once however many of its
   * times do.
   */
  async detachUnplaced(program: FeederProgramModel, slots = program.timeSlots): Promise<void> {
    if (!slots.some(isSunny)) return
    const unplaced = this.#feeders.filter(
      feeder =>
        !hasValidLocation(feeder) &&
        !this.#detaching.has(`${program.id} ${feeder.id}`) &&
        program.feeders.some(({ feederId, isActive }) => feederId === feeder.cloudId && isActive),
    )
    const [first] = unplaced
    if (!first) return
    const keys = unplaced.map(({ id }) => `${program.id} ${id}`)
    for (const key of keys) this.#detaching.add(key)
    try {
      for (const { cloudId } of unplaced) await this.programs.unassignProgram(cloudId, program.id)
    } finally {
      for (const key of keys) this.#detaching.delete(key)
    }
    this.feedback.showMessage(place.detached(first.name))
  }

  /** Offers to put a feeder on the map. Ends when that is done, or left. */
  async placeFeeder({ id, model, name }: AppCameraModel): Promise<void> {
    const question = { title: place.title, message: place.message(name), action: place.action }
    if (!(await this.feedback.dialog(QuestionDialog, question))) return
    await this.router.push(editLocationRoute, { cameraId: id, deviceModel: model, mode: 'editLocation' })
  }

  async tellLimit({ name }: AppCameraModel): Promise<void> {
    await this.feedback.dialog(NoticeDialog, { title: limit.title, message: limit.message(name) })
  }

  get #feeders(): readonly AppCameraModel[] {
    return this.local.cameras.records.value?.filter(({ model }) => deviceTypeOf(model) === 'feeder') ?? []
  }

  async #isPlaced(feeder: AppCameraModel, slots: readonly FeederProgramTimeSlot[]): Promise<boolean> {
    const isPlaced = () => hasValidLocation(this.local.cameras.find(feeder.id) ?? feeder)
    if (!slots.some(isSunny) || isPlaced()) return true
    await this.placeFeeder(feeder)
    return isPlaced()
  }

  async #workOn({ id }: FeederProgramModel, work: Promise<boolean>): Promise<boolean> {
    const own = { id }
    this.#inWork.next([...this.#inWork.value, own])
    const isDone = await work
    this.#inWork.next(this.#inWork.value.filter(each => each !== own))
    return isDone
  }

  async #attempt(change: () => Promise<unknown>, about: ChangeWords = {}): Promise<boolean> {
    this.feedback.forgetMessage()
    const isStillHere = this.feedback.rememberPlace()
    try {
      await change()
      return true
    } catch (error) {
      const failure = AppFailure.from(error)
      // It may have been done all the same, or somebody else has changed it.
      if (failure.kind === 'refused' || failure.kind === 'unclear') void this.programs.loadFeederPrograms('after')
      await this.#tell(failure, about, isStillHere())
      return false
    }
  }

  async #tell(failure: AppFailure, { feeder, refusal }: ChangeWords, isStillHere: boolean): Promise<void> {
    switch (refusalOf(failure)) {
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
        // Who has left the page by then wouldn't know what a word about the line alone is about.
        this.feedback.showFailure(failure, refusal ?? refusals.change, { force: refusal !== undefined })
    }
  }
}
