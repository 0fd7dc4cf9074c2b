import { Observable, share } from 'rxjs'

interface CompassEvent extends DeviceOrientationEvent {
  /** The phone's heading in degrees clockwise from north. Only Safari has this property. */
  readonly webkitCompassHeading?: number
}

/** Returns the phone's heading in degrees clockwise from north. Undefined if the phone doesn't know where north is. */
export function getHeadingFromCompassEvent({
  alpha,
  absolute,
  webkitCompassHeading,
}: CompassEvent): number | undefined {
  if (typeof webkitCompassHeading === 'number') return webkitCompassHeading
  return absolute && alpha !== null ? (360 - alpha) % 360 : undefined
}

/** The phone's compass. The sensor is only on while `bearings` has subscribers. */
export class CompassSensor {
  readonly bearings: Observable<number> = new Observable<number>(subscriber => {
    const listen = (event: Event) => {
      const heading = getHeadingFromCompassEvent(event as CompassEvent)
      if (heading !== undefined) subscriber.next(heading)
    }
    const type = 'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation'
    addEventListener(type, listen)
    return () => removeEventListener(type, listen)
  }).pipe(share())

  /** Resolves to whether the compass may be used. Some phones ask the user, and allow this only right after a tap. */
  static async requestPermission(): Promise<boolean> {
    const events = globalThis.DeviceOrientationEvent as { requestPermission?(): Promise<string> } | undefined
    return events?.requestPermission ? (await events.requestPermission()) === 'granted' : events !== undefined
  }
}

/** The phone's compass, shared by all maps and pages. */
export const compassSensor = new CompassSensor()
