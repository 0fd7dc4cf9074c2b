import type { ApiCallOutcomeCheck } from '../../cloud/api_call'
import { addFeatureSubscription, removeFeatureSubscription } from '../../cloud/api_calls/plan_changes'
import { getCameraPlanById } from '../../cloud/api_calls/plans'
import { DevicePlansStore } from '../../domain/plans/device_plans'
import { Feedback } from '../../kernel/feedback'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasLiveViewFeature } from '../../models/camera/camera_plan_model'
import type { PlanFeatureModel } from '../../models/plans/basic_camera_plan_model'
import { PlanAnalytics } from './analytics/plan_analytics'
import { plansTexts as texts } from './plans_texts'

/**
 * Removes live view from a plan, or restores it before the paid period ends. Both methods resolve to whether the change
 * was successful.
 */
export class LiveViewRemovalUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new LiveViewRemovalUseCase(get(DevicePlansStore), get(Feedback), get(PlanAnalytics)),
  )

  constructor(
    private readonly plans: Pick<DevicePlansStore, 'change'>,
    private readonly feedback: Pick<Feedback, 'change'>,
    private readonly analytics: Pick<PlanAnalytics, 'trackLiveViewChange'>,
  ) {}

  async remove(camera: AppCameraModel, feature: PlanFeatureModel): Promise<boolean> {
    const work = this.plans.change(camera.id, removeFeatureSubscription(camera.id, feature.featureId))
    const messages = { done: texts.liveViewRemoved(camera.name), failed: texts.planNotChanged }
    const isDone = await this.feedback.change(work, messages, { showsSuccess: true })
    if (isDone) this.analytics.trackLiveViewChange(camera, feature, false)
    return isDone
  }

  async restore(camera: AppCameraModel, feature: PlanFeatureModel): Promise<boolean> {
    const hasLiveView: ApiCallOutcomeCheck = ask => ask(getCameraPlanById(camera.id, true)).then(hasLiveViewFeature)
    const work = this.plans.change(camera.id, addFeatureSubscription(camera.id, feature.featureId, hasLiveView))
    const messages = { done: texts.liveViewBought(camera.name), failed: texts.planNotChanged }
    const isDone = await this.feedback.change(work, messages, { showsSuccess: true })
    if (isDone) this.analytics.trackLiveViewChange(camera, feature, true)
    return isDone
  }
}
