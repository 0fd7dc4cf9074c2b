import { type FormEvent, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { getFeedingTimeAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import text from '../../../theme/text.module.css'
import { TextField } from '../../../widgets/fields/text_field'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { type FeederPageArgs, feedingTimeRoute } from '../feeders_routes'
import styles from './feeding_program_name_page.module.css'
import { feederPlannerTexts as texts } from './planner_texts'

/** Asks for the name of a new program. The next page asks for its first feeding time. */
export default function FeedingProgramNamePage({ argument: { camera } }: PageProps<FeederPageArgs>) {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const [name, setName] = useState('')
  const newProgram = name.trim()
  usePageLeaveGuard(async () => {
    const question = { ...texts.leave, message: texts.leave.message(true), tone: 'danger' } as const
    if (newProgram && !(await feedback.dialog(ConfirmationDialog, question))) return false
    analytics.track('AddProgram_Back', getFeedingTimeAnalyticsProperties(camera))
    return true
  })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!newProgram) return
    analytics.track('AddProgram_Next', getFeedingTimeAnalyticsProperties(camera))
    router.replace(feedingTimeRoute, { camera, target: { newProgram } })
  }
  return (
    <PageFrame
      title={texts.newProgram}
      bottom={
        <Button look="filled" type="submit" form="program_name" disabled={!newProgram}>
          {texts.next}
        </Button>
      }
    >
      <form id="program_name" className={styles.form} onSubmit={submit}>
        <p className={text.bodyLarge}>{texts.programsHint}</p>
        <TextField
          label={texts.programName}
          value={name}
          help={texts.nameHint}
          autoComplete="off"
          enterKeyHint="next"
          autoFocus
          onValue={setName}
        />
      </form>
    </PageFrame>
  )
}
