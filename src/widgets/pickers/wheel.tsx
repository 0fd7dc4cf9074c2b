import {
  type MouseEvent,
  memo,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { onScrollEnd } from '../../platform/scroll_end'
import styles from './wheel.module.css'

/** Several wheels beside each other, with one band over what is chosen. */
export function Wheels({ children }: { readonly children: ReactNode }) {
  return (
    <div className={styles.room}>
      <div className={styles.wheels}>{children}</div>
    </div>
  )
}

/** What stands between two wheels, such as the colon of a time. */
export function WheelSign({ children }: { readonly children: string }) {
  return (
    <span className={styles.sign} aria-hidden="true">
      {children}
    </span>
  )
}

interface WheelProps {
  /** What screen readers call it: "Hour". */
  readonly label: string
  /** Give it the same list as long as nothing in it changes. */
  readonly items: readonly string[]
  readonly index: number
  /** Called for each item that comes under the band, also while the wheel turns: who saves meanwhile saves what they see. */
  readonly onChange: (index: number) => void
}

/**
 * A drum of texts that settles on one of them. The browser scrolls and snaps, apart from our code, so the wheel follows
 * the finger however busy the phone is. Keys and screen readers get a slider in the same place.
 */
export function Wheel(props: WheelProps) {
  const { label, items, index, onChange } = props
  const { scroller, rollTo } = useTurning(props)
  return (
    <div className={styles.wheel}>
      <input
        type="range"
        className={styles.slider}
        aria-label={label}
        aria-valuetext={items[index] ?? ''}
        min={0}
        max={Math.max(items.length - 1, 0)}
        value={index}
        onChange={event => onChange(event.target.valueAsNumber)}
      />
      <div ref={scroller} className={styles.scroller} aria-hidden="true" tabIndex={-1} onClick={rollTo}>
        <Items items={items} />
      </div>
    </div>
  )
}

const Items = memo(function Items({ items }: { readonly items: readonly string[] }) {
  return items.map(item => (
    <div key={item} className={styles.item}>
      {item}
    </div>
  ))
})

/** A finger that rests says nothing, so this is a guess. A wrong one does no harm. */
const restMs = 150

interface Turning {
  readonly scroller: RefObject<HTMLDivElement | null>
  /** Brings a touched item under the band. */
  readonly rollTo: (touch: MouseEvent) => void
}

/** Tells what comes under the band, and brings there what the owner wants as soon as nobody turns the wheel. */
function useTurning({ items, index, onChange }: WheelProps): Turning {
  const scroller = useRef<HTMLDivElement>(null)
  const shown = useRef(index)
  /** Where we put it ourselves: the scrolling that follows is nobody's wish. */
  const placed = useRef<number>(undefined)
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)
  /** On the way to a touched item, which counts at once; those that pass don't. */
  const isRolling = useRef(false)

  const place = useEffectEvent(() => {
    const wheel = scroller.current
    if (!wheel || resting.current || isRolling.current) return
    shown.current = index
    wheel.scrollTop = index * rowHeightOf(wheel, items.length)
    placed.current = wheel.scrollTop
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list has other places
  useLayoutEffect(() => place(), [index, items])

  const turned = useEffectEvent((wheel: HTMLElement) => {
    const at = Math.round(wheel.scrollTop / rowHeightOf(wheel, items.length))
    if (isRolling.current || at === shown.current || !items[at]) return
    shown.current = at
    onChange(at)
  })
  const restSoon = useEffectEvent(() => {
    clearTimeout(resting.current)
    resting.current = setTimeout(() => {
      resting.current = undefined
      place()
    }, restMs)
  })
  useEffect(() => {
    const wheel = scroller.current
    if (!wheel) return
    const onScroll = () => {
      if (wheel.scrollTop === placed.current) return
      placed.current = undefined
      restSoon()
      turned(wheel)
    }
    const takeHold = () => {
      isRolling.current = false
    }
    const arrive = () => {
      if (!isRolling.current) return
      isRolling.current = false
      place()
    }
    wheel.addEventListener('scroll', onScroll, { passive: true })
    const forgetEnd = onScrollEnd(wheel, arrive)
    wheel.addEventListener('pointerdown', takeHold)
    return () => {
      wheel.removeEventListener('scroll', onScroll)
      forgetEnd()
      wheel.removeEventListener('pointerdown', takeHold)
      clearTimeout(resting.current)
      resting.current = undefined
    }
  }, [])

  const rollTo = ({ target }: MouseEvent) => {
    const wheel = scroller.current
    const at = wheel ? [...wheel.children].indexOf(target as Element) : -1
    if (!wheel || at < 0 || at === shown.current) return
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    wheel.scrollTo({ top: at * rowHeightOf(wheel, items.length), behavior: isCalm ? 'auto' : 'smooth' })
    isRolling.current = true
    shown.current = at
    onChange(at)
  }
  return { scroller, rollTo }
}

function rowHeightOf(wheel: Element, count: number): number {
  return count > 1 ? (wheel.scrollHeight - wheel.clientHeight) / (count - 1) : 1
}
