import { BehaviorSubject, filter, skip } from 'rxjs'
import { ConnectivityUseCase } from '../../../cloud/connectivity_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Poller } from '../../../kernel/poller'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { getRetryPauseMs } from '../../../utils/retry_pause'
import { waitForResultOrTimeout } from '../../../utils/wait_for_result_or_timeout'
import { type ChangedDeviceDetails, DeviceDetailsChangeUseCase } from '../device_details_change_use_case'
import {
  createQueuedChangeKey,
  type QueuedDeviceDetailsChange,
  type QueuedSettingsChange,
  QueuedSettingsChangesDbProvider,
} from './queued_settings_changes_db_provider'
import { resolveIncompatibleSettings } from './setting_options'
import { combineDeviceWithSettings, type DeviceToConfigure } from './settings'
import {
  type DeviceSettingKey,
  getDefinedSettingKeys,
  isChangeUnsafeToRepeat,
  type SettingsModel,
} from './settings_model'
import { settingsNotSavedTexts as texts } from './settings_not_saved_texts'
import { SettingsUseCase } from './settings_use_case'

interface ChangeResult {
  /** The IDs of the devices that refused the change. */
  readonly refused: readonly string[]
  /** Whether the change is still being sent in the background, because there is no connection or it took too long. */
  readonly isWaiting: boolean
}

/**
 * The pauses grow slowly, so that a change is sent soon after a short outage: the next retry follows after about a
 * quarter of the time that has passed.
 */
const retryPauses = { firstMs: 10_000, longestMs: 120_000, growth: 1.25 }
/** How long the user waits for a change before it continues in the background. */
const foregroundMs = 8000
const flushTimeoutMs = 5000

/**
 * Sends changes of device settings to the server, and changes of other device data, such as name and location. A change
 * that can also be sent later stays stored on the phone until the server has it.
 */
export class SettingsChangeQueue {
  static readonly provided = provideWhileSignedIn(
    get =>
      new SettingsChangeQueue(
        get(SettingsUseCase),
        get(DeviceDetailsChangeUseCase),
        get(QueuedSettingsChangesDbProvider),
        get(ConnectivityUseCase),
        get(Feedback),
        get(AppLifeCycle),
      ),
  )

  readonly #pending = new BehaviorSubject<readonly QueuedSettingsChange[]>([])
  readonly #isStored = new BehaviorSubject(true)
  readonly #opened = new DisposableResources()
  /**
   * Resolves when the last queued task has ended. Changes are sent one after the other, since a later change may
   * concern the same settings.
   */
  #lastTurn: Promise<unknown>
  #failedRetries = 0
  readonly #retries = new Poller(
    () => getRetryPauseMs(this.#failedRetries, retryPauses),
    async () => {
      if (this.connection.hasNetwork) await this.#sendBackgroundChanges()
      const isDone = this.#inBackground.length === 0
      this.#failedRetries = isDone ? 0 : this.#failedRetries + 1
      return isDone ? 'done' : 'again'
    },
  )

  constructor(
    private readonly settings: Pick<SettingsUseCase, 'change' | 'getCached' | 'load'>,
    private readonly records: Pick<
      DeviceDetailsChangeUseCase,
      'saveAll' | 'saveUnlessChanged' | 'getShown' | 'setOverrides'
    >,
    private readonly store: QueuedSettingsChangesDbProvider,
    private readonly connection: Pick<ConnectivityUseCase, 'online' | 'hasNetwork'>,
    private readonly feedback: Pick<Feedback, 'showMessage'>,
    lifeCycle: Pick<AppLifeCycle, 'state'>,
  ) {
    this.#opened.add(this.#pending.subscribe(() => this.#overrideRecords()))
    this.#lastTurn = this.#restore()
    this.#opened.add(this.#retries)
    this.#opened.add(connection.online.subscribe(isOnline => void (isOnline && this.#sendBackgroundChanges())))
    const returns = lifeCycle.state.pipe(
      skip(1),
      filter(state => state === 'resumed'),
    )
    this.#opened.add(returns.subscribe(() => this.#retryNow()))
  }

  /** The changes that the server doesn't have yet, oldest first. */
  get pending(): ObservableValue<readonly QueuedSettingsChange[]> {
    return this.#pending
  }

  /**
   * Whether pending changes are stored on the phone. If they aren't, for example because the phone's storage is full,
   * they are lost when the app closes.
   */
  get isStored(): ObservableValue<boolean> {
    return this.#isStored
  }

