import { firstValueFrom, timeout } from 'rxjs'
import { CompassSensor, compassSensor } from '../../map_sdk/compass_sensor'

const timeoutMs = 1000

/**
 * Resolves to whether the compass works. Call this right after a tap: only then can phones ask the user for permission.
 */
export async function requestPhoneCompassAccess(): Promise<boolean> {
  await CompassSensor.requestPermission().catch(() => false)
  const heading = firstValueFrom(compassSensor.headings.pipe(timeout(timeoutMs)))
  return heading.then(
    () => true,
    () => false,
  )
}
