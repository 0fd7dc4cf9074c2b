import { createContext, type ReactNode, useContext } from 'react'
import { frameTexts as texts } from './frame_texts'
import styles from './sheet_header.module.css'

export type SheetPlace = 'closed' | 'resting' | 'full'

/** Moves the surrounding sheet. Undefined if it can't be moved. */
export const SheetMoveContext = createContext<((place: SheetPlace) => void) | undefined>(undefined)

interface SheetHeaderProps {
  readonly isFullScreen: boolean
  readonly children?: ReactNode
}

/** Handle of a draggable sheet, with further content below. A tap on the handle moves the sheet, too. */
export function SheetHeader({ isFullScreen, children }: SheetHeaderProps) {
  const moveTo = useContext(SheetMoveContext)
  return (
    <header>
      {moveTo ? (
        <button
          type="button"
          className={styles.grip}
          aria-label={isFullScreen ? texts.makeSmaller : texts.makeLarger}
          onClick={() => moveTo(isFullScreen ? 'resting' : 'full')}
        >
          <span className={styles.handle} />
        </button>
      ) : (
        <div className={styles.grip}>
          <span className={styles.handle} />
        </div>
      )}
      {children}
    </header>
  )
}
