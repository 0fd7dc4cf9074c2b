import { type ReactNode, useContext, useEffect, useEffectEvent, useRef, useState } from 'react'
import { MoveBottomSheetContext } from '../../../widgets/frames/draggable_sheet_header'
import { Button } from '../../../widgets/touch/button'
import { mapObjectTexts as texts } from './objects_texts'

interface AdvancedProps {
  readonly isFullScreen: boolean
  readonly startsOpen?: boolean
  readonly isDisabled?: boolean
  /** Called when the section opens, and also if it's open from the start. */
  readonly onOpen?: () => void
  readonly onFold?: () => void
  readonly children: ReactNode
}

/**
 * Folded section with the details that most people don't need each time. Opening it makes the sheet fill the screen;
 * pulling the sheet down folds it again.
 */
export function MoreMarkerDetailsSection(props: AdvancedProps) {
  const { isFullScreen, startsOpen = false, isDisabled, onOpen, onFold, children } = props
  const moveTo = useContext(MoveBottomSheetContext)
  const [isOpen, setOpen] = useState(startsOpen)
  const wasFull = useRef(isFullScreen)
  const fold = useEffectEvent(() => {
    if (isOpen) onFold?.()
    setOpen(false)
  })
  useEffect(() => {
    if (wasFull.current && !isFullScreen) fold()
    wasFull.current = isFullScreen
  }, [isFullScreen])
  const start = useEffectEvent(() => {
    if (!startsOpen) return
    onOpen?.()
    moveTo?.('full')
  })
  useEffect(() => start(), [])
  if (isOpen) return children
  const open = () => {
    onOpen?.()
    setOpen(true)
    moveTo?.('full')
  }
  return (
    <Button look="outlined" disabled={isDisabled} onClick={open}>
      {texts.moreDetails}
    </Button>
  )
}
