import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Disposables } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Poller } from '../../../kernel/poller'
import { inHome } from '../../../kernel/scope'
import type { Value } from '../../../kernel/state'
import { Network } from '../../../platform/network'
import { withPatience } from '../../../utils/with_patience'
import { DeviceRecordUseCase, type RecordChange } from '../device_record_use_case'
import { withConsequences } from './setting_choices'
import { type SetDevice, settingDevice } from './settings'
import { SettingsChangesDbProvider, type WaitingChange, type WaitingRecordChange } from './settings_changes_db_provider'
import { settingsChangesTexts as texts } from './settings_changes_texts'
import { changedMembers, isOnceOnly, type SettingsMember, type SettingsModel } from './settings_model'
import { SettingsUseCase } from './settings_use_case'

/** What has become of a change, when its user may go on. */
interface ChangeResult {
  /** The ids of the devices that don't have it. */
  readonly refused: readonly string[]
  /** The line was too bad. It goes out by itself. */
  readonly isWaiting: boolean
}

const tryAgainEveryMs = 10_000
/** Nobody looks at a ring for longer than that. */
const patienceMs = 8000
const hurryMs = 5000

/**
 * The one road for settings from the phone to the cloud, for the settings page as for whatever sets up a device; and for
 * what stands on the device's record, such as its name and place. A change is no more than what the user has changed, and
 * is kept on the phone until the cloud has it, also when the app closes.
 */
export class SettingsChanges {
  static readonly provided = inHome(
    get =>
      new SettingsChanges(
        get(SettingsUseCase),
        get(DeviceRecordUseCase),
        get(SettingsChangesDbProvider),
        get(Network).isUp,
        get(Feedback),
      ),
  )

