/**
 * Keeps the screen on, if the phone supports it. Phones end this in the background, so it starts again when the user
 * returns. Returns a function that ends it for good.
 */
export function keepPhoneScreenOn(): () => void {
  const { wakeLock } = navigator as Partial<Navigator>
  if (!wakeLock) return () => {}
  let lock: Promise<WakeLockSentinel | undefined> | undefined
  const release = () => void lock?.then(held => held?.release())
  const renew = () => {
    release()
    lock = document.visibilityState === 'visible' ? wakeLock.request('screen').catch(() => undefined) : undefined
  }
  document.addEventListener('visibilitychange', renew)
  renew()
  return () => {
    document.removeEventListener('visibilitychange', renew)
    release()
  }
}
