/*
 * Renders the heading above the programs and keeps in local state whether the explanation is open,
 * tracking when it is opened and when its cross closes it.
 */
import { Info, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { getFeedingPlannerAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { commonTexts } from '../../../kernel/common_texts'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import text from '../../../theme/text.module.css'
import { IconButton } from '../../../widgets/touch/button'
import { feederPlannerTexts as texts } from './planner_texts'
import styles from './programs_header.module.css'

interface ProgramsHeaderProps {
  /** The ID of the heading. */
  readonly id: string
  readonly feeder: AppCameraModel
  /** The number of programs, for analytics. */
  readonly count: number
}

/** Heading of the list of programs. Its info button opens a note that explains what a program is. */
export function ProgramsHeader({ id, feeder, count }: ProgramsHeaderProps) {
  const analytics = useDependency(AnalyticsUseCase)
  const [isNoteShown, setIsNoteShown] = useState(false)
  // Lets `close` move the focus back to the info button.
  const info = useRef<HTMLButtonElement>(null)
  const toggle = () => {
    setIsNoteShown(!isNoteShown)
    // `isNoteShown` still has its value from before the press, so false means that the note is
    // opening now. Hiding it with the same button sends no event.
    if (!isNoteShown) {
      analytics.track('Program_Planner_Info_Icon', getFeedingPlannerAnalyticsProperties(feeder, count))
    }
  }
  const close = () => {
    setIsNoteShown(false)
    // The cross disappears together with the note, which would leave keyboard users without a
    // focused element. The info button is always rendered, so it can take the focus right away.
    info.current?.focus()
    analytics.track('Program Planner_Info Cross Icon', getFeedingPlannerAnalyticsProperties(feeder, count))
  }
  // The note exists only while it is open, and `aria-expanded` on the info button announces that
  // state.
  return (
    <>
      <div className={styles.header}>
        <h2 id={id} className={text.titleMedium}>
          {texts.programs}
        </h2>
        <IconButton
          ref={info}
          icon={Info}
          aria-label={texts.aboutPrograms}
          aria-expanded={isNoteShown}
          onClick={toggle}
        />
      </div>
      {isNoteShown && (
        <div className={`${styles.note} ${text.bodyMedium}`}>
          <p>{texts.programsHint}</p>
          <IconButton icon={X} aria-label={commonTexts.actionClose} onClick={close} />
        </div>
      )}
    </>
  )
}
