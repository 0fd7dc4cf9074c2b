import { pause } from '../utils/pause'
/**
 * Waits in a test until pending promises have settled. Counts turns of the event loop instead of time, so that a slow
 * machine doesn't matter.
 */
export async function settled(): Promise<void> {
  for (let turn = 0; turn < 20; turn++) await pause(1)
}
