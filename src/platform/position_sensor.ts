import { Observable } from 'rxjs'
import { inApp } from '../kernel/scope'
import type { LocationCoordinates } from '../models/location_coordinates'

export interface PhonePosition extends LocationCoordinates {
  /** How far off it may be, in metres. */
  readonly accuracy: number
}

/** The user hasn't allowed it, or the phone has its location switched off. */
export type PositionFailure = 'denied' | 'unavailable' | 'late'

interface PositionOptions {
  /** The satellites cost battery; without them the phone guesses from the networks around. */
  readonly isExact: boolean
  readonly timeoutMs?: number
}

const failures: Readonly<Record<number, PositionFailure>> = { 1: 'denied', 2: 'unavailable', 3: 'late' }

/** Where the phone is. The first question makes the phone ask its user, so only ask when they want something of it. */
export class PositionSensor {
  static readonly provided = inApp(() => new PositionSensor(globalThis.navigator))

  constructor(private readonly phone: Pick<Navigator, 'geolocation' | 'permissions'>) {}

  /** Asks nobody. A phone that doesn't tell would have to ask. */
  async isAllowed(): Promise<boolean> {
    try {
      return (await this.phone.permissions.query({ name: 'geolocation' })).state === 'granted'
    } catch {
      return false
    }
  }

  /** Fails with a `PositionFailure`. */
  async current({ isExact, timeoutMs = 30_000 }: PositionOptions): Promise<PhonePosition> {
    // The phone's own limit begins only when its user has answered.
    const late = new Promise<never>((_, reject) => setTimeout(() => reject('late'), 2 * timeoutMs))
    const asked = new Promise<PhonePosition>((resolve, reject) => {
      if (!this.phone.geolocation) return reject('unavailable')
      this.phone.geolocation.getCurrentPosition(
        position => resolve(toPosition(position)),
        ({ code }) => reject(failures[code] ?? 'unavailable'),
        { enableHighAccuracy: isExact, timeout: timeoutMs, maximumAge: 10_000 },
      )
    })
    return Promise.race([asked, late])
  }

  /**
   * Each move, for as long as somebody listens. A place without a signal from above isn't the end of it: `onFailure` only
   * hears of that.
   */
  watch({ isExact }: PositionOptions, onFailure?: (failure: PositionFailure) => void): Observable<PhonePosition> {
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

const toPosition = ({ coords: { latitude, longitude, accuracy } }: GeolocationPosition): PhonePosition => ({
  lat: latitude,
  lon: longitude,
  accuracy,
})
