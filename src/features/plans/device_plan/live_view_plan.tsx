import { CloudProvider } from '../../../cloud/cloud_provider'
import type { Inquiry } from '../../../cloud/operation'
import { addFeatureSubscription, removeFeatureSubscription } from '../../../cloud/operations/plan_changes'
import { getCameraPlanById } from '../../../cloud/operations/plans'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { type LiveViewAction, liveViewOffer } from '../../../domain/plans/live_view_offer'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type CameraPlanModel, hasLiveViewFeature } from '../../../models/camera/camera_plan_model'
import { supportsLiveView } from '../../../models/camera/device_kind'
import { liveViewFeature } from '../../../models/plans/basic_plan_model'
import { featurePrice } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { liveViewPriceText } from '../live_view_price'
import { buyLiveView } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import { Meter } from './plan_usage'

interface LiveViewPlanProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
}

/** The live minutes of the month, and what can be done about them. */
export function LiveViewPlan({ camera, plan }: LiveViewPlanProps) {
  const act = useLiveViewActions(camera, plan)
  const offer = liveViewOffer(plan, hasPermission(camera, 'changeSubscription'))
  if (!offer || !supportsLiveView(camera.model)) return null
  const feature = liveViewFeature(plan.basicPlan)
  const all = plan.liveViewDuration ?? 0
  const { secondsLeft, isGivenUp, actions } = offer
  const isUnpaid = plan.cameraPlan?.status === 'activeNotPaid'
  return (
    <section className={styles.section}>
      {secondsLeft !== undefined ? (
        <Meter
          label={
            feature && !isGivenUp
              ? texts.liveMinutesFor(formatMoney(featurePrice(feature), plan.currencyCode))
              : texts.liveMinutesLeft
          }
          value={texts.outOf(Math.floor(secondsLeft / 60), Math.floor(all / 60))}
          share={all > 0 ? secondsLeft / all : 1}
        />
      ) : (
        <p className={styles.words}>
          <span className={text.bodyLarge}>{isGivenUp ? texts.liveViewGivenUp : texts.noLiveView}</span>
          {feature && (
            <span className={`${styles.second} ${text.bodyMedium}`}>
              {liveViewPriceText(feature, plan.currencyCode)}
            </span>
          )}
        </p>
      )}
      <div className={styles.actions}>
        {actions.map(action => (
          <Button
            key={action}
            look={action === 'remove' ? 'text' : 'outlined'}
            disabled={isUnpaid && action !== 'remove'}
            onClick={() => void act(action)}
          >
            {texts.liveViewActions[action]}
          </Button>
        ))}
      </div>
    </section>
  )
}

function useLiveViewActions(camera: AppCameraModel, plan: CameraPlanModel) {
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const cloud = useInstance(CloudProvider)
  const plans = useInstance(DevicePlans)
  const cameras = useInstance(CamerasBloc)
  const feature = liveViewFeature(plan.basicPlan)

  const analytics = useInstance(PlanAnalytics)
  const change = async (isOn: boolean) => {
    if (!feature) return
    const { id } = camera
    const isKept: Inquiry = ask => ask(getCameraPlanById(id, true)).then(hasLiveViewFeature)
    const operation = isOn
      ? addFeatureSubscription(id, feature.featureId, isKept)
      : removeFeatureSubscription(id, feature.featureId)
    const done = (isOn ? texts.liveViewBought : texts.liveViewRemoved)(camera.name)
    // Also when the user has stopped waiting.
    const work = cloud.send(operation).finally(() => {
      void plans.load(id, 'after')
      void cameras.refreshItem(id)
    })
    try {
      await feedback.whileLoading(work, undefined, { done, failed: commonTexts.somethingWentWrongError })
      feedback.showMessage(done, { type: 'successful' })
      analytics.trackLiveViewChange(camera, feature, isOn)
    } catch (error) {
      feedback.showFailure(error, commonTexts.somethingWentWrongError)
    }
  }
  return async (action: LiveViewAction) => {
    switch (action) {
      case 'resume':
        analytics.trackLiveView('Live View Activate', camera)
        return change(true)
      case 'remove':
        if (await feedback.dialog(QuestionDialog, texts.removeLiveView)) await change(false)
        return
      case 'add':
      case 'renew': {
        const liveViewAction = action === 'add' ? 'activation' : 'renewWhenLeft10minutes'
        analytics.trackLiveView(action === 'add' ? 'Camera Plan - Activate Live View' : 'Settings - Renew', camera)
        await buyLiveView(router, { camera, liveViewAction, openingSource: 'planInfo' })
      }
    }
  }
}
