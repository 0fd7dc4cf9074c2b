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

const never = Number.NEGATIVE_INFINITY

type Place = Pick<PointerEvent, 'clientX' | 'clientY'>

interface Tap extends Place {
  /** What there was then: the control with its state, and what was open. */
  readonly met: readonly unknown[]
}

const isNear = (one: Place, other: Place | undefined): boolean =>
  other !== undefined && Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < reachPx

/**
 * Many people tap everything twice, and gloves and old screens do so by themselves. When the first tap has changed
 * something, the second one would take it back, open it again, or meet what has come under the finger and was never seen:
 * it does nothing. `whatIsOpen` gives values that are others when something opens or closes, also before the screen shows it.
 */
export function ignoreStrayTaps(window: Window, whatIsOpen: () => readonly unknown[]): void {
  let tap: Tap | undefined
  let endedAt = never
  let isStray = false

  const begin = (event: PointerEvent) => {
    const met = [...controlWithState(event.target), ...whatIsOpen()]
    const isSecond = event.pointerType === 'touch' && event.timeStamp - endedAt < doubleTapMs && isNear(event, tap)
    isStray = isSecond && met.some((each, at) => each !== tap?.met[at])
    if (!isStray) tap = { clientX: event.clientX, clientY: event.clientY, met }
  }
  const watch = (event: UIEvent) => {
    if (event.type === 'pointerdown') begin(event as PointerEvent)
    // Who swipes, and swipes again, means both.
    if (event.type === 'pointerup') endedAt = isNear(event as PointerEvent, tap) ? event.timeStamp : never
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

/** Some buttons have no state of their own, but are named after what they do next. */
const states = ['aria-label', 'aria-pressed', 'aria-checked', 'aria-expanded'] as const

function controlWithState(target: EventTarget | null): readonly unknown[] {
  const control = target instanceof Element ? target.closest('button, a, label, input, textarea, [role]') : null
  const box = control instanceof HTMLLabelElement ? control.control : control
  const isChecked = box instanceof HTMLInputElement && box.checked
  return [control, isChecked, ...states.map(state => control?.getAttribute(state))]
}
