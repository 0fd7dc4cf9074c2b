import { BehaviorSubject, distinctUntilChanged, EMPTY, endWith, map, switchMap } from 'rxjs'
import { LocationUseCase } from '../../../../domain/location/location_use_case'
import { recordedWalkTableName } from '../../../../domain/map/unsaved_map_work'
import { DisposableResources } from '../../../../kernel/disposables'
import { type DependencyGetter, provideWhileSignedIn } from '../../../../kernel/scope'
import type { ObservableValue } from '../../../../kernel/state'
import type { LocationCoordinates } from '../../../../models/location_coordinates'
import { AppLifeCycle } from '../../../../platform/life_cycle'
import { PhoneLocationSensor } from '../../../../platform/phone_location_sensor'
import { PhoneStillnessMonitor } from '../../../../platform/phone_stillness_monitor'
import { keepPhoneScreenOn } from '../../../../platform/wake_lock'
import { KeyValueStore } from '../../../../storage/key_value_store'
import {
  addPositionToWalkRecording,
  applyPhoneMotionToWalkRecording,
  initialWalkRecording,
  pauseWalkRecording,
  resumeWalkRecording,
  type WalkRecording,
} from './walk_path'

interface WalkState {
  readonly status: 'none' | 'starting' | 'recording' | 'paused'
  readonly points: readonly LocationCoordinates[]
  /** Whether recording is paused because the app has lost access to the phone's location. */
  readonly isBlocked?: boolean
}

/**
 * Number of points in each stored record. The path is split into several records, so that a new point doesn't require
 * storing the whole path again.
 */
const pointsInRecord = 50

const dependenciesOf = (get: DependencyGetter) => ({
  location: get(LocationUseCase),
  positions: get(PhoneLocationSensor),
  motion: get(PhoneStillnessMonitor),
  lifeCycle: get(AppLifeCycle),
  keyValueStore: get(KeyValueStore),
})

/**
 * Records the user's path while they walk. The points are stored on the phone until the path is saved or discarded. If
 * the app was closed in the meantime, the recording is paused when it opens again.
 */
export class WalkRecorder {
  static readonly provided = provideWhileSignedIn(get => new WalkRecorder(dependenciesOf(get)))

  #walk: WalkRecording = initialWalkRecording
  readonly #state = new BehaviorSubject<WalkState>({ status: 'none', points: [] })
  readonly state: ObservableValue<WalkState> = this.#state
  /** Resolves when an unsaved path, if there is one, has been restored. */
  readonly restored: Promise<void>
  #isBlocked = false
  #sensors = new DisposableResources()
  #writing: Promise<unknown> = Promise.resolve()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.restored = this.#restore()
  }

  /**
   * Starts recording. The path begins once GPS is ready, so it may have no points yet. Resolves to false if the phone's
   * position can't be determined.
   */
  async start(): Promise<boolean> {
    if (this.#state.value.status !== 'none') return true
    this.#state.next({ status: 'starting', points: [] })
    await this.services.motion.requestPermission()
    const first = await this.services.location.getCurrentLocation()
    // Records nothing if the user has discarded the path while the phone was determining its position.
    if (!this.#isStarting) return true
    if (!first) {
      this.#state.next({ status: 'none', points: [] })
      return false
    }
    this.#walk = addPositionToWalkRecording(initialWalkRecording, first)
    this.#startSensors()
    this.#publish()
    return true
  }

  get #isStarting(): boolean {
    return this.#state.value.status === 'starting'
  }

  pause(): void {
    this.#stopSensors()
    this.#change(pauseWalkRecording(this.#walk))
  }

  resume(): void {
    if (this.#sensors.isClosed || this.#state.value.status !== 'paused') return
    this.#walk = resumeWalkRecording(this.#walk)
    this.#startSensors()
    this.#publish()
  }

  /** Ends the recording and deletes the path. */
  async clear(): Promise<void> {
    this.#stopSensors()
    this.#walk = initialWalkRecording
    this.#state.next({ status: 'none', points: [] })
    await this.#writing
    await this.services.keyValueStore.clearBox(recordedWalkTableName)
  }

  dispose(): void {
    this.#sensors.dispose()
  }

  #stopSensors(): void {
    this.#sensors.dispose()
    this.#sensors = new DisposableResources()
  }

  #startSensors(): void {
    this.#stopSensors()
    const sensors = this.#sensors
    this.#isBlocked = false
    sensors.add(
      this.services.motion.isStill.subscribe(isStill =>
        this.#change(applyPhoneMotionToWalkRecording(this.#walk, isStill)),
      ),
    )
    sensors.add(keepPhoneScreenOn())
    // In the background, browsers report no positions. So the recorder requests them again when the user returns, and
    // continues the path at the next position, no matter how far away it is.
    const isInForeground = this.services.lifeCycle.state.pipe(
      map(state => state === 'resumed'),
      distinctUntilChanged(),
    )
    const positions = isInForeground.pipe(
      switchMap(isOpen => {
        // The stream of positions ends when the app has lost the location permission.
        if (isOpen) return this.services.positions.watch().pipe(endWith(undefined))
        this.#change({ ...this.#walk, isContinuing: true })
        return EMPTY
      }),
    )
    sensors.add(
      positions.subscribe(position => {
        if (position) return this.#change(addPositionToWalkRecording(this.#walk, position))
        // Pauses the recording, so that the user notices.
        this.#isBlocked = true
        this.pause()
      }),
    )
  }

  #change(walk: WalkRecording): void {
    const previous = this.#walk
    this.#walk = walk
    if (walk.points !== previous.points || walk.isPaused !== previous.isPaused) this.#publish()
  }

  #publish(): void {
    const { points, isPaused } = this.#walk
    this.#state.next({ status: isPaused ? 'paused' : 'recording', points, isBlocked: this.#isBlocked })
    const record = Math.floor((points.length - 1) / pointsInRecord)
    // The path is stored in several records. Store the last three again, since a large gap between two positions adds
    // many points at once.
    for (let at = Math.max(0, record - 2); at <= record; at++) {
      const part = points.slice(at * pointsInRecord, (at + 1) * pointsInRecord)
      this.#writing = this.services.keyValueStore.put(recordedWalkTableName, String(at), { at, points: part })
    }
  }

  async #restore(): Promise<void> {
    const records = await this.services.keyValueStore.getAll(recordedWalkTableName).catch(() => [])
    const points = records
      .toSorted((a, b) => Number(a.at) - Number(b.at))
      .flatMap(record => (Array.isArray(record.points) ? (record.points as LocationCoordinates[]) : []))
    if (points.length === 0 || this.#state.value.status !== 'none') return
    this.#walk = { ...initialWalkRecording, points, isPaused: true }
    this.#state.next({ status: 'paused', points })
  }
}
