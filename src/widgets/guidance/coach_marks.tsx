import { Popover } from '@base-ui/react/popover'
import { X } from 'lucide-react'
import { type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { useBackHandler } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { IconButton } from '../touch/button'
import styles from './coach_marks.module.css'
import { watchVisibleElementPosition } from './watch_visible_element_position'

export interface CoachMarkData {
  readonly control: RefObject<HTMLElement | null>
  readonly title: string
  readonly text: string
}

export interface CoachMarksProps {
  readonly marks: readonly CoachMarkData[]
  /** `tour` dims everything except the control, `bubble` dims nothing. */
  readonly look: 'tour' | 'bubble'
  readonly onShown?: () => void
  /** Called whenever a mark appears. The returned function is called when it disappears. */
  readonly whileShown?: (() => () => void) | undefined
  /**
   * Called when the user has tapped the last control (`control`) or has dismissed a mark (`beside`). The parent should
   * then remove this component, so that no further marks appear.
   */
  readonly onEnd: (by: 'control' | 'beside') => void
}

const marginPx = 8

/**
 * Explains controls one after the other, in a popup next to each control. Hides the popup while the control isn't
 * visible. With the look `tour`, the user can't tap any other control on the page.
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
    const subscription = watchVisibleElementPosition(() => control.current).subscribe(setPlace)
    return () => {
      subscription.unsubscribe()
      setPlace(undefined)
    }
  }, [control])
  const wasShown = useRef(false)
  const onAppear = useEffectEvent(() => {
    if (!wasShown.current) onShown?.()
    wasShown.current = true
    return whileShown?.()
  })
  const handleTap = useEffectEvent(({ target }: MouseEvent) => {
    if (!(target instanceof Node) || popup.current?.contains(target)) return
    if (!control?.current?.contains(target)) end()
    else if (at + 1 === marks.length) onEnd('control')
    else setAt(at + 1)
  })
  useEffect(() => {
    if (!isShown) return
    const finish = onAppear()
    const tap = (event: MouseEvent) => handleTap(event)
    document.addEventListener('click', tap, { capture: true })
    return () => {
      document.removeEventListener('click', tap, { capture: true })
      finish?.()
    }
  }, [isShown])

  const anchor = useMemo(() => place && { getBoundingClientRect: () => highlightedArea(place, look) }, [place, look])
  if (!mark || !place || !anchor) return null
  return (
    <Popover.Root open onOpenChange={(_, { reason }) => reason === 'escape-key' && end()}>
      <Popover.Portal>
        {look === 'tour' && <div className={styles.shade} style={{ clipPath: holeAt(highlightedArea(place, look)) }} />}
        <Popover.Positioner
          className={styles.place}
          anchor={anchor}
          positionMethod="fixed"
          side="top"
          sideOffset={12}
          collisionPadding={marginPx}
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

/** Returns the area to highlight: the control and, with the look `tour`, a margin around it. */
function highlightedArea(place: DOMRect, look: CoachMarksProps['look']): DOMRect {
  const margin = look === 'tour' ? marginPx : 0
  return new DOMRect(place.x - margin, place.y - margin, place.width + 2 * margin, place.height + 2 * margin)
}

/**
 * Clip path that cuts a hole into the dark layer over the page. The user can tap the explained control through it.
 * Round controls get a round hole.
 */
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
