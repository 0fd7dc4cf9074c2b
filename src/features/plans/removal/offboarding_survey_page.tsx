import { useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useInstance } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { RadioRow } from '../../../widgets/fields/option_row'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { useVisit } from '../analytics/use_visit'
import type { OffboardingSurveyPageArgs } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { reasonsFor, reasonText } from './offboarding_reasons'

/** Asks why a device is given up or paused. A pause has begun by then, so that its question can be left open. */
export default function OffboardingSurveyPage({ argument, close }: PageProps<OffboardingSurveyPageArgs, number>) {
  const analytics = useInstance(AnalyticsUseCase)
  const [reason, setReason] = useState<number>()
  const isRemoval = argument.action === 'deviceRemoval'
  const title = isRemoval ? texts.surveyTitle.remove : texts.surveyTitle.suspension
  const visit = useVisit(() => analytics.track(isRemoval ? 'Device_Remove_Cancel' : 'Device_Suspend_Survey_Cancel'))
  const submit = () => {
    if (reason === undefined) return
    const said = reasonText(reason)
    if (isRemoval) {
      analytics.track('Device Remove_Confirm', { 'Camera Remove Reason': said })
      analytics.track('Device_Remove_Confirm')
    } else analytics.track('Device_Suspend_Survey_Submit', { 'Suspension Reason': said })
    // Of a pause reports count each time that the question is closed, answered or not.
    visit.isDone = isRemoval
    close(reason)
  }
  return (
    <PageFrame
      title={title}
      bottom={
        <>
          <Button
            look="filled"
            tone={isRemoval ? 'danger' : 'usual'}
            disabled={reason === undefined}
            onClick={submit}
            data-testid="confirmOffboardingCameraRemove"
          >
            {isRemoval ? texts.actionRemoveDevice : texts.actionSend}
          </Button>
          {!isRemoval && <Button onClick={() => close()}>{texts.actionSkip}</Button>}
        </>
      }
    >
      <div role="radiogroup" aria-label={title} data-testid="offboardingSurveyList">
        {reasonsFor(argument.action).map(({ code, text }) => (
          <RadioRow
            key={code}
            name="reason"
            label={text}
            isOn={code === reason}
            onChoose={() => setReason(code)}
            testId="offboardingSurveyListItem"
          />
        ))}
      </div>
    </PageFrame>
  )
}
