import { BehaviorSubject, filter, skip } from 'rxjs'
import { ConnectivityUseCase } from '../../../cloud/connectivity_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Poller } from '../../../kernel/poller'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { UserFolder } from '../../../storage/user_folder'
import { getRetryPauseMs } from '../../../utils/retry_pause'
import { waitForResultOrTimeout } from '../../../utils/wait_for_result_or_timeout'
import { DeviceDetailsChangeUseCase } from '../device_details_change_use_case'
import {
  createQueuedChangeKey,
  type QueuedDeviceChange,
  QueuedDeviceChangesDbProvider,
} from './queued_device_changes_db_provider'
import { settingsNotSavedTexts as texts } from './settings_not_saved_texts'
import { SettingsUseCase } from './settings_use_case'

export interface DeviceChangeResult {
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

const dependenciesOf = (get: DependencyGetter) => ({
  settings: get(SettingsUseCase),
  details: get(DeviceDetailsChangeUseCase),
  storedChanges: get(QueuedDeviceChangesDbProvider),
  connection: get(ConnectivityUseCase),
  feedback: get(Feedback),
  lifeCycle: get(AppLifeCycle),
  userFolder: get(UserFolder),
})

/**
 * Sends the user's changes of devices to the server. A change that can also be sent later stays stored on the phone
 * until the server has it. `SettingsChangeQueue` and `DeviceDetailsChangeQueue` add the changes.
 */
export class DeviceChangeQueue {
  static readonly provided = provideWhileSignedIn(get => new DeviceChangeQueue(dependenciesOf(get)))

  readonly #pending = new BehaviorSubject<readonly QueuedDeviceChange[]>([])
  readonly #isStored = new BehaviorSubject(true)
  readonly #disposables = new DisposableResources()
  /**
   * Resolves when the last queued task has ended. Changes are sent one after the other, since a later change may
   * concern the same settings.
   */
  #lastTurn: Promise<unknown>
  #failedRetries = 0
  readonly #retries = new Poller(
    () => getRetryPauseMs(this.#failedRetries, retryPauses),
    async () => {
      if (this.services.connection.hasNetwork) await this.#sendBackgroundChanges()
      const isDone = this.#inBackground.length === 0
      this.#failedRetries = isDone ? 0 : this.#failedRetries + 1
      return isDone ? 'done' : 'again'
    },
  )

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#lastTurn = this.#restore()
    this.#disposables.add(this.#retries)
    this.#disposables.add(
      services.connection.online.subscribe(isOnline => void (isOnline && this.#sendBackgroundChanges())),
    )
    const returns = services.lifeCycle.state.pipe(
      skip(1),
      filter(state => state === 'resumed'),
    )
    this.#disposables.add(returns.subscribe(() => this.#retryNow()))
  }

  /** The changes that the server doesn't have yet, oldest first. */
  get pending(): ObservableValue<readonly QueuedDeviceChange[]> {
    return this.#pending
  }

  /**
   * Whether pending changes are still there after a restart. If they aren't, because the phone's storage is full or the
   * user is a guest, they are lost when the app closes.
   */
  get isStored(): ObservableValue<boolean> {
    return this.#isStored
  }

  /** Tries once more to send the pending changes, for a few seconds at most. Call this before signing out. */
  async flush(): Promise<void> {
    if (this.#pending.value.length > 0) await waitForResultOrTimeout(this.#sendBackgroundChanges(), flushTimeoutMs)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  get #inBackground(): readonly QueuedDeviceChange[] {
    return this.#pending.value.filter(({ isInBackground }) => isInBackground)
  }

  async #restore(): Promise<void> {
    const stored = await this.services.storedChanges.getAll().catch(error => {
      AppLogger.e('Failed to read the stored changes of devices', error)
      return []
    })
    if (stored.length > 0) this.#pending.next([...stored, ...this.#pending.value])
  }

