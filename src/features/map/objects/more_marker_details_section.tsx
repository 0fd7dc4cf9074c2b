import { type ReactNode, useContext, useEffect, useEffectEvent, useRef, useState } from 'react'
import screenReader from '../../../theme/screen_reader_only.module.css'
import { MoveBottomSheetContext } from '../../../widgets/frames/draggable_sheet_header'
import { Button } from '../../../widgets/touch/button'
import { mapObjectTexts as texts } from './objects_texts'

interface MoreMarkerDetailsSectionProps {
  readonly isFullScreen: boolean
  readonly startsOpen?: boolean
  readonly isDisabled?: boolean
  /** Called when the section opens, and also if it's open from the start. */
  readonly onOpen?: () => void
  readonly onFold?: () => void
  readonly children: ReactNode
}

const moveFocusTo = (element: HTMLElement | null) => element?.focus({ preventScroll: true })

/**
 * Folded section with the details that most people don't need each time. Opening it makes the sheet fill the screen;
 * pulling the sheet down folds it again.
 */
export function MoreMarkerDetailsSection(props: MoreMarkerDetailsSectionProps) {
  const { isFullScreen, startsOpen = false, isDisabled, onOpen, onFold, children } = props
  const moveTo = useContext(MoveBottomSheetContext)
  const [isOpen, setOpen] = useState(startsOpen)
  const [isOpenedByUser, setOpenedByUser] = useState(false)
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
  if (isOpen) {
    return (
      <>
        {/* Replaces the button that had the focus. Focusing the first field instead would open the phone's keyboard. */}
        {isOpenedByUser && (
          <h3 ref={moveFocusTo} tabIndex={-1} className={screenReader.only}>
            {texts.moreDetails}
          </h3>
        )}
        {children}
      </>
    )
  }
  const open = () => {
    onOpen?.()
    setOpen(true)
    setOpenedByUser(true)
    moveTo?.('full')
  }
  return (
    <Button look="outlined" disabled={isDisabled} onClick={open}>
      {texts.moreDetails}
    </Button>
  )
}
