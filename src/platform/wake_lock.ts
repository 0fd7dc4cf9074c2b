/** Keeps the screen on, if the phone supports it. Returns a function that ends this. */
export function keepPhoneScreenOn(): () => void {
  const lock = navigator.wakeLock?.request('screen').catch(() => undefined)
  return () => void lock?.then(held => held?.release())
}
