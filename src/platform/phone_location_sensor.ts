import { Observable } from 'rxjs'
import { provideWhileAppIsOpen } from '../kernel/scope'
import type { LocationCoordinates } from '../models/location_coordinates'

export interface PhoneLocation extends LocationCoordinates {
  /** Possible error in meters. */
  readonly accuracy: number
}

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
  static readonly provided = provideWhileAppIsOpen(() => new PhoneLocationSensor(globalThis.navigator))

  constructor(private readonly phone: Pick<Navigator, 'geolocation' | 'permissions'>) {}

  /** Whether the position is available without asking the user. False if the browser can't tell. */
  async isAllowed(): Promise<boolean> {
    try {
      return (await this.phone.permissions.query({ name: 'geolocation' })).state === 'granted'
    } catch {
      return false
    }
  }

  /** Rejects with a `PhoneLocationFailure`. */
  async current({ isExact, timeoutMs = 30_000 }: PositionOptions): Promise<PhoneLocation> {
    // Also limit the time in which the user can answer the permission request. The browser's own timeout only starts
    // afterwards.
    const timeout = new Promise<never>((_, reject) => setTimeout(() => reject('late'), 2 * timeoutMs))
    const currentPosition = new Promise<PhoneLocation>((resolve, reject) => {
      if (!this.phone.geolocation) return reject('unavailable')
      this.phone.geolocation.getCurrentPosition(
        position => resolve(toPosition(position)),
        ({ code }) => reject(failures[code] ?? 'unavailable'),
        { enableHighAccuracy: isExact, timeout: timeoutMs, maximumAge: 10_000 },
      )
    })
    return Promise.race([currentPosition, timeout])
  }

  /**
   * Emits the position whenever it changes. If the GPS signal is lost, calls `onFailure` and continues when the
   * signal is back.
   */
  watch({ isExact }: PositionOptions, onFailure?: (failure: PhoneLocationFailure) => void): Observable<PhoneLocation> {
    return new Observable(subscriber => {
      const id = this.phone.geolocation?.watchPosition(
        position => subscriber.next(toPosition(position)),
        ({ code }) => {
          const failure = failures[code] ?? 'unavailable'
          onFailure?.(failure)
          if (failure === 'denied') subscriber.complete()
        },
        { enableHighAccuracy: isExact, maximumAge: 10_000 },
      )
      return () => id !== undefined && this.phone.geolocation.clearWatch(id)
    })
  }
}

const toPosition = ({ coords: { latitude, longitude, accuracy } }: GeolocationPosition): PhoneLocation => ({
  lat: latitude,
  lon: longitude,
  accuracy,
})