  /**
   * Changes a device's settings. Resolves when the server has the change, or when the app continues to send it in the
   * background. Rejects if the server refuses the change. With `canWait: false`, the change is never sent later: if it
   * can't be sent now, the method rejects. That's the default for one-time actions, such as formatting the memory card.
   */
  save(
    device: DeviceToConfigure,
    change: SettingsModel,
    { canWait = !isChangeUnsafeToRepeat(change) } = {},
  ): Promise<ChangeResult> {
    return this.#add({ devices: [device], change, isCopy: false }, canWait)
  }

  /**
   * Like `save`, but for several devices. Resolves even if some of them refuse the change: the result contains their
   * IDs.
   */
  copy(devices: readonly DeviceToConfigure[], change: SettingsModel): Promise<ChangeResult> {
    return this.#add({ devices, change, isCopy: true }, !isChangeUnsafeToRepeat(change))
  }

  /** Changes a device's details, such as its name or location. Resolves and rejects like `save`. */
  async saveRecord(device: DeviceToConfigure, change: ChangedDeviceDetails): Promise<ChangeResult> {
    const result = await this.copyRecord([device], change)
    if (result.refused.length > 0) throw new AppFailure('refused', 'The server refused to change a device record')
    return result
  }

  /**
   * Like `saveRecord`, but for several devices. Resolves even if some of them refuse the change: the result contains
   * their IDs.
   */
  copyRecord(devices: readonly DeviceToConfigure[], change: ChangedDeviceDetails): Promise<ChangeResult> {
    const recordChanges = this.#pending.value.filter(({ record }) => record)
    const seenOf = (id: string) => [
      this.records.getShown(id),
      ...recordChanges.flatMap(({ record }) => (record?.seen[id] ? [record.change, ...record.seen[id]] : [])),
    ]
    const seen = Object.fromEntries(devices.map(({ id }) => [id, seenOf(id)]))
    return this.#add({ devices, change: {}, record: { change, seen }, isCopy: devices.length > 1 }, true)
  }

  /** Changes of a device's own data, such as its name, that are still being sent in the background. */
  unsentRecordChange(id: string): ChangedDeviceDetails {
    return combineRecordChanges(id, this.#inBackground)
  }

  /** Like `unsentRecordChange`, but includes changes that the user is still waiting for. */
  pendingRecordChange(id: string): ChangedDeviceDetails {
    return combineRecordChanges(id, this.#pending.value)
  }

  /** Tries once more to send the pending changes, for a few seconds at most. Call this before signing out. */
  async flush(): Promise<void> {
    if (this.#pending.value.length > 0) await waitForResultOrTimeout(this.#sendBackgroundChanges(), flushTimeoutMs)
  }

  /**
   * Returns a device's settings with its pending changes applied. `unsent` are the changed settings that are still
   * being sent in the background.
   */
  withPendingChanges(
    device: DeviceToConfigure,
    settings: SettingsModel,
  ): { settings: SettingsModel; unsent: readonly DeviceSettingKey[] } {
    const unsent = this.#pendingFor(device).filter(({ isInBackground }) => isInBackground)
    return {
      settings: this.#settingsAfterEachChange(device, settings).at(-1) ?? settings,
      unsent: unsent.flatMap(({ change }) => getDefinedSettingKeys(change)),
    }
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /**
   * The pending changes of a device. Leaves out one-time actions, such as formatting the memory card, which aren't
   * shown until the server has them.
   */
  #pendingFor({ id }: DeviceToConfigure): readonly QueuedSettingsChange[] {
    return this.#pending.value.filter(
      ({ change, devices }) => !isChangeUnsafeToRepeat(change) && devices.some(device => device.id === id),
    )
  }

  /**
   * Returns the device's current settings, then its settings after the first pending change, after the second one, and
   * so on.
   */
  #settingsAfterEachChange(device: DeviceToConfigure, settings: SettingsModel): readonly SettingsModel[] {
    const steps = [settings]
    let latest = settings
    for (const { change } of this.#pendingFor(device)) {
      latest = { ...latest, ...resolveIncompatibleSettings(change, combineDeviceWithSettings(device, latest)) }
      steps.push(latest)
    }
    return steps
  }

  /**
   * The values that the app may have shown when the user made the change, by device ID. If the server has different
   * values later, somebody else has changed them.
   */
  #seenValues(devices: readonly DeviceToConfigure[], change: SettingsModel): QueuedSettingsChange['seen'] {
    const members = getDefinedSettingKeys(change)
    const partOf = (settings: SettingsModel) => Object.fromEntries(members.map(member => [member, settings[member]]))
    const seen = devices.flatMap(device => {
      const cached = this.settings.getCached(device.id)
      return cached ? [[device.id, this.#settingsAfterEachChange(device, cached.settings).map(partOf)] as const] : []
    })
    return Object.fromEntries(seen)
  }

  get #inBackground(): readonly QueuedSettingsChange[] {
    return this.#pending.value.filter(({ isInBackground }) => isInBackground)
  }

  #overrideRecords(): void {
    const ids = new Set(
      this.#inBackground.flatMap(({ record, devices }) => (record ? devices.map(({ id }) => id) : [])),
    )
    this.records.setOverrides(new Map([...ids].map(id => [id, this.unsentRecordChange(id)])))
  }

