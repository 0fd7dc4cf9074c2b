export function vibrateBriefly(): void {
  navigator.vibrate?.(10)
}
