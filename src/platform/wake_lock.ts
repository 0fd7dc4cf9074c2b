/** Keeps the screen lit until the function that it gives is called. Phones that can't go dark as usual. */
export function keepAwake(): () => void {
  const lock = navigator.wakeLock?.request('screen').catch(() => undefined)
  return () => void lock?.then(held => held?.release())
}