  async #restore(): Promise<void> {
    const stored = await this.store.getAll().catch(error => {
      AppLogger.e('Failed to read the stored changes of settings', error)
      return []
    })
    if (stored.length > 0) this.#pending.next([...stored, ...this.#pending.value])
  }

  #add(
    input: Pick<QueuedSettingsChange, 'devices' | 'change' | 'record' | 'isCopy'>,
    canWait: boolean,
  ): Promise<ChangeResult> {
    const devices = input.devices.map(({ id, name, model, firmware }) => ({ id, name, model, firmware }))
    const seen = input.record ? undefined : this.#seenValues(devices, input.change)
    const added: QueuedSettingsChange = {
      ...input,
      devices,
      seen,
      key: createQueuedChangeKey(),
      isInBackground: false,
      sentAtMs: undefined,
    }
    this.#pending.next([...this.#pending.value, added])
    if (canWait) this.#store(added)
    const targets = new Set(targetsOf(added))
    const hasSameTarget = (other: QueuedSettingsChange) => targetsOf(other).some(target => targets.has(target))
    const result = this.#enqueue(async () => {
      if (await this.#sendInOrder(this.#inBackground.filter(each => each.key < added.key && hasSameTarget(each)))) {
        return this.#send(added, canWait)
      }
      if (canWait) return this.#continueInBackground(added)
      this.#remove(added)
      throw new AppFailure('unreachable', 'An earlier change of the device couldn’t be sent')
    })
    return canWait ? this.#withTimeout(added, result) : result
  }

  /** Stops waiting for a slow change, which then continues in the background. */
  async #withTimeout(change: QueuedSettingsChange, result: Promise<ChangeResult>): Promise<ChangeResult> {
    let timer: ReturnType<typeof setTimeout> | undefined
    const late = new Promise<'late'>(resolve => {
      timer = setTimeout(() => resolve('late'), foregroundMs)
    })
    const settled = await Promise.race([result, late]).finally(() => clearTimeout(timer))
    if (settled !== 'late') return settled
    this.#update({ ...change, isInBackground: true })
    void this.#settle(change, result)
    return { refused: [], isWaiting: true }
  }

  /** Retries when the user returns to the app, who may close it again before a long pause is over. */
  #retryNow(): void {
    this.#failedRetries = 0
    this.#retries.dispose()
    this.#retries.start('now')
  }

  #sendBackgroundChanges(): Promise<unknown> {
    return this.#enqueue(() => this.#sendInOrder(this.#inBackground))
  }

  /**
   * Sends the changes one after the other. If a change can't be sent now, later changes of the same devices have to
   * wait. Resolves to true if no change has to be sent again.
   */
  async #sendInOrder(changes: readonly QueuedSettingsChange[]): Promise<boolean> {
    const blocked = new Set<string>()
    for (const change of changes) {
      const targets = targetsOf(change)
      const isBlocked = targets.some(target => blocked.has(target))
      if (isBlocked || !(await this.#settle(change))) for (const target of targets) blocked.add(target)
    }
    return blocked.size === 0
  }

  /**
   * Sends a change in the background, or waits for its `result` if the change is being sent already. Shows a message
   * if the server refuses the change. Resolves to false if the change has to be sent again.
   */
  async #settle(change: QueuedSettingsChange, result = this.#send(change, true)): Promise<boolean> {
    const reportRefusal = (ids: readonly string[]) => {
      const names = change.devices.filter(({ id }) => ids.includes(id)).map(({ name }) => name)
      if (names.length > 0 && !this.#opened.isClosed)
        this.feedback.showMessage(texts.notSaved(names), { type: 'error' })
    }
    try {
      const { refused, isWaiting } = await result
      reportRefusal(refused)
      return !isWaiting
    } catch (error) {
      if (AppFailure.from(error).kind !== 'cancelled') reportRefusal(change.devices.map(({ id }) => id))
      return true
    }
  }

  async #send(change: QueuedSettingsChange, canWait: boolean): Promise<ChangeResult> {
    // While this change was waiting for its turn, another attempt may have sent it already.
    if (!this.#pending.value.some(({ key }) => key === change.key)) return { refused: [], isWaiting: false }
    if (change.isInBackground && (await this.store.wasSentByOtherWindow(change.key).catch(() => false))) {
      await this.#loadCurrentSettings(change)
      this.#remove(change)
      return { refused: [], isWaiting: false }
    }
    let { sentAtMs } = change
    let isSent = false
    try {
      const onSend = (nowMs: number) => {
        sentAtMs = nowMs
        isSent = true
        if (canWait) this.#store({ ...change, sentAtMs })
      }
      const refused = change.record
        ? await this.#sendRecordChange(change, change.record)
        : // The user has just made this change, so it overwrites changes by others.
          await this.settings.change(change.isInBackground ? change : { ...change, seen: undefined }, onSend)
      this.#remove(change)
      return { refused, isWaiting: false }
    } catch (error) {
      const failure = AppFailure.from(error)
      // Signing out has aborted the request. Keep the stored change: the code for signing out decides whether the
      // user's data is deleted.
      if (failure.kind === 'cancelled') throw failure
      if (canWait && !isFinal(failure)) {
        // Whether the request was sent, but the server certainly hasn't applied the change.
        const isMissing = isSent && failure.kind !== 'unclear'
        return this.#continueInBackground({ ...change, sentAtMs: isMissing ? undefined : sentAtMs })
      }
      this.#remove(change)
      throw failure
    }
  }

  /** Reloads settings that this window shows, after another window has changed them. */
  async #loadCurrentSettings({ devices, record }: QueuedSettingsChange): Promise<void> {
    const shown = record ? [] : devices.filter(({ id }) => this.settings.getCached(id))
    await Promise.allSettled(shown.map(device => this.settings.load(device)))
  }

  #sendRecordChange(
    { devices, key, isInBackground }: QueuedSettingsChange,
    { change, seen }: QueuedDeviceDetailsChange,
  ): Promise<readonly string[]> {
    const ids = devices.map(({ id }) => id)
    // The key can lie in the future if the phone's clock was set back.
    const madeAtMs = Math.min(Number(key), Date.now())
    return isInBackground
      ? this.records.saveUnlessChanged({ ids, change, seen, madeAtMs })
      : this.records.saveAll(ids, change, madeAtMs)
  }

  #continueInBackground(change: QueuedSettingsChange): ChangeResult {
    const waiting = { ...change, isInBackground: true }
    this.#update(waiting)
    this.#store(waiting)
    if (!this.#opened.isClosed) this.#retries.start()
    return { refused: [], isWaiting: true }
  }

  #update(change: QueuedSettingsChange): void {
    this.#pending.next(this.#pending.value.map(each => (each.key === change.key ? change : each)))
  }

  #store(change: QueuedSettingsChange): void {
    const storing = this.store.put(change).catch(error => {
      AppLogger.e('Failed to store a change of settings', error)
      return false
    })
    void storing.then(isKept => this.#isStored.next(isKept))
  }

  #remove({ key }: QueuedSettingsChange): void {
    void this.store.delete(key).catch(error => AppLogger.e('Failed to delete a stored change of settings', error))
    this.#pending.next(this.#pending.value.filter(each => each.key !== key))
  }

  #enqueue<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#lastTurn.then(work)
    this.#lastTurn = done.catch(() => {})
    return done
  }
}

const combineRecordChanges = (id: string, changes: readonly QueuedSettingsChange[]): ChangedDeviceDetails =>
  Object.assign({}, ...changes.map(({ record }) => record?.seen[id] && record.change))

/** Whether a retry would fail in the same way: the server has refused the change, or there is an error in the app. */
const isFinal = ({ kind }: AppFailure): boolean => kind === 'refused' || kind === 'unexpected'

/**
 * Returns keys for what a change modifies. Changes with the same key are sent in order. A device's settings and its
 * record (such as its name and location) have different keys, so their changes don't wait for each other.
 */
const targetsOf = ({ devices, record }: QueuedSettingsChange): readonly string[] =>
  devices.map(({ id }) => (record ? `record of ${id}` : id))
