/** A double tap takes no longer, and its taps are no further apart. */
const doubleTapMs = 300
const reachPx = 24

const controls = 'button, a, input, label, [role]'

interface Tap {
  readonly time: number
  readonly x: number
  readonly y: number
  readonly on: EventTarget | null
}

/**
 * With gloves on, or in a hurry, one tap easily becomes two. The second was meant for what the first one hit: when
 * something else stands there by then, because a menu, dialog or page opened or closed, it does nothing. Nor does it close
 * again what the first has opened.
 */
export function ignoreStrayTaps(window: Window): void {
  let last: Tap | undefined
  let isStray = false
  const follow = ({ pointerType, timeStamp: time, clientX: x, clientY: y, target }: PointerEvent) => {
    isStray = false
    if (pointerType === 'mouse') return
    const on = (target instanceof Element && target.closest(controls)) || target
    const isSecond = last && time - last.time < doubleTapMs && Math.hypot(x - last.x, y - last.y) < reachPx
    isStray = Boolean(isSecond && (last?.on !== on || (on instanceof Element && on.hasAttribute('aria-expanded'))))
    last = { time, x, y, on: isStray && last ? last.on : on }
  }
  const stop = (event: Event) => {
    if (!isStray) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // What comes without a finger, from a keyboard or screen reader, always counts.
    if (event.type === 'click') isStray = false
  }
  window.addEventListener('pointerdown', follow, { capture: true })
  for (const kind of ['mousedown', 'click']) window.addEventListener(kind, stop, { capture: true })
}
