import {
  animationFrames,
  defer,
  distinctUntilChanged,
  endWith,
  filter,
  fromEvent,
  interval,
  map,
  merge,
  NEVER,
  type Observable,
  repeat,
  startWith,
  switchMap,
  take,
  takeWhile,
} from 'rxjs'

const idleMs = 700

/** Position of the control. Undefined if it is covered or outside the screen. */
function visiblePosition(control: Element | null): DOMRect | undefined {
  const place = control?.getBoundingClientRect()
  if (!control || !place?.width || !place.height) return undefined
  const top = document.elementFromPoint(place.x + place.width / 2, place.y + place.height / 2)
  return top && control.contains(top) ? place : undefined
}

/** Emits once when the control is visible, nothing has scrolled for a moment and no finger is down. */
function whenIdle(find: () => Element | null): Observable<unknown> {
  const moves = ['pointerdown', 'pointerup', 'pointercancel', 'scroll', 'keydown', 'resize']
  return merge(...moves.map(type => fromEvent(globalThis.window, type, { capture: true }))).pipe(
    map(({ type }) => type),
    startWith('start'),
    switchMap(type => (type === 'pointerdown' ? NEVER : interval(idleMs))),
    filter(() => visiblePosition(find()) !== undefined),
    take(1),
  )
}

const isSamePlace = (a: DOMRect | undefined, b: DOMRect | undefined): boolean =>
  a?.x === b?.x && a?.y === b?.y && a?.width === b?.width && a?.height === b?.height

/**
 * Emits the position of a control while it is visible, starting when the page is idle. Emits undefined when it
 * disappears.
 */
export function watchVisibleElementPosition(find: () => Element | null): Observable<DOMRect | undefined> {
  const positions = defer(() => whenIdle(find)).pipe(
    switchMap(() => animationFrames().pipe(map(() => visiblePosition(find())))),
    takeWhile(place => place !== undefined),
    endWith(undefined),
    repeat(),
  )
  return positions.pipe(distinctUntilChanged(isSamePlace))
}
