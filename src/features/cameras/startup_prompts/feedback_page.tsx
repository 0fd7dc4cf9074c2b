import { useState } from 'react'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, usePageLeaveGuard } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import text from '../../../theme/text.module.css'
import { TextArea } from '../../../widgets/fields/text_area'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import type { FeedBackPageResult } from '../cameras_routes'
import styles from './feedback_page.module.css'
import { RateAppBloc } from './rate_app_bloc'
import { rateAppTexts as texts } from './rate_app_texts'

/** Lets the user send feedback about the app. The text stays until it has been sent. */
export default function FeedbackPage({ close }: PageProps<void, FeedBackPageResult>) {
  const bloc = useDependency(RateAppBloc)
  const feedback = useDependency(Feedback)
  const [message, setMessage] = useState('')
  const [state, setState] = useState<'writing' | 'sending' | 'failed'>('writing')
  const isEmpty = message.trim() === ''

  usePageLeaveGuard(async () => {
    if (isEmpty) return true
    return (await feedback.dialog(ConfirmationDialog, { ...texts.discard, tone: 'danger' })) === true
  })
  const send = async () => {
    setState('sending')
    try {
      await bloc.leaveFeedback(message)
      close('success')
    } catch (error) {
      AppLogger.w(`Failed to send feedback: ${error}`)
      setState('failed')
    }
  }
  return (
    <PageFrame
      title={texts.sendFeedbackTitle}
      bottom={
        <Button look="filled" disabled={isEmpty} isWorking={state === 'sending'} onClick={() => void send()}>
          {texts.sendFeedback}
        </Button>
      }
    >
      <TextArea
        label={texts.sendFeedbackHint}
        placeholder={texts.sendFeedbackEditTitle}
        value={message}
        onValue={setMessage}
        readOnly={state === 'sending'}
      />
      {state === 'failed' && (
        <p className={`${styles.failed} ${text.bodyMedium}`} role="alert">
          {texts.sendFeedbackFail}
        </p>
      )}
    </PageFrame>
  )
}
