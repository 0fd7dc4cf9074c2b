import { pause } from '../utils/pause'
/**
 * For tests: until all that is under way has come to rest. It counts turns of the event loop, not time, so that a machine
 * that stalls for a moment changes nothing.
 */
export async function settled(): Promise<void> {
  for (let turn = 0; turn < 20; turn++) await pause(1)
}
