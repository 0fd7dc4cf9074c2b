import { useState } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import text from '../../theme/text.module.css'
import { MultilineField } from '../../widgets/fields/multiline_field'
import { RadioRow } from '../../widgets/fields/radio_and_checkbox_rows'
import { PageFrame } from '../../widgets/frames/page_frame'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import styles from './after_wizard_banner_page.module.css'
import { troubleshootingTexts as texts } from './troubleshooting_texts'

const maxLength = 99

/** Asks whether the troubleshooting wizard has helped and, if not, what is still wrong. */
export default function AfterWizardBannerPage({ close }: PageProps) {
  const analytics = useDependency(AnalyticsUseCase)
  const { isDemoMode } = useDependency(CloudProvider)
  const [hasHelped, setHasHelped] = useState(true)
  const [feedback, setFeedback] = useState('')
  const [isSent, setIsSent] = useState(false)
  const isTooLong = feedback.length > maxLength

  const submit = () => {
    if (!isDemoMode) {
      analytics.track('wizard_feedback', { wizard_helps: String(hasHelped), ...(!hasHelped && { feedback: feedback }) })
    }
    setIsSent(true)
  }
  if (isSent) {
    return (
      <PageFrame
        title={texts.afterWizardDialogTitle}
        bottom={
          <Button look="filled" onClick={() => close()}>
            {commonTexts.actionOk}
          </Button>
        }
      >
        <PlaceholderWidget
          title={texts.afterWizardDialogSubmissionTitle}
          message={texts.afterWizardDialogSubmissionContent}
          ignoreConnectivity
        />
      </PageFrame>
    )
  }
  return (
    <PageFrame
      title={texts.afterWizardDialogTitle}
      bottom={
        <Button look="filled" disabled={!hasHelped && (feedback === '' || isTooLong)} onClick={submit}>
          {texts.actionSubmit}
        </Button>
      }
    >
      <div className={styles.page}>
        <h2 className={text.headlineSmall}>{texts.afterWizardDialogContent}</h2>
        <div role="radiogroup" aria-label={texts.afterWizardDialogContent}>
          {[true, false].map(answer => (
            <RadioRow
              key={String(answer)}
              name="helped"
              label={texts.afterWizardDialogAnswers[answer ? 'yes' : 'no']}
              isOn={answer === hasHelped}
              onChoose={() => setHasHelped(answer)}
            />
          ))}
        </div>
        {!hasHelped && (
          <MultilineField
            label={texts.afterWizardDialogTextFieldLabel}
            value={feedback}
            minLines={2}
            maxLines={8}
            autoFocus
            onValue={setFeedback}
            error={isTooLong ? texts.afterWizardDialogTextFieldError : undefined}
          />
        )}
      </div>
    </PageFrame>
  )
}
