import {
  BehaviorSubject,
  combineLatest,
  distinctUntilChanged,
  EMPTY,
  filter,
  finalize,
  from,
  lastValueFrom,
  map,
  type Observable,
  scan,
  skip,
  startWith,
  switchMap,
  takeUntil,
  takeWhile,
  tap,
  timer,
} from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { getDistanceInMeters } from '../../models/location_coordinates'
import { AppLifeCycle } from '../../platform/life_cycle'
import {
  isRoughLocation,
  type PhoneLocation,
  type PhoneLocationFailure,
  PhoneLocationSensor,
} from '../../platform/phone_location_sensor'
import { getPhoneTimeZone } from '../../utils/phone_time_zone'

/** `locationDisable`: the phone's location is switched off or unavailable. */
type LocationStatus = 'permissionGranted' | 'permissionDenied' | 'locationDisable'

const stepMeters = 5
const exactTimeoutMs = 10_000

/** Whether the position is exact enough to save something there, without asking the user to check it on the map. */
export const canSaveLocation = ({ accuracy }: PhoneLocation): boolean => accuracy <= 100

/**
 * The phone's position. The app only asks for permission when the user wants to do something that needs the position.
 * After that, all parts of the app can use it.
 */
export class LocationUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new LocationUseCase(get(PhoneLocationSensor), get(AppLifeCycle), get(AnalyticsUseCase)),
  )

  readonly #status = new BehaviorSubject<LocationStatus | undefined>(undefined)
  readonly #location = new BehaviorSubject<PhoneLocation | undefined>(undefined)
  /** How the last request for the position ended. */
  readonly status: ObservableValue<LocationStatus | undefined> = this.#status
  /**
   * The phone's last known position, to be shown. Undefined if there is none yet, or if the app may not access it. If the
   * GPS signal is lost, the last exact position stays while the phone may still be there.
   */
  readonly location: ObservableValue<PhoneLocation | undefined> = this.#location
  /** The last exact position, if `watchPosition` has reported it without an interruption. */
  #lastExact: PhoneLocation | undefined

  #isAllowed = false
  /** Emits when the user returns to the app, perhaps from the phone's settings, unless the location is still denied. */
  readonly allowedOnReturn: Observable<unknown>

  constructor(
    private readonly sensor: PhoneLocationSensor,
    private readonly lifeCycle: AppLifeCycle,
    private readonly analytics?: Pick<AnalyticsUseCase, 'track'>,
  ) {
    this.allowedOnReturn = lifeCycle.state.pipe(
      skip(1),
      filter(state => state === 'resumed'),
      switchMap(() => sensor.isDenied()),
      filter(isDenied => !isDenied),
    )
  }

  /**
   * Gets the phone's current position, which may be a rough one: see `waitForExactLocation`. May ask the user for
   * permission, so call this only for something that they have just requested. Undefined if there is no position.
   */
  async getCurrentLocation(timeoutMs?: number): Promise<PhoneLocation | undefined> {
    const wasAllowed = await this.sensor.isAllowed()
    try {
      const position = await this.sensor.current({ isExact: true, ...(timeoutMs !== undefined && { timeoutMs }) })
      this.#setStatus('permissionGranted', wasAllowed)
      this.#location.next(this.#preferExact(position))
      return position
    } catch (error) {
      const failure = error as PhoneLocationFailure
      AppLogger.e('LocationUseCase: Cannot take the current location', failure)
      if (failure === 'denied') this.#setStatus('permissionDenied', wasAllowed)
      if (failure === 'unavailable') this.#setStatus('locationDisable', true)
      return undefined
    }
  }

  /**
   * Call this with the result of `getCurrentLocation` before saving it. Phones only know roughly where they are until GPS
   * is ready, which takes 5 to 60 seconds. Resolves as soon as there is an exact position, or after 10 seconds with the
   * best rough one: see `canSaveLocation`.
   */
  async waitForExactLocation(first: PhoneLocation): Promise<PhoneLocation> {
    const positions = this.sensor.watch().pipe(
      startWith(first),
      scan((best, next) => (next.accuracy <= best.accuracy ? next : best)),
      takeWhile(isRoughLocation, true),
      takeUntil(timer(exactTimeoutMs)),
    )
    const position = await lastValueFrom(positions)
    this.#location.next(this.#preferExact(position))
    return position
  }

  /**
   * Returns the last exact position instead of a rough one that includes it. Without a GPS signal, phones report the
   * nearest cell tower.
   */
  #preferExact(position: PhoneLocation): PhoneLocation {
    const exact = this.#lastExact
    const isStillThere = exact && isRoughLocation(position) && getDistanceInMeters(exact, position) <= position.accuracy
    return isStillThere ? exact : position
  }

  #setStatus(status: LocationStatus, wasAllowed: boolean): void {
    const isUserChoice = !wasAllowed && status !== this.#status.value
    if (isUserChoice)
      this.analytics?.track('Access Location', { Status: status === 'permissionGranted' ? 'Allow' : "Don't Allow" })
    if (isUserChoice && status === 'permissionDenied') {
      this.analytics?.track('Locale use case - Location permission denied', { 'Timezone name': getPhoneTimeZone() })
    }
    this.#status.next(status)
  }

  /**
   * Emits the phone's position whenever it has moved or GPS has become ready, while the app is in the foreground. Never
   * asks for permission: without it, nothing is emitted.
   */
  watchPosition(): Observable<PhoneLocation> {
    const forgetExact = () => {
      this.#lastExact = undefined
    }
    const clearLocation = () => {
      forgetExact()
      this.#location.next(undefined)
    }
    // Under trees, finding the position fails again and again, so only the first failure in a row is logged.
    let isLost = false
    const logFailure = (failure: PhoneLocationFailure) => {
      if (!isLost) AppLogger.e('Location Bloc: Error has ocurred trying to fetch device location', failure)
      isLost = true
    }
    const watchIfAllowed = async () => {
      const wasAllowed = this.#isAllowed
      this.#isAllowed = await this.sensor.isAllowed()
      // `watch` completes when the user withdraws the permission. Then clear the phone's last known position.
      if (this.#isAllowed) {
        return this.sensor.watch(logFailure).pipe(tap({ next: () => (isLost = false), complete: clearLocation }))
      }
      if (wasAllowed) clearLocation()
      return EMPTY
    }
    // When the app requests the position, the phone may ask the user for the permission. So check the permission
    // again after each of these requests.
    const changes = combineLatest([this.lifeCycle.state.pipe(), this.#status.pipe(distinctUntilChanged())])
    return changes.pipe(
      // While the app is in the background, the phone may be taken far away.
      tap(([state]) => state !== 'resumed' && forgetExact()),
      switchMap(([state]) => (state === 'resumed' ? from(watchIfAllowed()).pipe(switchMap(moves => moves)) : EMPTY)),
      map(position => this.#preferExact(position)),
      tap(position => {
        this.#lastExact = isRoughLocation(position) ? undefined : position
      }),
      distinctUntilChanged(
        (a, b) => getDistanceInMeters(a, b) < stepMeters && isRoughLocation(a) === isRoughLocation(b),
      ),
      tap(position => this.#location.next(position)),
      finalize(forgetExact),
    )
  }
}
