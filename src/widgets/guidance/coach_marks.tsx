import { Popover } from '@base-ui/react/popover'
import { X } from 'lucide-react'
import { type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { useBackHandler } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { IconButton } from '../touch/button'
import styles from './coach_marks.module.css'
import { placeInSight } from './place_in_sight'

export interface CoachMark {
  readonly control: RefObject<HTMLElement | null>
  readonly title: string
  readonly text: string
}

export interface CoachMarksProps {
  readonly marks: readonly CoachMark[]
  /** The tour dims all but the control; a bubble just hangs on it. */
  readonly look: 'tour' | 'bubble'
  readonly onShown?: () => void
  /** Begins whenever a mark comes into sight, and ends with the function that it gives. */
  readonly whileShown?: (() => () => void) | undefined
  /** The user has tapped the last control, or beside one: then they want to hear no more of it. */
  readonly onEnd: (by: 'control' | 'beside') => void
}

const roomPx = 8

/**
 * Explains controls, one after the other. A mark comes when the page stands still, stays beside its control, and isn't there
 * while that can't be seen. Every tap does what it does without it, but for those on what the tour has dimmed.
 */
export function CoachMarks({ marks, look, onShown, whileShown, onEnd }: CoachMarksProps) {
  const [at, setAt] = useState(0)
  const [place, setPlace] = useState<DOMRect>()
  const popup = useRef<HTMLDivElement>(null)
  const mark = marks[at]
  const control = mark?.control
  const isShown = place !== undefined
  const end = () => onEnd('beside')
  useBackHandler(isShown, end)

  useEffect(() => {
    if (!control) return
    const following = placeInSight(() => control.current).subscribe(setPlace)
    return () => {
      following.unsubscribe()
      setPlace(undefined)
    }
  }, [control])
  const wasShown = useRef(false)
  const begin = useEffectEvent(() => {
    if (!wasShown.current) onShown?.()
    wasShown.current = true
    return whileShown?.()
  })
  const decide = useEffectEvent(({ target }: MouseEvent) => {
    if (!(target instanceof Node) || popup.current?.contains(target)) return
    if (!control?.current?.contains(target)) end()
    else if (at + 1 === marks.length) onEnd('control')
    else setAt(at + 1)
  })
  useEffect(() => {
    if (!isShown) return
    const finish = begin()
    const tap = (event: MouseEvent) => decide(event)
    document.addEventListener('click', tap, { capture: true })
    return () => {
      document.removeEventListener('click', tap, { capture: true })
      finish?.()
    }
  }, [isShown])

  const anchor = useMemo(() => place && { getBoundingClientRect: () => litPlace(place, look) }, [place, look])
  if (!mark || !place || !anchor) return null
  return (
    <Popover.Root open onOpenChange={(_, { reason }) => reason === 'escape-key' && end()}>
      <Popover.Portal>
        {look === 'tour' && <div className={styles.shade} style={{ clipPath: holeAt(litPlace(place, look)) }} />}
        <Popover.Positioner
          className={styles.place}
          anchor={anchor}
          positionMethod="fixed"
          side="top"
          sideOffset={12}
          collisionPadding={roomPx}
        >
          <Popover.Popup ref={popup} className={styles.mark} data-look={look} initialFocus={popup}>
            <Popover.Arrow className={styles.arrow} />
            <div className={styles.head}>
              <Popover.Title className={`${styles.title} ${text.titleMedium}`}>{mark.title}</Popover.Title>
              <IconButton icon={X} aria-label={commonTexts.actionClose} onClick={end} />
            </div>
            <Popover.Description className={`${styles.text} ${text.bodyMedium}`}>{mark.text}</Popover.Description>
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  )
}

/** The tour's light leaves some room around the control; a round one is lit by a circle. */
function litPlace(place: DOMRect, look: CoachMarksProps['look']): DOMRect {
  const room = look === 'tour' ? roomPx : 0
  return new DOMRect(place.x - room, place.y - room, place.width + 2 * room, place.height + 2 * room)
}

/** The shade is cut away there, so that the finger reaches the control. */
function holeAt({ x, y, width, height }: DOMRect): string {
  const radius = Math.abs(width - height) < 4 ? width / 2 : 8
  const corner = (toX: number, toY: number) => `a${radius} ${radius} 0 0 1 ${toX} ${toY}`
  const [across, down] = [width - 2 * radius, height - 2 * radius]
  const hole = [
    `M${x + radius} ${y}h${across}`,
    `${corner(radius, radius)}v${down}`,
    `${corner(-radius, radius)}h${-across}`,
    `${corner(-radius, -radius)}v${-down}`,
    `${corner(radius, -radius)}Z`,
  ]
  return `path(evenodd, "M0 0H${innerWidth}V${innerHeight}H0Z${hole.join('')}")`
}
