import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { SheetMoveContext } from '../../../widgets/frames/sheet_header'
import { Button } from '../../../widgets/touch/button'
import { objectsTexts as texts } from './objects_texts'

interface AdvancedProps {
  readonly isFullScreen: boolean
  readonly startsOpen?: boolean
  readonly isDisabled?: boolean
  readonly onOpen?: () => void
  readonly children: ReactNode
}

/** What most people don't need each time. It takes the whole screen, and folds when the sheet is pulled down. */
export function AdvancedPart({ isFullScreen, startsOpen = false, isDisabled, onOpen, children }: AdvancedProps) {
  const moveTo = useContext(SheetMoveContext)
  const [isOpen, setOpen] = useState(startsOpen)
  const wasFull = useRef(isFullScreen)
  useEffect(() => {
    if (wasFull.current && !isFullScreen) setOpen(false)
    wasFull.current = isFullScreen
  }, [isFullScreen])
  const opening = useRef(startsOpen ? moveTo : undefined)
  useEffect(() => opening.current?.('full'), [])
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
