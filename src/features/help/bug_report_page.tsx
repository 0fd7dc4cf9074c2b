import { CircleAlert, CircleCheck } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useDisposable, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import text from '../../theme/text.module.css'
import { TextArea } from '../../widgets/fields/text_area'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Icon } from '../../widgets/icons/icon'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import { BugReportUseCase } from './bug_report_use_case'
import styles from './help.module.css'
import { helpTexts } from './help_texts'

const texts = helpTexts.bugReport
const maxLength = 500

export const registerPageDependencies = (scope: DependencyScope) => scope.bind(BugReportUseCase, BugReportUseCase.make)

/** Lets the user send a bug report to the developers. Leaving the page cancels a report that is being sent. */
export default function BugReportPage({ close }: PageProps) {
  const useCase = useDependency(BugReportUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const [description, setDescription] = useState('')
  const [state, setState] = useState<'writing' | 'sending' | 'sent'>('writing')
  const sending = useDisposable(() => new Sending())
  const isEmpty = description.trim() === ''

  /**
   * The last description that was sent without getting a response. The report may have arrived, so leaving the page
   * with this description needs no confirmation.
   */
  const [unconfirmedDescription, setUnconfirmedDescription] = useState<string>()
  const isUnsent = !isEmpty && state === 'writing' && description !== unconfirmedDescription
  usePageLeaveGuard(async () => {
    if (state !== 'sending') {
      return !isUnsent || (await feedback.dialog(ConfirmationDialog, { ...texts.discard, tone: 'danger' })) === true
    }
    const question = { ...texts.stopSending, tone: 'danger' } as const
    return (await feedback.dialog(ConfirmationDialog, question, { until: sending.running })) === true
  })
  const send = async () => {
    setState('sending')
    feedback.clearMessage()
    const result = await sending.run(signal => useCase.sendReport(description, signal))
    if (result === 'cancelled') return
    analytics.track(result === 'success' ? 'Bug_Report_Sent' : 'Bug_Report_Failed')
    setState(result === 'success' ? 'sent' : 'writing')
    if (result === 'unclear') {
      setUnconfirmedDescription(description)
      feedback.showMessage(texts.unclearError, { type: 'error', staticText: true })
    }
    if (result === 'noInternet') feedback.showMessage(texts.noInternetConnectionError, { staticText: true })
    if (result === 'unknown') {
      feedback.showMessage(commonTexts.somethingWentWrongError, { type: 'error', staticText: true })
    }
  }
  if (state === 'sent') {
    return (
      <PageFrame
        title={texts.buttonTitle}
        bottom={
          <Button look="filled" onClick={() => close()}>
            {commonTexts.actionDone}
          </Button>
        }
      >
        <PlaceholderWidget
          image={CircleCheck}
          title={texts.confirmedTitle}
          message={texts.confirmedSubTitle}
          ignoreConnectivity
        />
      </PageFrame>
    )
  }
  return (
    <PageFrame
      title={texts.buttonTitle}
      bottom={
        <Button look="filled" disabled={isEmpty} isWorking={state === 'sending'} onClick={() => void send()}>
          {texts.send}
        </Button>
      }
    >
      <TextArea
        label={texts.formLabel}
        placeholder={texts.formHintText}
        value={description}
        onValue={setDescription}
        maxLength={maxLength}
        readOnly={state === 'sending'}
      />
      <p className={`${styles.note} ${text.bodyMedium}`}>
        <Icon of={CircleAlert} size={20} />
        {texts.warningMessage}
      </p>
      <p className={`${styles.note} ${text.bodyMedium}`}>{texts.disclaimerMessage}</p>
    </PageFrame>
  )
}

/** The request that sends the report. It's aborted when the page closes. */
class Sending {
  running: Promise<unknown> | undefined
  #abort = new AbortController()

  run<T>(send: (signal: AbortSignal) => Promise<T>): Promise<T> {
    this.#abort = new AbortController()
    const run = send(this.#abort.signal)
    this.running = run
    return run
  }

  dispose(): void {
    this.#abort.abort()
  }
}