  /**
   * Adds a change. Resolves when the server has it, or when the app continues to send it in the background. Rejects if
   * the server refuses the change. With `canWait: false`, the change is never sent later: if it can't be sent now, the
   * method rejects.
   */
  add(
    { devices, ...input }: Pick<QueuedDeviceChange, 'devices' | 'content' | 'isCopy'>,
    canWait: boolean,
  ): Promise<DeviceChangeResult> {
    const added: QueuedDeviceChange = {
      ...input,
      devices: devices.map(({ id, name, model, firmware }) => ({ id, name, model, firmware })),
      key: createQueuedChangeKey(),
      isInBackground: false,
    }
    this.#pending.next([...this.#pending.value, added])
    const storing = canWait && this.#store(added)
    const targets = new Set(targetsOf(added))
    const hasSameTarget = (other: QueuedDeviceChange) => targetsOf(other).some(target => targets.has(target))
    const result = this.#enqueue(async () => {
      if (await this.#sendInOrder(this.#inBackground.filter(each => each.key < added.key && hasSameTarget(each)))) {
        return this.#send(added, canWait)
      }
      if (canWait) return this.#continueInBackground(added)
      this.#remove(added)
      throw new AppFailure('unreachable', 'An earlier change of the device couldn’t be sent')
    })
    if (!canWait) return result
    const resultAfterStoring = result.then(async settled => {
      // The caller now tells the user whether the change is stored.
      if (settled.isWaiting) await storing
      return settled
    })
    return this.#withTimeout(added, resultAfterStoring)
  }

  /** Stops waiting for a slow change, which then continues in the background. */
  async #withTimeout(change: QueuedDeviceChange, result: Promise<DeviceChangeResult>): Promise<DeviceChangeResult> {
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
  async #sendInOrder(changes: readonly QueuedDeviceChange[]): Promise<boolean> {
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
  async #settle(change: QueuedDeviceChange, result = this.#send(change, true)): Promise<boolean> {
    const reportRefusal = (ids: readonly string[]) => {
      const names = change.devices.filter(({ id }) => ids.includes(id)).map(({ name }) => name)
      if (names.length > 0 && !this.#disposables.isClosed)
        this.services.feedback.showMessage(texts.notSaved(names), { type: 'error' })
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

  async #send(change: QueuedDeviceChange, canWait: boolean): Promise<DeviceChangeResult> {
    // While this change was waiting for its turn, another attempt may have sent it already.
    if (!this.#pending.value.some(({ key }) => key === change.key)) return { refused: [], isWaiting: false }
    if (
      change.isInBackground &&
      (await this.services.storedChanges.wasSentByOtherWindow(change.key).catch(() => false))
    ) {
      await this.#loadCurrentSettings(change)
      this.#remove(change)
      return { refused: [], isWaiting: false }
    }
    try {
      const refused = await this.#sendContent(change)
      this.#remove(change)
      return { refused, isWaiting: false }
    } catch (error) {
      const failure = AppFailure.from(error)
      // Signing out has aborted the request. Keep the stored change: the code for signing out decides whether the
      // user's data is deleted.
      if (failure.kind === 'cancelled') throw failure
      if (canWait && !isFinal(failure)) return this.#continueInBackground(change)
      this.#remove(change)
      throw failure
    }
  }

  /** Reloads settings that this window shows, after another window has changed them. */
  async #loadCurrentSettings({ devices, content }: QueuedDeviceChange): Promise<void> {
    const shown = content.kind === 'details' ? [] : devices.filter(({ id }) => this.services.settings.getCached(id))
    await Promise.allSettled(shown.map(device => this.services.settings.load(device)))
  }

  /** Resolves to the IDs of the devices that refused the change. */
  #sendContent(change: QueuedDeviceChange): Promise<readonly string[]> {
    const { devices, key, content, isCopy, isInBackground } = change
    if (content.kind === 'settings') {
      // If the user has just made this change, it overwrites changes by others.
      const seen = isInBackground ? content.seen : {}
      return this.services.settings.change({ devices, change: content.change, seen, isCopy })
    }
    const ids = devices.map(({ id }) => id)
    // The key can lie in the future if the phone's clock was set back.
    const madeAtMs = Math.min(Number(key), Date.now())
    return isInBackground
      ? this.services.details.saveUnlessChanged({ ids, change: content.change, seen: content.seen, madeAtMs })
      : this.services.details.saveAll(ids, content.change, madeAtMs)
  }

  #continueInBackground(change: QueuedDeviceChange): DeviceChangeResult {
    const waiting = { ...change, isInBackground: true }
    this.#update(waiting)
    void this.#store(waiting)
    if (!this.#disposables.isClosed) this.#retries.start()
    return { refused: [], isWaiting: true }
  }

  #update(change: QueuedDeviceChange): void {
    this.#pending.next(this.#pending.value.map(each => (each.key === change.key ? change : each)))
  }

  async #store(change: QueuedDeviceChange): Promise<void> {
    const isKept = await this.services.storedChanges.put(change).catch(error => {
      AppLogger.e('Failed to store a change of a device', error)
      return false
    })
    this.#isStored.next(isKept && this.services.userFolder.isRemembered)
  }

  #remove({ key }: QueuedDeviceChange): void {
    void this.services.storedChanges
      .delete(key)
      .catch(error => AppLogger.e('Failed to delete a stored change of a device', error))
    this.#pending.next(this.#pending.value.filter(each => each.key !== key))
  }

  #enqueue<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#lastTurn.then(work)
    this.#lastTurn = done.catch(() => {})
    return done
  }
}

/** Whether a retry would fail in the same way: the server has refused the change, or there is an error in the app. */
const isFinal = ({ kind }: AppFailure): boolean => kind === 'refused' || kind === 'unexpected'

/**
 * Returns keys for what a change modifies. Changes with the same key are sent in order. A device's settings and its
 * details have different keys, so their changes don't wait for each other.
 */
const targetsOf = ({ devices, content }: QueuedDeviceChange): readonly string[] =>
  devices.map(({ id }) => `${content.kind} of ${id}`)