  readonly #waiting = new BehaviorSubject<readonly WaitingChange[]>([])
  readonly #isKept = new BehaviorSubject(true)
  readonly #opened = new Disposables()
  /** Changes go one after the other: a later one may change the same. */
  #last: Promise<unknown>
  readonly #again = new Poller(tryAgainEveryMs, async () => {
    if (this.isUp.value) await this.#tryLeft()
    return this.#left.length > 0 ? 'again' : 'done'
  })

  constructor(
    private readonly settings: Pick<SettingsUseCase, 'change' | 'atHand'>,
    private readonly records: Pick<DeviceRecordUseCase, 'saveAll' | 'saveLate' | 'known' | 'hold'>,
    private readonly store: SettingsChangesDbProvider,
    private readonly isUp: Value<boolean>,
    private readonly feedback: Pick<Feedback, 'showMessage'>,
  ) {
    this.#opened.add(this.#waiting.subscribe(() => this.#holdRecords()))
    this.#last = this.#restore()
    this.#opened.add(this.#again)
    this.#opened.add(isUp.subscribe(isThere => void (isThere && this.#tryLeft())))
  }

  /** What the cloud doesn't have yet, in the order in which it was changed. */
  get waiting(): Value<readonly WaitingChange[]> {
    return this.#waiting
  }

  /** A full phone keeps nothing: what waits is lost when the app closes. */
  get isKept(): Value<boolean> {
    return this.#isKept
  }

  /**
   * Ends when the cloud has the change, or when it has to wait for a better line. Fails when it is refused. With
   * `canWait` off it fails as well when it can't be brought to the cloud now; so does what a device does only once.
   */
  save(device: SetDevice, change: SettingsModel, { canWait = !isOnceOnly(change) } = {}): Promise<ChangeResult> {
    return this.#make({ devices: [device], change, isCopy: false }, canWait)
  }

  /** The same for several devices, of which some may refuse. */
  copy(devices: readonly SetDevice[], change: SettingsModel): Promise<ChangeResult> {
    return this.#make({ devices, change, isCopy: true }, !isOnceOnly(change))
  }

  /** Writes on a device's record. Ends as `save` does. */
  async saveRecord(device: SetDevice, change: RecordChange): Promise<ChangeResult> {
    const result = await this.copyRecord([device], change)
    if (result.refused.length > 0) throw new AppFailure('refused', 'A change of a device’s record was refused')
    return result
  }

  /** The same for several devices, of which some may refuse. */
  copyRecord(devices: readonly SetDevice[], change: RecordChange): Promise<ChangeResult> {
    const written = this.#waiting.value.filter(({ record }) => record)
    const seenOf = (id: string) => [
      this.records.known(id),
      ...written.flatMap(({ record }) => (record?.seen[id] ? [record.change, ...record.seen[id]] : [])),
    ]
    const seen = Object.fromEntries(devices.map(({ id }) => [id, seenOf(id)]))
    return this.#make({ devices, change: {}, record: { change, seen }, isCopy: devices.length > 1 }, true)
  }

  /** What waits for a better line to be written on a device's record. */
  unsentOnRecord(id: string): RecordChange {
    return Object.assign({}, ...this.#left.map(({ record }) => record?.seen[id] && record.change))
  }

  /** Tries once more, for who is about to log out and won't wait for long. */
  async hurry(): Promise<void> {
    if (this.#waiting.value.length > 0) await withPatience(this.#tryLeft(), hurryMs)
  }

  /** A device's settings with what the cloud doesn't have yet, and which of them wait for a better line. */
  layOn(device: SetDevice, settings: SettingsModel): { settings: SettingsModel; unsent: readonly SettingsMember[] } {
    const unsent = this.#waitingFor(device).filter(({ isLeft }) => isLeft)
    return {
      settings: this.#stepsOf(device, settings).at(-1) ?? settings,
      unsent: unsent.flatMap(({ change }) => changedMembers(change)),
    }
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** What a device does once is only said when the cloud has it. */
  #waitingFor({ id }: SetDevice): readonly WaitingChange[] {
    return this.#waiting.value.filter(
      ({ change, devices }) => !isOnceOnly(change) && devices.some(device => device.id === id),
    )
  }

  /** A device's settings, and how they are after each change that waits. */
  #stepsOf(device: SetDevice, settings: SettingsModel): readonly SettingsModel[] {
    const steps = [settings]
    let laid = settings
    for (const { change } of this.#waitingFor(device)) {
      laid = { ...laid, ...withConsequences(change, settingDevice(device, laid)) }
      steps.push(laid)
    }
    return steps
  }

  /** What the user may have seen of what they change. */
  #seenOf(devices: readonly SetDevice[], change: SettingsModel): WaitingChange['seen'] {
    const members = changedMembers(change)
    const partOf = (settings: SettingsModel) => Object.fromEntries(members.map(member => [member, settings[member]]))
    const seen = devices.flatMap(device => {
      const known = this.settings.atHand(device.id)
      return known ? [[device.id, this.#stepsOf(device, known.settings).map(partOf)] as const] : []
    })
    return Object.fromEntries(seen)
  }

  /** Those that nobody waits for any more. */
  get #left(): readonly WaitingChange[] {
    return this.#waiting.value.filter(({ isLeft }) => isLeft)
  }

  #holdRecords(): void {
    const ids = new Set(this.#left.flatMap(({ record, devices }) => (record ? devices.map(({ id }) => id) : [])))
    this.records.hold(new Map([...ids].map(id => [id, this.unsentOnRecord(id)])))
  }

  async #restore(): Promise<void> {
    const kept = await this.store.getAll().catch(error => {
      AppLogger.e('What was changed before can not be read', error)
      return []
    })
    if (kept.length > 0) this.#waiting.next([...kept, ...this.#waiting.value])
  }

  #make(
    about: Pick<WaitingChange, 'devices' | 'change' | 'record' | 'isCopy'>,
    canWait: boolean,
  ): Promise<ChangeResult> {
    const devices = about.devices.map(({ id, name, model, firmware }) => ({ id, name, model, firmware }))
    const seen = about.record ? undefined : this.#seenOf(devices, about.change)
    const made: WaitingChange = { ...about, devices, seen, key: newKey(), isLeft: false, sentAtMs: undefined }
    this.#waiting.next([...this.#waiting.value, made])
    if (canWait) this.#keep(made)
    const places = new Set(placesOf(made))
    const isOnSame = (other: WaitingChange) => placesOf(other).some(place => places.has(place))
    const ended = this.#inTurn(async () => {
      if (await this.#tryEach(this.#left.filter(each => each.key < made.key && isOnSame(each)))) {
        return this.#try(made, canWait)
      }
      if (canWait) return this.#leave(made)
      this.#forget(made)
      throw new AppFailure('unreachable', 'What was changed on the device before has to go first')
    })
    return canWait ? this.#unlessLate(made, ended) : ended
  }

  /** The work goes on, and its maker needn't wait for it any more. */
  async #unlessLate(change: WaitingChange, ended: Promise<ChangeResult>): Promise<ChangeResult> {
    let timer: ReturnType<typeof setTimeout> | undefined
    const late = new Promise<'late'>(resolve => {
      timer = setTimeout(() => resolve('late'), patienceMs)
    })
    const first = await Promise.race([ended, late]).finally(() => clearTimeout(timer))
    if (first !== 'late') return first
    this.#update({ ...change, isLeft: true })
    void this.#isSettled(change, ended)
    return { refused: [], isWaiting: true }
  }

  #tryLeft(): Promise<unknown> {
    return this.#inTurn(() => this.#tryEach(this.#left))
  }

  /** Says whether all are settled. What was changed on a device later waits for what was changed before. */
  async #tryEach(changes: readonly WaitingChange[]): Promise<boolean> {
    const held = new Set<string>()
    for (const change of changes) {
      const places = placesOf(change)
      const isHeld = places.some(place => held.has(place))
      if (isHeld || !(await this.#isSettled(change))) for (const place of places) held.add(place)
    }
    return held.size === 0
  }

  /** Whoever made the change has gone on, and has to hear when it is refused after all. */
  async #isSettled(change: WaitingChange, ended = this.#try(change, true)): Promise<boolean> {
    const tell = (ids: readonly string[]) => {
      const names = change.devices.filter(({ id }) => ids.includes(id)).map(({ name }) => name)
      if (names.length > 0 && !this.#opened.isClosed)
        this.feedback.showMessage(texts.notSaved(names), { type: 'error' })
    }
    try {
      const { refused, isWaiting } = await ended
      tell(refused)
      return !isWaiting
    } catch (error) {
      if (AppFailure.from(error).kind !== 'cancelled') tell(change.devices.map(({ id }) => id))
      return true
    }
  }

  async #try(change: WaitingChange, canWait: boolean): Promise<ChangeResult> {
    // Another turn may have settled it.
    if (!this.#waiting.value.some(({ key }) => key === change.key)) return { refused: [], isWaiting: false }
    let { sentAtMs } = change
    let isSent = false
    try {
      const onSend = (nowMs: number) => {
        sentAtMs = nowMs
        isSent = true
        if (canWait) this.#keep({ ...change, sentAtMs })
      }
      const refused = change.record
        ? await this.#write(change, change.record)
        : // What the user has just changed counts, whatever was there.
          await this.settings.change(change.isLeft ? change : { ...change, seen: undefined }, onSend)
      this.#forget(change)
      return { refused, isWaiting: false }
    } catch (error) {
      const failure = AppFailure.from(error)
      // When the user leaves, what is stored of them goes or stays as a whole.
      if (failure.kind === 'cancelled') throw failure
      if (canWait && !isFinal(failure)) {
        // The cloud was asked, and doesn't have it.
        const isMissing = isSent && failure.kind !== 'unclear'
        return this.#leave({ ...change, sentAtMs: isMissing ? undefined : sentAtMs })
      }
      this.#forget(change)
      throw failure
    }
  }

  #write({ devices, key, isLeft }: WaitingChange, { change, seen }: WaitingRecordChange): Promise<readonly string[]> {
    const ids = devices.map(({ id }) => id)
    const madeAtMs = Number(key)
    return isLeft ? this.records.saveLate({ ids, change, seen, madeAtMs }) : this.records.saveAll(ids, change, madeAtMs)
  }

  #leave(change: WaitingChange): ChangeResult {
    const left = { ...change, isLeft: true }
    this.#update(left)
    this.#keep(left)
    if (!this.#opened.isClosed) this.#again.start()
    return { refused: [], isWaiting: true }
  }

  #update(change: WaitingChange): void {
    this.#waiting.next(this.#waiting.value.map(each => (each.key === change.key ? change : each)))
  }

  #keep(change: WaitingChange): void {
    const keeping = this.store.put(change).catch(error => {
      AppLogger.e('A change of settings can not be kept', error)
      return false
    })
    void keeping.then(isKept => this.#isKept.next(isKept))
  }

  #forget({ key }: WaitingChange): void {
    void this.store.delete(key).catch(error => AppLogger.e('A change of settings can not be forgotten', error))
    this.#waiting.next(this.#waiting.value.filter(each => each.key !== key))
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#last.then(work)
    this.#last = done.catch(() => {})
    return done
  }
}

/** The cloud's own no, or a fault of ours: trying again would end in the same way. */
const isFinal = ({ kind }: AppFailure): boolean => kind === 'refused' || kind === 'unexpected'

/** Where a change goes: a device's settings and its record don't wait for each other. */
const placesOf = ({ devices, record }: WaitingChange): readonly string[] =>
  devices.map(({ id }) => (record ? `record of ${id}` : id))

let lastKey = 0

/** When it was made, so that they stay in order, also over a restart. */
function newKey(): string {
  lastKey = Math.max(Date.now(), lastKey + 1)
  return String(lastKey)
}
