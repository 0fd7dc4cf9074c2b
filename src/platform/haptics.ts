/** Vibrates briefly, on phones that support it. */
export function tick(): void {
  navigator.vibrate?.(10)
}
