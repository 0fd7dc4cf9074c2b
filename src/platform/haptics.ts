/** A tick that the finger feels, on phones that can. */
export function tick(): void {
  navigator.vibrate?.(10)
}
