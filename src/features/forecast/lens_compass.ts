import { filter, firstValueFrom, fromEvent, map, timeout } from 'rxjs'
import { CompassSensor } from '../../map_sdk/compass_sensor'

type Orientation = Pick<DeviceOrientationEvent, 'alpha' | 'beta' | 'gamma' | 'absolute'> & {
  /** Safari's own, which knows how the phone is held. */
  readonly webkitCompassHeading?: number
}

const rad = Math.PI / 180

/**
 * Where the lens on the phone's back looks, in degrees clockwise from north. The usual heading is that of the phone's
 * top: of one that is held upright it would say little.
 */
export function lensHeading({ alpha, beta, gamma, absolute, webkitCompassHeading }: Orientation): number | undefined {
  if (typeof webkitCompassHeading === 'number') return webkitCompassHeading
  if (!absolute || alpha === null || beta === null || gamma === null) return undefined
  const [a, b, g] = [alpha * rad, beta * rad, gamma * rad]
  const east = -Math.cos(a) * Math.sin(g) - Math.sin(a) * Math.sin(b) * Math.cos(g)
  const north = -Math.sin(a) * Math.sin(g) + Math.cos(a) * Math.sin(b) * Math.cos(g)
  return (Math.atan2(east, north) / rad + 360) % 360
}

const patienceMs = 1500

/** Call it right after a tap: only then may a phone ask its user. Nothing where there is no compass. */
export async function measureHeading(): Promise<number | undefined> {
  if (!(await CompassSensor.requestPermission().catch(() => false))) return undefined
  const type = 'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation'
  const headings = fromEvent<DeviceOrientationEvent>(window, type).pipe(
    map(lensHeading),
    // The first word of many phones is that they don't know yet.
    filter(heading => heading !== undefined),
  )
  return firstValueFrom(headings.pipe(timeout(patienceMs))).catch(() => undefined)
}
