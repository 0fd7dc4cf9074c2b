import { firstValueFrom, timeout } from 'rxjs'
import { CompassSensor, compassSensor } from '../../map_sdk/compass_sensor'

const patienceMs = 1000

/** Call it right after a tap: only then may a phone ask whether its compass can be read. */
export async function hasCompass(): Promise<boolean> {
  await CompassSensor.requestPermission().catch(() => false)
  const heading = firstValueFrom(compassSensor.bearings.pipe(timeout(patienceMs)))
  return heading.then(
    () => true,
    () => false,
  )
}
