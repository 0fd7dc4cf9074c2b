import {
  BehaviorSubject,
  combineLatest,
  distinctUntilChanged,
  EMPTY,
  filter,
  from,
  type Observable,
  skip,
  switchMap,
  tap,
} from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { inApp } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { metersBetween } from '../../models/location_coordinates'
import { LifeCycle } from '../../platform/life_cycle'
import { type PhonePosition, type PositionFailure, PositionSensor } from '../../platform/position_sensor'
import { phoneTimeZone } from '../../utils/phone_time_zone'

/** `locationDisable`: the phone has its location switched off, or can't tell it here. */
export type LocationStatus = 'permissionGranted' | 'permissionDenied' | 'locationDisable'

const nearbyMeters = 50
const exactMeters = 5

/**
 * The phone's position for the whole app. The user is asked for it only when they want something that needs it; once
 * allowed, it is known to all who can make use of it.
 */
export class LocationUseCase {
  static readonly provided = inApp(
    get => new LocationUseCase(get(PositionSensor), get(LifeCycle), get(AnalyticsUseCase)),
  )

  readonly #status = new BehaviorSubject<LocationStatus | undefined>(undefined)
  readonly #location = new BehaviorSubject<PhonePosition | undefined>(undefined)
  /** How the last question for the position ended. */
  readonly status: Value<LocationStatus | undefined> = this.#status
  /** The last one known in this run of the app, as long as the phone may tell it. */
  readonly location: Value<PhonePosition | undefined> = this.#location

  #isAllowed = false
  /** The user comes back to the app, and the phone may tell its position now. */
  readonly allowedOnReturn: Observable<boolean>

  constructor(
    private readonly sensor: PositionSensor,
    private readonly lifeCycle: LifeCycle,
    private readonly analytics?: Pick<AnalyticsUseCase, 'track'>,
  ) {
    this.allowedOnReturn = lifeCycle.state.pipe(
      skip(1),
      filter(state => state === 'resumed'),
      switchMap(() => sensor.isAllowed()),
      filter(isAllowed => isAllowed),
    )
  }

  /** For what the user has just asked for: may ask for their leave. Undefined when the phone doesn't tell. */
  async getCurrentLocation(timeoutMs?: number): Promise<PhonePosition | undefined> {
    const wasAllowed = await this.sensor.isAllowed()
    try {
      const position = await this.sensor.current({ isExact: true, ...(timeoutMs !== undefined && { timeoutMs }) })
      this.#answered('permissionGranted', wasAllowed)
      this.#location.next(position)
      return position
    } catch (error) {
      const failure = error as PositionFailure
      AppLogger.e('LocationUseCase: Cannot take the current location', failure)
      if (failure === 'denied') this.#answered('permissionDenied', wasAllowed)
      if (failure === 'unavailable') this.#answered('locationDisable', true)
      return undefined
    }
  }

  #answered(status: LocationStatus, wasAllowed: boolean): void {
    const isAnswer = !wasAllowed && status !== this.#status.value
    if (isAnswer)
      this.analytics?.track('Access Location', { Status: status === 'permissionGranted' ? 'Allow' : "Don't Allow" })
    if (isAnswer && status === 'permissionDenied') {
      this.analytics?.track('Locale use case - Location permission denied', { 'Timezone name': phoneTimeZone() })
    }
    this.#status.next(status)
  }

  /**
   * Follows the phone while the app is looked at and somebody listens, without ever asking the user: empty as long as
   * it isn't allowed. `nearby` spares the battery.
   */
  follow(precision: 'nearby' | 'exact'): Observable<PhonePosition> {
    const isExact = precision === 'exact'
    const stepMeters = isExact ? exactMeters : nearbyMeters
    const forget = () => this.#location.next(undefined)
    // Under trees it fails again and again. One note for each trouble is enough.
    let isLost = false
    const noteLost = (failure: PositionFailure) => {
      if (!isLost) AppLogger.e('Location Bloc: Error has ocurred trying to fetch device location', failure)
      isLost = true
    }
    const watchIfAllowed = async () => {
      const wasAllowed = this.#isAllowed
      this.#isAllowed = await this.sensor.isAllowed()
      // It ends by itself when the user takes their leave back.
      if (this.#isAllowed) {
        return this.sensor.watch({ isExact }, noteLost).pipe(tap({ next: () => (isLost = false), complete: forget }))
      }
      if (wasAllowed) forget()
      return EMPTY
    }
    // An answer of the user may have changed whether it is allowed.
    const changes = combineLatest([this.lifeCycle.state.pipe(), this.#status.pipe(distinctUntilChanged())])
    return changes.pipe(
      switchMap(([state]) => (state === 'resumed' ? from(watchIfAllowed()).pipe(switchMap(moves => moves)) : EMPTY)),
      distinctUntilChanged((a, b) => metersBetween(a, b) < stepMeters),
      tap(position => this.#location.next(position)),
    )
  }
}
