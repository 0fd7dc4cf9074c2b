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

const restMs = 700

/** Where the control stands, unless something lies over it or it has left the screen. */
function seenPlace(control: Element | null): DOMRect | undefined {
  const place = control?.getBoundingClientRect()
  if (!control || !place?.width || !place.height) return undefined
  const top = document.elementFromPoint(place.x + place.width / 2, place.y + place.height / 2)
  return top && control.contains(top) ? place : undefined
}

/** Tells once when the control is in sight, the page stands still, and nobody is touching it. */
function atRest(find: () => Element | null): Observable<unknown> {
  const moves = ['pointerdown', 'pointerup', 'pointercancel', 'scroll', 'keydown', 'resize']
  return merge(...moves.map(type => fromEvent(globalThis.window, type, { capture: true }))).pipe(
    map(({ type }) => type),
    startWith('start'),
    switchMap(type => (type === 'pointerdown' ? NEVER : interval(restMs))),
    filter(() => seenPlace(find()) !== undefined),
    take(1),
  )
}

const isSamePlace = (a: DOMRect | undefined, b: DOMRect | undefined): boolean =>
  a?.x === b?.x && a?.y === b?.y && a?.width === b?.width && a?.height === b?.height

/** Follows a control from a quiet moment on. Undefined as long as it can't be seen. */
export function placeInSight(find: () => Element | null): Observable<DOMRect | undefined> {
  const inSight = defer(() => atRest(find)).pipe(
    switchMap(() => animationFrames().pipe(map(() => seenPlace(find())))),
    takeWhile(place => place !== undefined),
    endWith(undefined),
    repeat(),
  )
  return inSight.pipe(distinctUntilChanged(isSamePlace))
}
