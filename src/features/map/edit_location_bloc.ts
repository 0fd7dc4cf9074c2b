import { asyncScheduler, BehaviorSubject, type Observable, type Subscription, throttleTime } from 'rxjs'
import type { Value } from '../../kernel/state'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { wholeDegrees } from './drawn/compass_widget'
import type { EditLocationArgumentsModel, EditLocationResultModel } from './map_routes'

/** The pin is placed first; then the dial is turned, by hand or with the phone. */
export type EditLocationState = 'editLocation' | 'editDirectionManual' | 'editDirectionMagnetometer'

interface Surroundings {
  /** Says whether the place has to wait on the phone for a better line. Fails when it is refused. */
  readonly save: (place: EditLocationResultModel) => Promise<{ readonly isWaiting: boolean }>
  /** Of the phone's compass, in degrees. */
  readonly bearings: Observable<number>
  /** Lets the finger feel that the dial passes a main direction. */
  readonly tick: () => void
}

const bearingPaceMs = 50
const snapDegrees = 2

/** Places a device and turns it. Each step is saved before the next one, so that leaving halfway loses nothing. */
export class EditLocationBloc {
  readonly #step: BehaviorSubject<EditLocationState>
  readonly step: Value<EditLocationState>
  readonly #heading: BehaviorSubject<number>
  /** Where the camera looks, in degrees clockwise from north. */
  readonly heading: Value<number>
  /** Of the two ways to turn the dial, the one that the user took last. */
  #turning: 'editDirectionManual' | 'editDirectionMagnetometer' = 'editDirectionManual'
  #compass: Subscription | undefined
  #snapped: number | undefined
  #hasMoved = false

  constructor(
    private readonly argument: EditLocationArgumentsModel,
    private readonly surroundings: Surroundings,
  ) {
    this.#step = new BehaviorSubject<EditLocationState>(
      argument.mode === 'editDirection' ? 'editDirectionManual' : 'editLocation',
    )
    this.step = this.#step
    this.#heading = new BehaviorSubject(argument.rotateAngle ?? 0)
    this.heading = this.#heading
  }

  /** Whether the direction follows the place. Feeders look nowhere; a weather station is turned when it is set up. */
  get hasDirection(): boolean {
    const { mode, deviceModel } = this.argument
    const type = deviceTypeOf(deviceModel)
    return mode === 'onBoard' ? type !== 'feeder' : mode === 'editLocationAndDirection' && type === 'camera'
  }

  /** Whether it looks elsewhere than when the editor opened. */
  get hasTurned(): boolean {
    return wholeDegrees(this.#heading.value) !== wholeDegrees(this.argument.rotateAngle ?? 0)
  }

  /** The cloud has a new place while the direction is still to come. */
  get hasMoved(): boolean {
    return this.#hasMoved
  }

  /** Answers what the page ends with, or undefined when the direction is next. Fails when it couldn't be saved. */
  async confirmLocation(coordinates: LocationCoordinates): Promise<EditLocationResultModel | undefined> {
    const { isWaiting } = await this.surroundings.save({ coordinates })
    if (!this.hasDirection) return { coordinates }
    this.#hasMoved = !isWaiting
    this.#enter(this.#turning)
    return undefined
  }

  /** Who only turns the device doesn't move it, wherever the map stands. */
  async confirmDirection(coordinates: LocationCoordinates): Promise<EditLocationResultModel> {
    const angle = wholeDegrees(this.#heading.value)
    const place = this.argument.mode === 'editDirection' ? { angle } : { coordinates, angle }
    await this.surroundings.save(place)
    return place
  }

  turnTo(heading: number): void {
    this.#heading.next(((heading % 360) + 360) % 360)
    this.#feel()
  }

  turnByPhone(isWanted: boolean): void {
    this.#turning = isWanted ? 'editDirectionMagnetometer' : 'editDirectionManual'
    this.#enter(this.#turning)
  }

  /** From the dial back to the pin. False where there is no way back but out. */
  back(): boolean {
    if (this.#step.value === 'editLocation' || this.argument.mode === 'editDirection') return false
    this.#enter('editLocation')
    return true
  }

  #enter(step: EditLocationState): void {
    this.#compass?.unsubscribe()
    this.#compass =
      step === 'editDirectionMagnetometer'
        ? this.surroundings.bearings
            .pipe(throttleTime(bearingPaceMs, asyncScheduler, { leading: true, trailing: true }))
            .subscribe(bearing => this.turnTo(bearing))
        : undefined
    this.#step.next(step)
  }

  /** Once for each time that it comes close to a main direction. */
  #feel(): void {
    const heading = this.#heading.value
    const near = [0, 90, 180, 270].find(main => Math.abs(((heading - main + 540) % 360) - 180) <= snapDegrees)
    if (near !== undefined && near !== this.#snapped) this.surroundings.tick()
    this.#snapped = near
  }

  dispose(): void {
    this.#compass?.unsubscribe()
  }
}
