import { asyncScheduler, BehaviorSubject, type Observable, type Subscription, throttleTime } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { getAngleBetween, wrapDegrees } from '../../utils/wrap_degrees'
import { normalizeCompassDegrees } from './instruments/compass_widget'
import type { EditLocationArgumentsModel, EditLocationResultModel } from './map_routes'

/** Steps of the location editor: first the location, then the direction, by hand or with the phone's compass. */
export type EditLocationState = 'editLocation' | 'editDirectionManual' | 'editDirectionMagnetometer'

interface EditorDependencies {
  /**
   * Saves the change. Without a connection, the change is stored on the phone and sent later, and `isWaiting` is true.
   * Rejects if the server refuses the change.
   */
  readonly save: (place: EditLocationResultModel) => Promise<{ readonly isWaiting: boolean }>
  /** Directions from the phone's compass, in degrees. */
  readonly headings: Observable<number>
  /** Vibrates briefly when the dial passes north, east, south or west. */
  readonly tick: () => void
}

const headingIntervalMs = 50
const snapDegrees = 2

/**
 * Edits a device's location and direction. The location is saved before the direction step, so it isn't lost if the
 * user leaves then.
 */
export class EditLocationBloc {
  readonly #step: BehaviorSubject<EditLocationState>
  readonly step: ObservableValue<EditLocationState>
  readonly #heading: BehaviorSubject<number>
  /** The device's direction in degrees clockwise from north. */
  readonly heading: ObservableValue<number>
  /** How the user last chose to set the direction: by hand or with the phone's compass. */
  #directionStep: 'editDirectionManual' | 'editDirectionMagnetometer' = 'editDirectionManual'
  #headingUpdates: Subscription | undefined
  #lastMainDirection: number | undefined
  #hasSavedLocation = false

  constructor(
    private readonly argument: EditLocationArgumentsModel,
    private readonly services: EditorDependencies,
  ) {
    this.#step = new BehaviorSubject<EditLocationState>(
      argument.mode === 'editDirection' ? 'editDirectionManual' : 'editLocation',
    )
    this.step = this.#step
    this.#heading = new BehaviorSubject(argument.rotateAngle ?? 0)
    this.heading = this.#heading
  }

  /**
   * Whether there is a direction step after the location. Feeders have no direction. For weather stations, this step
   * only exists during the setup.
   */
  get hasDirection(): boolean {
    const { mode, deviceModel } = this.argument
    const type = deviceTypeOf(deviceModel)
    return mode === 'onBoard' ? type !== 'feeder' : mode === 'editLocationAndDirection' && type === 'camera'
  }

  get hasChangedDirection(): boolean {
    return normalizeCompassDegrees(this.#heading.value) !== normalizeCompassDegrees(this.argument.rotateAngle ?? 0)
  }

  /** Whether the server has the new location, but not yet the direction. */
  get hasSavedLocation(): boolean {
    return this.#hasSavedLocation
  }

  /**
   * Saves the location. If the user still has to set the device's direction, shows that step and resolves to
   * undefined. Otherwise, resolves to the page's result. Rejects if saving fails.
   */
  async confirmLocation(coordinates: LocationCoordinates): Promise<EditLocationResultModel | undefined> {
    const { isWaiting } = await this.services.save({ coordinates })
    if (!this.hasDirection) return { coordinates }
    this.#hasSavedLocation = !isWaiting
    this.#goTo(this.#directionStep)
    return undefined
  }

  /** Saves the direction. Also saves the location, unless the user only edits the direction. */
  async confirmDirection(coordinates: LocationCoordinates): Promise<EditLocationResultModel> {
    const angle = normalizeCompassDegrees(this.#heading.value)
    const place = this.argument.mode === 'editDirection' ? { angle } : { coordinates, angle }
    await this.services.save(place)
    return place
  }

  turnTo(heading: number): void {
    this.#heading.next(wrapDegrees(heading))
    this.#tickAtMainDirection()
  }

  setCompassMode(isOn: boolean): void {
    this.#directionStep = isOn ? 'editDirectionMagnetometer' : 'editDirectionManual'
    this.#goTo(this.#directionStep)
  }

  /**
   * Handles the back button: goes from the step for the device's direction to the step for its location. The result
   * is false if there is no previous step, so that the page has to close.
   */
  back(): boolean {
    if (this.#step.value === 'editLocation' || this.argument.mode === 'editDirection') return false
    this.#goTo('editLocation')
    return true
  }

  #goTo(step: EditLocationState): void {
    this.#headingUpdates?.unsubscribe()
    this.#headingUpdates =
      step === 'editDirectionMagnetometer'
        ? this.services.headings
            .pipe(throttleTime(headingIntervalMs, asyncScheduler, { leading: true, trailing: true }))
            .subscribe(heading => this.turnTo(heading))
        : undefined
    this.#step.next(step)
  }

  /** Vibrates once each time the dial comes close to north, east, south or west. */
  #tickAtMainDirection(): void {
    const heading = this.#heading.value
    const near = [0, 90, 180, 270].find(main => getAngleBetween(heading, main) <= snapDegrees)
    if (near !== undefined && near !== this.#lastMainDirection) this.services.tick()
    this.#lastMainDirection = near
  }

  dispose(): void {
    this.#headingUpdates?.unsubscribe()
  }
}
