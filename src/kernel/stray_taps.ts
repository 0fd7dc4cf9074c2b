/** What a finger does to the page, in the order in which a browser tells of one tap. */
const events = [
  'pointerdown',
  'touchstart',
  'pointerup',
  'touchend',
  'mousedown',
  'mouseup',
  'click',
] as const satisfies readonly (keyof WindowEventMap)[]

const doubleTapMs = 300
const reachPx = 24

interface Tap {
  readonly x: number
  readonly y: number
  readonly control: Element | undefined
  readonly open: readonly unknown[]
  endedAt: number
}

/**
 * Many people tap everything twice, and gloves and old screens do so by themselves. When the first tap has opened or
 * closed something, the second one would open it again, or meet what has come under the finger and was never seen: it does
 * nothing. `whatIsOpen` gives values that are others after such a change, also before the screen shows it.
 */
export function ignoreStrayTaps(window: Window, whatIsOpen: () => readonly unknown[]): void {
  let tap: Tap | undefined
  let isStray = false

  const begin = ({ clientX: x, clientY: y, pointerType, timeStamp, target }: PointerEvent) => {
    const control = controlOf(target)
    const open = whatIsOpen()
    const isSecond =
      pointerType === 'touch' &&
      tap !== undefined &&
      timeStamp - tap.endedAt < doubleTapMs &&
      Math.hypot(x - tap.x, y - tap.y) < reachPx
    const isOther = control !== tap?.control || open.some((each, at) => each !== tap?.open[at])
    // What folds open must not fold back at once.
    const isFolding = control?.hasAttribute('aria-expanded') ?? false
    isStray = isSecond && (isOther || isFolding)
    if (!isStray) tap = { x, y, control, open, endedAt: Number.NEGATIVE_INFINITY }
  }
  const watch = (event: UIEvent) => {
    if (event.type === 'pointerdown') begin(event as PointerEvent)
    if (event.type === 'pointerup' && tap) tap.endedAt = event.timeStamp
    // The keyboard clicks without a finger.
    const isTyped = event.type === 'click' && event.detail === 0
    if (!isStray || isTyped) return
    event.stopImmediatePropagation()
    if (!isPassive(event.type)) event.preventDefault()
  }
  for (const type of events) window.addEventListener(type, watch, { capture: true, passive: isPassive(type) })
}

/** Else every scrolling would wait for the page's word. */
const isPassive = (type: string) => type.startsWith('touch')

const controlOf = (target: EventTarget | null): Element | undefined =>
  (target instanceof Element && target.closest('button, a, label, input, textarea, [role]')) || undefined
