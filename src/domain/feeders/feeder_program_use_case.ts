import { BehaviorSubject, combineLatest, Subject } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import * as operations from '../../cloud/operations/feeder_programs'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { FreshLoad } from '../../kernel/fresh_load'
import { LiveList } from '../../kernel/live_list'
import { inHome } from '../../kernel/scope'
import type { Loadable, Value } from '../../kernel/state'
import { FeederProgramModel, type FeederProgramTimeSlot } from '../../models/feeders/feeder_program'
import { Choices, userChoice } from '../../storage/choices'
import { sameValue } from '../../utils/same_value'

type Programs = readonly FeederProgramModel[]

/** As the phone last knew them, for a start without a signal. */
const keptPrograms = userChoice('feeder_programs', z.optional(z.readonly(z.array(FeederProgramModel))), undefined)

const freshForMs = 60_000
const patienceMs = 15_000

/**
 * The user's feeding programs, on all feeders. What the cloud has taken shows at once; what only it can know, such as the
 * number of a new feeding time, comes with the list that is asked for after each change.
 */
export class FeederProgramUseCase {
  static readonly provided = inHome(get => new FeederProgramUseCase(get(CloudProvider), get(Choices)))

  readonly #list = new LiveList<FeederProgramModel>(({ id }) => String(id), sameValue)
  readonly #status = new BehaviorSubject<'loading' | 'ready' | AppFailure>('loading')
  readonly #programs = new BehaviorSubject<Loadable<Programs>>({ status: 'loading' })
  readonly #changes = new Subject<void>()
  readonly #opened = new Disposables()
  readonly #load = new FreshLoad(signal => this.#loadAll(signal), patienceMs)

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    choices: Choices,
  ) {
    const kept = choices.of(keptPrograms).value
    if (kept) this.#list.restore(kept)
    this.#opened.add(this.#load)
    this.#opened.add(combineLatest([this.#list.records.pipe(), this.#status]).subscribe(() => this.#publish()))
    this.#opened.add(
      this.#list.records.subscribe(programs => {
        if (programs && programs !== kept) choices.set(keptPrograms, programs)
      }),
    )
  }

  /** Without data until somebody knows of them: then no feeder can be said to have none. */
  get programs(): Value<Loadable<Programs>> {
    return this.#programs
  }

  /** Something else will be fed from now on. */
  get changes(): Pick<Subject<void>, 'subscribe'> {
    return this.#changes
  }

  /** Never fails; the outcome shows in the programs. */
  loadFeederPrograms(when: 'joining' | 'after' = 'joining'): Promise<void> {
    return this.#load.run(when)
  }

  /** For whoever comes to look. */
  async refreshIfOld(): Promise<void> {
    if (!this.#load.isFresh(freshForMs)) await this.loadFeederPrograms()
  }

  /**
   * `before` is for another try after one whose end nobody knows: the programs that there were before the first. What
   * came of that is looked for, as a second program would feed as well.
   */
  async createProgram(
    name: string,
    timeSlots: readonly FeederProgramTimeSlot[],
    feederIds: readonly number[],
    before?: Programs,
  ): Promise<FeederProgramModel> {
    const known = before ?? this.#list.records.value ?? (await this.#ask())
    const former = before && operations.newProgram(await this.#ask(), name, before)
    if (former) {
      await this.#correct(former.id, former.timeSlots[0], timeSlots[0])
      return former
    }
    const created = await this.cloud.send(operations.createFeederProgram({ name, timeSlots, feederIds }, known))
    if (created) this.#list.add(created, known.length)
    const listed = this.#follow()
    if (created) {
      void listed.then(() => this.#removeTwins(created, known))
      return created
    }
    await listed
    const found = operations.newProgram(this.#list.records.value ?? [], name, known)
    if (!found) throw new AppFailure('unclear', 'The new program can’t be found')
    return found
  }

  /** A program of its own with the same feeding times, which no feeder feeds by yet. */
  duplicateProgram({ timeSlots }: FeederProgramModel, name: string): Promise<FeederProgramModel> {
    return this.createProgram(name, timeSlots.map(copyOf), [])
  }

  async renameProgram(programId: number, name: string): Promise<void> {
    await this.cloud.send(operations.renameFeederProgram(programId, name))
    this.#change(programId, () => ({ name }))
  }

  async deleteProgram(programId: number): Promise<void> {
    try {
      await this.cloud.send(operations.deleteFeederProgram(programId))
    } catch (error) {
      if (AppFailure.from(error).kind !== 'refused') throw error
      // It may have gone before: on another phone, or with the first of two requests.
      if ((await this.#ask()).some(({ id }) => id === programId)) throw error
    }
    this.#list.remove(String(programId))
    this.#follow()
  }

  async setProgramActive(feederId: number, programId: number, isActive: boolean): Promise<void> {
    await this.cloud.send(operations.activateFeederProgram(feederId, programId, isActive))
    const isAssigned = this.#list.find(String(programId))?.feeders.some(feeder => feeder.feederId === feederId)
    if (!isAssigned) return this.#follow()
    this.#change(programId, ({ feeders }) => ({
      feeders: feeders.map(feeder => (feeder.feederId === feederId ? { ...feeder, isActive } : feeder)),
    }))
  }

  /** Ends when the list tells the colour that the feeder has got. */
  async assignProgram(feederId: number, programId: number): Promise<void> {
    await this.cloud.send(operations.assignFeederProgram(feederId, programId))
    await this.#follow()
  }

  async unassignProgram(feederId: number, programId: number): Promise<void> {
    await this.cloud.send(operations.deleteDeviceFeederProgram(feederId, programId))
    this.#change(programId, ({ feeders }) => ({ feeders: feeders.filter(feeder => feeder.feederId !== feederId) }))
  }

  /**
   * Ends when the list has it. `tried` is what was sent before without anybody knowing its end: that is looked for, as a
   * second one would feed as well.
   */
  async addTimeSlot(
    program: FeederProgramModel,
    slot: FeederProgramTimeSlot,
    tried: readonly FeederProgramTimeSlot[] = [],
  ): Promise<void> {
    if (tried.length > 0) {
      const { timeSlots = [] } = (await this.#ask()).find(({ id }) => id === program.id) ?? {}
      const former = timeSlots.find(
        each =>
          !program.timeSlots.some(({ id }) => id === each.id) &&
          tried.some(sent => sameValue(copyOf(sent), copyOf(each))),
      )
      if (former) return this.#correct(program.id, former, slot)
    }
    const known = this.#list.find(String(program.id)) ?? program
    await this.cloud.send(operations.addTimeSlot(program, copyOf(slot)))
    await this.#follow()
    const isNew = (each: FeederProgramTimeSlot) =>
      !known.timeSlots.some(({ id }) => id === each.id) && isSameSlot(each, slot)
    const [, ...twins] = this.#list.find(String(program.id))?.timeSlots.filter(isNew) ?? []
    for (const { id = '' } of twins) await this.#removeTwin(this.deleteTimeSlot(program.id, id))
  }

  /** `opened` is the feeding time as the user has seen it: what they haven't touched stays as another phone has left it. */
  async updateTimeSlot(programId: number, slot: FeederProgramTimeSlot, opened?: FeederProgramTimeSlot): Promise<void> {
    const { id = '' } = slot
    const program = opened && (await this.#ask()).find(each => each.id === programId)
    const present = program?.timeSlots.find(each => each.id === id)
    const wanted = opened && present ? withNews(slot, opened, present) : slot
    await this.cloud.send(operations.updateTimeSlot(programId, id, wanted))
    this.#changeSlot(programId, id, () => wanted)
  }

  async enableTimeSlot(programId: number, slotId: string, isEnabled: boolean): Promise<void> {
    await this.cloud.send(operations.enableTimeSlot(programId, slotId, isEnabled))
    this.#changeSlot(programId, slotId, slot => ({ ...slot, isEnabled }))
  }

  async deleteTimeSlot(programId: number, slotId: string): Promise<void> {
    await this.cloud.send(operations.deleteTimeSlot(programId, slotId))
    this.#changeSlot(programId, slotId, () => undefined)
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** The programs as the cloud has them now. Fails when it can't tell. */
  #ask(): Promise<Programs> {
    return this.cloud.send(operations.getFeederPrograms())
  }

  /** Browsers send again by themselves what breaks off before its answer. A second program would feed as well. */
  async #removeTwins(created: FeederProgramModel, known: Programs): Promise<void> {
    const twins = this.#list.records.value?.filter(
      each => each.id !== created.id && !known.some(({ id }) => id === each.id) && isSameProgram(each, created),
    )
    for (const { id } of twins ?? []) await this.#removeTwin(this.deleteProgram(id))
  }

  #removeTwin(removing: Promise<void>): Promise<void> {
    return removing.catch(error => AppLogger.d(`A twin stays: ${error}`))
  }

  /** An earlier try has come through. What was chosen otherwise since then goes into it. */
  async #correct(programId: number, former: FeederProgramTimeSlot | undefined, wanted?: FeederProgramTimeSlot) {
    if (former?.id && wanted && !sameValue(copyOf(former), copyOf(wanted))) {
      await this.cloud.send(operations.updateTimeSlot(programId, former.id, { ...wanted, id: former.id }))
    }
    await this.#follow()
  }

  #change(programId: number, change: (program: FeederProgramModel) => Partial<FeederProgramModel>): void {
    this.#list.change(String(programId), change)
    this.#follow()
  }

  #changeSlot(
    programId: number,
    slotId: string,
    change: (slot: FeederProgramTimeSlot) => FeederProgramTimeSlot | undefined,
  ): void {
    this.#change(programId, ({ timeSlots }) => ({
      timeSlots: timeSlots.flatMap(slot => (slot.id === slotId ? (change(slot) ?? []) : slot)),
    }))
  }

  #follow(): Promise<void> {
    this.#changes.next()
    return this.loadFeederPrograms('after')
  }

  async #loadAll(signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#status.next('loading')
    const answer = this.#list.ask()
    try {
      const programs = await this.cloud.send(operations.getFeederPrograms(), { signal })
      if (signal.aborted) return 'failed'
      const byId = new Map(programs.map(program => [String(program.id), program]))
      answer.putAll([...byId.keys()], id => byId.get(id) as FeederProgramModel)
      this.#status.next('ready')
      return 'ready'
    } catch (error) {
      if (signal.aborted) return 'failed'
      AppLogger.e('FeederProgramUseCase: Failed to load feederPrograms', error)
      this.#status.next(AppFailure.from(error))
      return 'failed'
    }
  }

  #publish(): void {
    const data = this.#list.records.value
    const status = this.#status.value
    if (status instanceof AppFailure) this.#programs.next({ status: 'failed', error: status, data })
    else this.#programs.next(status === 'ready' && data ? { status, data } : { status: 'loading', data })
  }
}

