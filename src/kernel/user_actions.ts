import { fromEvent, merge, type Observable } from 'rxjs'
import type { BackButtonHandlerStack } from './back_button'

/** A tap starts with `pointerdown`. Screen readers may only fire `click`. */
const events = ['pointerdown', 'keydown', 'click'] as const

/** Emits when the user taps something, presses a key or goes back. */
export const watchUserActions = (page: Document, backButton: BackButtonHandlerStack): Observable<unknown> =>
  merge(backButton.presses, ...events.map(type => fromEvent(page, type, { capture: true, passive: true })))
