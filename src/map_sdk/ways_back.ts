/** Where the map was before the app took it elsewhere, for each reason that still holds. */
export class WaysBack<View> {
  readonly #views = new Map<string, View>()

  /** The first time counts: who goes from one device to the next comes back to where they were before both. */
  note(reason: string, view: View): void {
    if (!this.#views.has(reason)) this.#views.set(reason, view)
  }

  /** The view to go back to. None while a later reason holds: that one leads back further then. */
  take(reason: string): View | undefined {
    const reasons = [...this.#views.keys()]
    const view = this.#views.get(reason)
    const next = reasons[reasons.indexOf(reason) + 1]
    this.#views.delete(reason)
    if (!view || next === undefined) return view
    this.#views.set(next, view)
    return undefined
  }

  /** The user has moved the map: it's where they want it. */
  forget(): void {
    this.#views.clear()
  }
}
