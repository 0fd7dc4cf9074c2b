/** Remembers where the map was before the app moved it, for each reason (such as an open card) that still applies. */
export class SavedMapViewports<View> {
  readonly #views = new Map<string, View>()

  /**
   * Keeps only the first view for a reason: after viewing several devices, the map returns to where it was before all of
   * them.
   */
  save(reason: string, view: View): void {
    if (!this.#views.has(reason)) this.#views.set(reason, view)
  }

  /**
   * Returns the view to go back to. If a later reason still applies, returns undefined and keeps the view for that reason.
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

  /** Call this when the user has moved the map, so that the app doesn't move it back. */
  clear(): void {
    this.#views.clear()
  }
}
