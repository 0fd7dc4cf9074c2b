import { reportError } from '../../kernel/error_reporting'

/** TypeScript doesn't declare `lock`, since few browsers have it. */
type LockableOrientation = ScreenOrientation & { lock?: (orientation: 'landscape') => Promise<void> }

/** The browser's API for locking the orientation. Undefined on iPhones before iOS 16.4. */
const screenOrientation = (): LockableOrientation | undefined => screen.orientation

export const isFullScreenSupported = (): boolean => document.fullscreenEnabled

/** Switches to full screen, and to landscape orientation if the phone allows it. */
export async function enterFullScreen(element: Element): Promise<void> {
  try {
    await element.requestFullscreen({ navigationUI: 'hide' })
  } catch (error) {
    reportError('full screen', error)
    return
  }
  // Desktop browsers and some phones refuse to lock the orientation. This can be ignored, since users can still turn
  // the phone themselves.
  await screenOrientation()
    ?.lock?.('landscape')
    .catch(() => {})
}

/** Leaves full screen, which also unlocks the orientation. */
export function leaveFullScreen(): void {
  if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
}

/** Locks the landscape orientation until the returned function is called. Many browsers don't support this. */
export function lockLandscapeOrientation(): () => void {
  const orientation = screenOrientation()
  void orientation?.lock?.('landscape').catch(() => {})
  return () => {
    try {
      orientation?.unlock()
    } catch (error) {
      reportError('orientation', error)
    }
  }
}
