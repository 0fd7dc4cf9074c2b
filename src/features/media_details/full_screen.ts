import { reportFault } from '../../kernel/faults'

/** Locking comes with full screen on phones only; TypeScript leaves it out, since few browsers have it. */
type LockableOrientation = ScreenOrientation & { lock?: (orientation: 'landscape') => Promise<void> }

/** iPhones know none before iOS 16.4. */
const orientationOfPhone = (): LockableOrientation | undefined => screen.orientation

export const canFillScreen = (): boolean => document.fullscreenEnabled

/** Gives the page the whole screen and turns it on its side, where the phone allows that. */
export async function fillScreen(element: Element): Promise<void> {
  try {
    await element.requestFullscreen({ navigationUI: 'hide' })
  } catch (error) {
    reportFault('full screen', error)
    return
  }
  // Refused on desks and by some phones; then whoever holds the phone turns it.
  await orientationOfPhone()
    ?.lock?.('landscape')
    .catch(() => {})
}

/** Also gives back the phone's own orientation. */
export function leaveFullScreen(): void {
  if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
}

/** Asks the phone to stay on its side, until the function that it gives is called. Browsers allow it to few apps. */
export function keepWide(): () => void {
  const orientation = orientationOfPhone()
  void orientation?.lock?.('landscape').catch(() => {})
  return () => {
    try {
      orientation?.unlock()
    } catch (error) {
      reportFault('orientation', error)
    }
  }
}
