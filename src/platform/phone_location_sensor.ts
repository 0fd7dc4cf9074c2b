import { Observable } from 'rxjs'
import { provideWhileAppIsOpen } from '../kernel/scope'
import type { LocationCoordinates } from '../models/location_coordinates'
import { isOnIphoneHomeScreen } from './iphone_home_screen'
import { findNativeAppBridge } from './native_app_bridge'

export interface PhoneLocation extends LocationCoordinates {
  /** Possible error in meters. */
  readonly accuracy: number
}

const exactMeters = 50

/**
 * Whether the position is only an estimate from cell towers or networks, which can be 2 km off. Phones report such
 * positions until GPS is ready, and most laptops have no GPS.
 */
export const isRoughLocation = ({ accuracy }: PhoneLocation): boolean => accuracy > exactMeters

/**
 * `denied`: the user doesn't allow it. `unavailable`: location is switched off or unknown. `late`: it took too long.
 */
export type PhoneLocationFailure = 'denied' | 'unavailable' | 'late'

interface PositionOptions {
  /** Whether to use GPS, which costs battery. Otherwise the phone estimates its position from nearby networks. */
  readonly isExact: boolean
  readonly timeoutMs?: number
}

const failures: Readonly<Record<number, PhoneLocationFailure>> = { 1: 'denied', 2: 'unavailable', 3: 'late' }

/**
 * Determines the phone's position. At the first request, the phone asks the user for permission. So only request the
 * position after a tap that needs it.
 */
export class PhoneLocationSensor {
  static readonly provided = provideWhileAppIsOpen(
    () =>
      new PhoneLocationSensor(
        globalThis.navigator,
        findNativeAppBridge() !== undefined || isOnIphoneHomeScreen() !== undefined,
      ),
  )

  /** Whether the user allowed the last request for the position. */
  #wasAllowed = false
  #watchCount = 0
  /**
   * The last position that a running watch has reported. A phone at rest may not report it again for a long time, not
   * even for a new request.
   */
  #watchedPosition: PhoneLocation | undefined

  constructor(
    private readonly phone: Pick<Navigator, 'geolocation' | 'permissions'>,
    /**
     * Whether the phone may report `prompt` although the user has allowed access. iPhones do so since iOS 18, and web
     * views of Android, which leave the permission to the native app.
     */
    private readonly hidesPermission = false,
  ) {}

  /**
   * Whether the position is available without asking the user. If the browser can't tell, it's available after the
   * first successful request.
   */
  async isAllowed(): Promise<boolean> {
    const state = await this.#getPermissionState()
    return state === undefined ? this.#wasAllowed : state === 'granted'
  }

  /** Whether a request would fail at once. False if the browser can't tell. */
  async isDenied(): Promise<boolean> {
    return (await this.#getPermissionState()) === 'denied'
  }

  /** Undefined if the browser can't tell. */
  async #getPermissionState(): Promise<PermissionState | undefined> {
    try {
      const { state } = await this.phone.permissions.query({ name: 'geolocation' })
      return this.hidesPermission && state === 'prompt' ? undefined : state
    } catch {
      return undefined
    }
  }

  /**
   * Resolves with the first position that the phone reports. It may be a rough one, even with `isExact`. Rejects with a
   * `PhoneLocationFailure`.
   */
  async current({ isExact, timeoutMs = 30_000 }: PositionOptions): Promise<PhoneLocation> {
    if (this.#watchedPosition) return this.#watchedPosition
    // Also limit the time in which the user can answer the permission request. The browser's own timeout only starts
    // afterwards.
    const timeout = new Promise<never>((_, reject) => setTimeout(() => reject('late'), 2 * timeoutMs))
    const currentPosition = new Promise<PhoneLocation>((resolve, reject) => {
      if (!this.phone.geolocation) return reject('unavailable')
      this.phone.geolocation.getCurrentPosition(
        position => {
          this.#wasAllowed = true
          resolve(toPosition(position))
        },
        ({ code }) => reject(this.#toFailure(code)),
        // Without `maximumAge`, browsers return no earlier position. They would tell its age from the phone's clock,
        // which may have been corrected.
        { enableHighAccuracy: isExact, timeout: timeoutMs },
      )
    })
    return Promise.race([currentPosition, timeout])
  }

  /**
   * Emits the exact position, as far as the phone knows it, and again whenever it changes. If the GPS signal is lost,
   * calls `onFailure` and continues when the signal is back. Completes if the user doesn't allow access.
   */
  watch(onFailure?: (failure: PhoneLocationFailure) => void): Observable<PhoneLocation> {
    return new Observable(subscriber => {
      if (this.#watchedPosition) subscriber.next(this.#watchedPosition)
      this.#watchCount++
      const id = this.phone.geolocation?.watchPosition(
        position => {
          this.#watchedPosition = toPosition(position)
          subscriber.next(this.#watchedPosition)
        },
        ({ code }) => {
          this.#watchedPosition = undefined
          const failure = this.#toFailure(code)
          onFailure?.(failure)
          if (failure === 'denied') subscriber.complete()
        },
        { enableHighAccuracy: true },
      )
      return () => {
        if (id !== undefined) this.phone.geolocation.clearWatch(id)
        this.#watchCount--
        if (this.#watchCount === 0) this.#watchedPosition = undefined
      }
    })
  }

  #toFailure(code: number): PhoneLocationFailure {
    const failure = failures[code] ?? 'unavailable'
    if (failure === 'denied') this.#wasAllowed = false
    return failure
  }
}

const toPosition = ({ coords: { latitude, longitude, accuracy } }: GeolocationPosition): PhoneLocation => ({
  lat: latitude,
  lon: longitude,
  accuracy,
})
