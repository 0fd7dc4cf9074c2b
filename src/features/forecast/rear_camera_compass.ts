import { filter, firstValueFrom, fromEvent, map, timeout } from 'rxjs'
import { CompassSensor } from '../../map_sdk/compass_sensor'

type Orientation = Pick<DeviceOrientationEvent, 'alpha' | 'beta' | 'gamma' | 'absolute'> & {
  /** Compass direction that only Safari provides. It takes into account how the phone is held. */
  readonly webkitCompassHeading?: number
}

const radiansPerDegree = Math.PI / 180

/**
 * Returns the direction of the phone's rear camera in degrees clockwise from north. The usual heading is that of the
 * phone's top edge, which is useless for a phone that is held upright.
 */
export function calculatePhoneCameraHeading({
  alpha,
  beta,
  gamma,
  absolute,
  webkitCompassHeading,
}: Orientation): number | undefined {
  if (typeof webkitCompassHeading === 'number') return webkitCompassHeading
  if (!absolute || alpha === null || beta === null || gamma === null) return undefined
  const [a, b, g] = [alpha * radiansPerDegree, beta * radiansPerDegree, gamma * radiansPerDegree]
  const east = -Math.cos(a) * Math.sin(g) - Math.sin(a) * Math.sin(b) * Math.cos(g)
  const north = -Math.sin(a) * Math.sin(g) + Math.cos(a) * Math.sin(b) * Math.cos(g)
  return (Math.atan2(east, north) / radiansPerDegree + 360) % 360
}

const timeoutMs = 1500

/**
 * Measures the direction of the phone's rear camera. Undefined without a compass. Call this right after a tap: only
 * then can phones ask the user for permission.
 */
export async function measurePhoneCameraHeading(): Promise<number | undefined> {
  if (!(await CompassSensor.requestPermission().catch(() => false))) return undefined
  const type = 'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation'
  const headings = fromEvent<DeviceOrientationEvent>(window, type).pipe(
    map(calculatePhoneCameraHeading),
    // Skips the first events, which have no direction on many phones.
    filter(heading => heading !== undefined),
  )
  return firstValueFrom(headings.pipe(timeout(timeoutMs))).catch(() => undefined)
}
