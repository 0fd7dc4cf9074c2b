import { X } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { commonTexts } from '../../../kernel/common_texts'
import { useInstance, useLeaveGuard } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import { keepAwake } from '../../../platform/wake_lock'
import text from '../../../theme/text.module.css'
import { BarAction } from '../../../widgets/frames/app_bar'
import { ModeBanner } from '../../../widgets/frames/mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { StepBody, StepImage } from '../../../widgets/frames/step_body'
import type { IconShape } from '../../../widgets/icons/icon'
import { Ring } from '../../../widgets/touch/ring'
import { calibrationTexts as texts } from './calibration_texts'
import styles from './step_page.module.css'

interface StepPageProps {
  readonly title: string
  /** The phone's own back does the same. */
  readonly onHide: () => void
  readonly bottom?: ReactNode
  readonly children: ReactNode
}

/** A page for somebody who stands at the feeder, does one thing after the other, and may leave at any time. */
export function StepPage({ title, onHide, bottom, children }: StepPageProps) {
  useLeaveGuard(() => {
    onHide()
    return false
  })
  return (
    <PageFrame
      title={title}
      hasBack={false}
      actions={<BarAction icon={X} label={commonTexts.actionClose} onTap={onHide} testId="calibration_hide" />}
      banner={<ModeBanner />}
      bottom={bottom}
    >
      <StepBody>{children}</StepBody>
    </PageFrame>
  )
}

interface StepProps {
  readonly image: IconShape
  /** "Step 2 of 5" */
  readonly progress?: string
  readonly title: string
  readonly words?: string
  /** What went wrong before, above all else. */
  readonly fault?: string | undefined
  readonly children?: ReactNode
}

export function StepView({ image, progress, title, words, fault, children }: StepProps) {
  return (
    <>
      <StepImage of={image} />
      {progress && <p className={`${styles.quiet} ${text.bodyMedium}`}>{progress}</p>}
      <h2 className={text.headlineSmall}>{title}</h2>
      {fault && (
        <p className={`${styles.fault} ${text.bodyLarge}`} role="alert">
          {fault}
        </p>
      )}
      {words && <p className={text.bodyLarge}>{words}</p>}
      {children}
    </>
  )
}

interface MeasuringProps {
  readonly words: string
  readonly hint: string
}

/** Goes on also while nobody can ask how far it is. */
export function FeederMeasuringView({ words }: Pick<MeasuringProps, 'words'>) {
  const isLineLost = useValue(useInstance(CalibrationUseCase).isLineLost)
  return <MeasuringView words={words} hint={isLineLost ? texts.lineLost : texts.keepClosed} />
}

/** Something that only the feeder can do. The screen stays lit: fingers in gloves don't wake it. */
export function MeasuringView({ words, hint }: MeasuringProps) {
  useEffect(keepAwake, [])
  return (
    <div className={styles.measuring} role="status">
      <Ring size={48} isAtOnce />
      <p className={text.titleLarge}>{words}</p>
      <p className={`${styles.quiet} ${text.bodyLarge}`}>{hint}</p>
    </div>
  )
}