/** The cloud gives each feeding time a number of its own. */
const copyOf = (slot: FeederProgramTimeSlot): FeederProgramTimeSlot => ({ ...slot, id: undefined })

const isSameSlot = (one: FeederProgramTimeSlot, other: FeederProgramTimeSlot): boolean =>
  sameValue(copyOf(one), copyOf(other))

const isSameProgram = (one: FeederProgramModel, other: FeederProgramModel): boolean =>
  one.name === other.name &&
  sameValue(one.timeSlots.map(copyOf), other.timeSlots.map(copyOf)) &&
  sameValue(
    one.feeders.map(({ feederId }) => feederId),
    other.feeders.map(({ feederId }) => feederId),
  )

/** The hour, the minute and the sun are one choice. */
const startOf = ({ hours, minutes, sunPosition }: FeederProgramTimeSlot) => ({ hours, minutes, sunPosition })

/** What is wanted otherwise than it was, laid on what the cloud has by now. */
function withNews(
  wanted: FeederProgramTimeSlot,
  opened: FeederProgramTimeSlot,
  present: FeederProgramTimeSlot,
): FeederProgramTimeSlot {
  const isTouched = (key: string) => !sameValue(wanted[key as keyof typeof wanted], opened[key as keyof typeof opened])
  const touched = Object.fromEntries(Object.entries(wanted).filter(([key]) => isTouched(key)))
  return { ...present, ...touched, ...startOf(sameValue(startOf(wanted), startOf(opened)) ? present : wanted) }
}
