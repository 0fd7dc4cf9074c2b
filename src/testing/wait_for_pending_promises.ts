import { waitMilliseconds } from '../utils/wait_milliseconds'
/**
 * Waits in a test until pending promises have settled. Counts turns of the event loop instead of time, so that a slow
 * machine doesn't matter.
 */
export async function waitForPendingPromises(): Promise<void> {
  for (let turn = 0; turn < 20; turn++) await waitMilliseconds(1)
}
