import { useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { RadioRow } from '../../../widgets/fields/radio_and_checkbox_rows'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { useOnPageAbandoned } from '../analytics/use_on_page_abandoned'
import type { OffboardingSurveyPageArgs } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { getPauseOrRemovalReasons, getPauseOrRemovalReasonText } from './pause_or_removal_reasons'

/**
 * Asks why a device is removed or paused. The user can skip the question about a pause, since the pause is already
 * saved.
 */
export default function OffboardingSurveyPage({ argument, close }: PageProps<OffboardingSurveyPageArgs, number>) {
  const { camera, action } = argument
  const analytics = useDependency(AnalyticsUseCase)
  const deviceAnalytics = useDependency(PlanAnalytics)
  const hasNewDesign = useFeatureFlag('newSubscriptionOnboardingFlow')
  const [reason, setReason] = useState<number>()
  const isRemoval = action === 'deviceRemoval'
  const title = isRemoval ? texts.surveyTitle.remove : texts.surveyTitle.suspension
  const visit = useOnPageAbandoned(() => {
    if (isRemoval) analytics.track('Device_Remove_Cancel')
    else deviceAnalytics.track('Device_Suspend_Survey_Cancel', camera)
  })
  const submit = () => {
    if (reason === undefined) return
    const answer = getPauseOrRemovalReasonText(reason)
    if (isRemoval) {
      deviceAnalytics.track('Device Remove_Confirm', camera, { 'Camera Remove Reason': answer })
      analytics.track('Device_Remove_Confirm')
    } else {
      const event = hasNewDesign ? 'Survey_Submit' : 'Confirm'
      deviceAnalytics.track(`Device_Suspend_${event}`, camera, { 'Suspension Reason': answer })
    }
    // Unless `isDone` is true, closing the page sends the event for a canceled survey. For a pause, this event is
    // sent even if the user has answered.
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
        {getPauseOrRemovalReasons(action).map(({ code, text }) => (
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
