/** Vibrates briefly, on phones that support it. */
export function vibrateBriefly(): void {
  navigator.vibrate?.(10)
}
