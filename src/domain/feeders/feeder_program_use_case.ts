import { type Observable, Subject } from 'rxjs'
import * as z from 'zod/mini'
import * as apiCalls from '../../cloud/api_calls/feeder_programs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { OptimisticList } from '../../kernel/optimistic_list'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import { FeederProgramModel, type FeederProgramTimeSlot, getFeedingStart } from '../../models/feeders/feeder_program'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { isDeepEqual } from '../../utils/is_deep_equal'

type Programs = readonly FeederProgramModel[]

/** The programs as last loaded, so that they can be shown if the app starts without a connection. */
const cachedPrograms = defineUserPreference(
  'feeder_programs',
  z.optional(z.readonly(z.array(FeederProgramModel))),
  undefined,
)

/**
 * The user's feeding programs, for all feeders. A change is shown as soon as the server has accepted it. Then the list
 * is reloaded, since it contains data that only the server knows, such as the ID of a new feeding time.
 */
export class FeederProgramUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new FeederProgramUseCase(get(CloudProvider), get(PreferenceStore)),
  )

  readonly #list = new OptimisticList<FeederProgramModel>(({ id }) => String(id), isDeepEqual)
  readonly #changes = new Subject<void>()
  readonly #disposables = new DisposableResources()
  /** Resolves when the last search for duplicates has ended. Two at once would delete each other's program. */
  #cleanup = Promise.resolve()
  /** Updates `programs`. */
  readonly request = new ServerData<void>(signal => this.#load(signal), {
    freshForMs: 60_000,
    onError: error => AppLogger.e('FeederProgramUseCase: Failed to load feederPrograms', error),
  })

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send' | 'sendTogether'>,
    preferences: PreferenceStore,
  ) {
    const cached = preferences.of(cachedPrograms).value
    if (cached) this.#list.setCached(cached)
    this.#disposables.add(this.request)
    this.#disposables.add(
      this.#list.records.subscribe(programs => {
        if (programs && programs !== cached) preferences.set(cachedPrograms, programs)
      }),
    )
  }

  /** The user's feeding programs, with the user's changes. Undefined while they are unknown. */
  get programs(): ObservableValue<Programs | undefined> {
    return this.#list.records
  }

  /** Emits when this phone has changed a program, so the calendars have to be reloaded. */
  get changes(): Observable<void> {
    return this.#changes
  }

  /**
   * Creates a feeding program. To retry after an unknown outcome, pass as `before` the programs that existed before
   * the first attempt. If that attempt did create the program, this method updates it, since a duplicate would feed
   * twice.
   */
  async createProgram(
    name: string,
    timeSlots: readonly FeederProgramTimeSlot[],
    feederIds: readonly number[],
    before?: Programs,
  ): Promise<FeederProgramModel> {
    const existing = before ?? this.programs.value ?? (await this.#fetchPrograms())
    const earlier = before && apiCalls.findNewlyCreatedFeederProgram(await this.#fetchPrograms(), name, before)
    if (earlier) {
      await this.#updateEarlierAttempt(earlier.id, earlier.timeSlots[0], timeSlots[0])
      this.#removeDuplicates(earlier, existing)
      return earlier
    }
    const created = await this.cloud.send(apiCalls.createFeederProgram({ name, timeSlots, feederIds }, existing))
    if (created) this.#list.add(created, existing.length)
    const listed = this.#reloadAfterChange()
    if (!created) await listed
    const program = created ?? apiCalls.findNewlyCreatedFeederProgram(this.programs.value ?? [], name, existing)
    if (!program) throw new AppFailure('unclear', 'The new program isn’t in the list')
    void listed.then(() => this.#removeDuplicates(program, existing))
    return program
  }

  /** Creates a program with the same feeding times. No feeder is assigned to it. */
  duplicateProgram({ timeSlots }: FeederProgramModel, name: string): Promise<FeederProgramModel> {
    return this.createProgram(name, timeSlots.map(withoutId), [])
  }

  async renameProgram(programId: number, name: string): Promise<void> {
    await this.cloud.send(apiCalls.renameFeederProgram(programId, name))
    this.#change(programId, () => ({ name }))
  }

  async deleteProgram(programId: number): Promise<void> {
    try {
      await this.cloud.send(apiCalls.deleteFeederProgram(programId))
    } catch (error) {
      if (!AppFailure.from(error).isRefused) throw error
      // Ignore the error if the program is gone: another phone or an earlier request may have deleted it.
      if ((await this.#fetchPrograms()).some(({ id }) => id === programId)) throw error
    }
    this.#list.remove(String(programId))
    void this.#reloadAfterChange()
  }

  async setProgramActive(feederId: number, programId: number, isActive: boolean): Promise<void> {
    await this.cloud.send(apiCalls.activateFeederProgram(feederId, programId, isActive))
    const isAssigned = this.#list.find(String(programId))?.feeders.some(feeder => feeder.feederId === feederId)
    if (!isAssigned) return this.#reloadAfterChange()
    this.#change(programId, ({ feeders }) => ({
      feeders: feeders.map(feeder => (feeder.feederId === feederId ? { ...feeder, isActive } : feeder)),
    }))
  }

  /**
   * Assigns a program to a feeder. Resolves after the list of programs is reloaded, since the server chooses the
   * color in which the feeder's calendar shows the program.
   */
  async assignProgram(feederId: number, programId: number): Promise<void> {
    await this.cloud.send(apiCalls.assignFeederProgram(feederId, programId))
    await this.#reloadAfterChange()
  }

  async unassignProgram(feederId: number, programId: number): Promise<void> {
    await this.cloud.send(apiCalls.deleteDeviceFeederProgram(feederId, programId))
    this.#change(programId, ({ feeders }) => ({ feeders: feeders.filter(feeder => feeder.feederId !== feederId) }))
  }

  /**
   * Adds a feeding time. Resolves after the list is reloaded. If earlier attempts had an unknown outcome, pass the
   * feeding times of these attempts as `tried`. If the server has saved one of them, the saved feeding time is
   * changed to `slot`. Otherwise, the feeder would feed at both times.
   */
  async addTimeSlot(
    program: FeederProgramModel,
    slot: FeederProgramTimeSlot,
    tried: readonly FeederProgramTimeSlot[] = [],
  ): Promise<void> {
    if (tried.length > 0) {
      const added = apiCalls.findNewlyAddedTimeSlots(await this.#fetchPrograms(), tried, program)
      if (added.length > 0) {
        await this.#updateEarlierAttempt(program.id, added[0], slot)
        return this.#removeDuplicateTimeSlots(program.id, added)
      }
    }
    const previous = this.#list.find(String(program.id)) ?? program
    await this.cloud.send(apiCalls.addTimeSlot(previous, withoutId(slot)))
    await this.#reloadAfterChange()
    const added = apiCalls.findNewlyAddedTimeSlots(this.programs.value ?? [], [slot], previous)
    await this.#removeDuplicateTimeSlots(program.id, added)
  }

  /**
   * Changes a feeding time. `opened` is the feeding time before the user's changes. Fields that the user didn't change
   * keep the server's current value, which another phone may have changed.
   */
  async updateTimeSlot(programId: number, slot: FeederProgramTimeSlot, opened?: FeederProgramTimeSlot): Promise<void> {
    const { id = '' } = slot
    const save = (changed: FeederProgramTimeSlot) => apiCalls.updateTimeSlot(programId, id, changed)
    const changes = opened ? getChangedFields(slot, opened) : slot
    const saved = await this.cloud.sendTogether(save(slot).path, async send => {
      const program = (await send(apiCalls.getFeederPrograms())).find(each => each.id === programId)
      const current = program?.timeSlots.find(each => each.id === id) ?? slot
      const merged = { ...current, ...changes }
      await send(save(merged))
      return merged
    })
    this.#changeSlot(programId, id, () => saved)
  }

  async enableTimeSlot(programId: number, slotId: string, isEnabled: boolean): Promise<void> {
    await this.cloud.send(apiCalls.enableTimeSlot(programId, slotId, isEnabled))
    this.#changeSlot(programId, slotId, slot => ({ ...slot, isEnabled }))
  }

  async deleteTimeSlot(programId: number, slotId: string): Promise<void> {
    await this.cloud.send(apiCalls.deleteTimeSlot(programId, slotId))
    this.#changeSlot(programId, slotId, () => undefined)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /** Loads the programs without updating the list. */
  #fetchPrograms(): Promise<Programs> {
    return this.cloud.send(apiCalls.getFeederPrograms())
  }

  /**
   * Deletes duplicates of a new program. Feeders would follow the duplicates, too, and feed twice. Duplicates are
   * created when the connection breaks before the response, since browsers then repeat the request on their own.
   */
  #removeDuplicates(created: FeederProgramModel, existing: Programs): void {
    this.#cleanup = this.#cleanup.then(async () => {
      const programs = this.programs.value ?? []
      // The user may have created the same program twice, because the first time took long. Then the other cleanup has
      // deleted this one.
      if (!programs.some(({ id }) => id === created.id)) return
      const duplicates = programs.filter(
        each => each.id !== created.id && !existing.some(({ id }) => id === each.id) && isSameProgram(each, created),
      )
      for (const { id } of duplicates) await this.#removeDuplicate(this.deleteProgram(id))
    })
  }

  async #removeDuplicateTimeSlots(programId: number, added: readonly FeederProgramTimeSlot[]): Promise<void> {
    const duplicates = added.filter((slot, at) => added.findIndex(each => isSameSlot(each, slot)) < at)
    for (const { id = '' } of duplicates) await this.#removeDuplicate(this.deleteTimeSlot(programId, id))
  }

  #removeDuplicate(deletion: Promise<void>): Promise<void> {
    return deletion.catch(error => AppLogger.d(`Failed to delete a duplicate: ${error}`))
  }

  /**
   * Updates a feeding time that the server has added although the request seemed to fail. This is only necessary if
   * the user has changed their choices since then.
   */
  async #updateEarlierAttempt(
    programId: number,
    earlier: FeederProgramTimeSlot | undefined,
    chosen?: FeederProgramTimeSlot,
  ) {
    if (earlier?.id && chosen && !isDeepEqual(withoutId(earlier), withoutId(chosen))) {
      await this.cloud.send(apiCalls.updateTimeSlot(programId, earlier.id, { ...chosen, id: earlier.id }))
    }
    await this.#reloadAfterChange()
  }

  #change(programId: number, change: (program: FeederProgramModel) => Partial<FeederProgramModel>): void {
    this.#list.change(String(programId), change)
    void this.#reloadAfterChange()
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

  async #reloadAfterChange(): Promise<void> {
    this.#changes.next()
    await this.request.reload()
  }

  async #load(signal: AbortSignal): Promise<void> {
    const response = this.#list.startRequest()
    const programs = await this.cloud.send(apiCalls.getFeederPrograms(), { signal })
    signal.throwIfAborted()
    response.replaceAll(programs)
  }
}

