import { BehaviorSubject, combineLatest, map, Observable, share } from 'rxjs'
import type { LocationCoordinates } from '../models/location_coordinates'
import { wrapDegrees } from '../utils/wrap_degrees'
import { getMagneticDeclination } from './geometry/magnetic_declination'

interface CompassEvent extends DeviceOrientationEvent {
  /** Heading of the phone's top edge in degrees clockwise from magnetic north. Only Safari has this property. */
  readonly webkitCompassHeading?: number
}

/** By how many degrees the page is turned clockwise on the phone's screen. iOS before 16.4 only has `orientation`. */
export const getScreenAngle = (): number => globalThis.screen?.orientation?.angle ?? globalThis.orientation ?? 0

/**
 * Returns the heading of the page's top edge in degrees clockwise from magnetic north. Undefined if the phone doesn't
 * know where north is.
 */
export function getHeadingFromCompassEvent(
  { alpha, absolute, webkitCompassHeading }: CompassEvent,
  screenAngle = getScreenAngle(),
): number | undefined {
  const heading = webkitCompassHeading ?? (absolute && alpha !== null ? 360 - alpha : undefined)
  return heading === undefined ? undefined : wrapDegrees(heading + screenAngle)
}

/** The phone's compass. The sensor is only on while `headings` has subscribers. */
export class CompassSensor {
  readonly #declination = new BehaviorSubject(0)
  readonly #magneticHeadings = new Observable<number>(subscriber => {
    const listen = (event: Event) => {
      const heading = getHeadingFromCompassEvent(event as CompassEvent)
      if (heading !== undefined) subscriber.next(heading)
    }
    const type = 'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation'
    addEventListener(type, listen)
    return () => removeEventListener(type, listen)
  })

  /** The phone's heading in degrees clockwise from real north, or from magnetic north as long as there is no place. */
  readonly headings: Observable<number> = combineLatest([this.#magneticHeadings, this.#declination]).pipe(
    map(([heading, declination]) => wrapDegrees(heading + declination)),
    share(),
  )

  /** Sets where the phone is. Magnetic north differs from real north, depending on the place. */
  setPlace(place: LocationCoordinates): void {
    this.#declination.next(getMagneticDeclination(place))
  }

  /** Resolves to whether the compass may be used. Some phones ask the user, and allow this only right after a tap. */
  static async requestPermission(): Promise<boolean> {
    const events = globalThis.DeviceOrientationEvent as { requestPermission?(): Promise<string> } | undefined
    return events?.requestPermission ? (await events.requestPermission()) === 'granted' : events !== undefined
  }
}

/** The phone's compass, shared by all maps and pages. */
export const compassSensor = new CompassSensor()
