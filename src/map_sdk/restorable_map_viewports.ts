/**
 * Remembers which part of the map was visible before the app moved it temporarily. Stores one view for each reason,
 * such as an open device card.
 */
export class RestorableMapViewports<View> {
  readonly #views = new Map<string, View>()

  /**
   * Saves a view, unless there already is one for the same reason. So if the user opens several device cards in a
   * row, the map later returns to the view before the first card.
   */
  save(reason: string, view: View): void {
    if (!this.#views.has(reason)) this.#views.set(reason, view)
  }

  /**
   * Returns the view to restore when `reason` ends, for example when a device card closes. Returns undefined if the
   * app has since moved the map for another reason. The map then only moves back when that reason ends.
   */
  take(reason: string): View | undefined {
    const reasons = [...this.#views.keys()]
    const view = this.#views.get(reason)
    const laterReason = reasons[reasons.indexOf(reason) + 1]
    this.#views.delete(reason)
    if (!view || laterReason === undefined) return view
    this.#views.set(laterReason, view)
    return undefined
  }

  /** Forgets the saved views, so that the app doesn't move the map back after the user has moved it. */
  clear(): void {
    this.#views.clear()
  }
}