/** Removes the ID, which only the server assigns, to send a new feeding time or to compare it with existing ones. */
const withoutId = (slot: FeederProgramTimeSlot): FeederProgramTimeSlot => ({ ...slot, id: undefined })

const isSameSlot = (one: FeederProgramTimeSlot, other: FeederProgramTimeSlot): boolean =>
  isDeepEqual(withoutId(one), withoutId(other))

/** Whether two programs of the same user are equal. */
const isSameProgram = (one: FeederProgramModel, other: FeederProgramModel): boolean =>
  one.name === other.name &&
  isDeepEqual(one.timeSlots.map(withoutId), other.timeSlots.map(withoutId)) &&
  isDeepEqual(
    one.feeders.map(({ feederId, foreignUserId }) => [feederId, foreignUserId]),
    other.feeders.map(({ feederId, foreignUserId }) => [feederId, foreignUserId]),
  )

/**
 * Returns the fields that the user has changed. The start counts as one field: hours from one version and minutes from
 * another would give a time that nobody has chosen.
 */
function getChangedFields(
  edited: FeederProgramTimeSlot,
  opened: FeederProgramTimeSlot,
): Partial<FeederProgramTimeSlot> {
  const isChanged = (key: string) =>
    !isDeepEqual(edited[key as keyof typeof edited], opened[key as keyof typeof opened])
  const isStartChanged = !isDeepEqual(getFeedingStart(edited), getFeedingStart(opened))
  const changed = Object.fromEntries(Object.entries(edited).filter(([key]) => isChanged(key)))
  return { ...changed, ...(isStartChanged && getFeedingStart(edited)) }
}
