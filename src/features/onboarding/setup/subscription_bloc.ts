import { getEventParticipation } from '../../../cloud/api_calls/promo_codes'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { findAutomaticPromoCodes } from '../../../domain/plans/automatic_promo_codes'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { getOfferedPlans } from '../../../domain/plans/offered_plans'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { AppFailure } from '../../../kernel/failure'
import type { DependencyGetter } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { monthsByPlanDuration, type PlanCardModel } from '../../../models/plans/plan_card'

interface PlanProposal {
  /** The proposed plan. Undefined if no plan is available for the device. */
  readonly card: PlanCardModel | undefined
  /** `present`: the device has this plan now. `paused`: the device has a paused plan. */
  readonly kind: 'new' | 'present' | 'paused'
  /** True if the device already has the proposed plan or a promotion for it. Then no other plans are shown. */
  readonly hasNoAlternative: boolean
}

const firstModelWithoutPromotions = 300

/** Finds the plan to propose for a new device. If the device already has a plan, finds that one. */
export class SubscriptionBloc {
  static readonly make = (camera: AppCameraModel) => (get: DependencyGetter) =>
    new SubscriptionBloc(
      get(CloudProvider),
      get(DevicePlansStore),
      get(SubscriptionsUseCase),
      get(LocalCamerasUseCase),
      camera,
    )

  readonly proposal = new ServerData(() => this.#find(), { freshForMs: Number.POSITIVE_INFINITY })

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly plans: Pick<DevicePlansStore, 'fetchCurrent'>,
    private readonly subscriptions: Pick<SubscriptionsUseCase, 'getBasicCameraPlans'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly camera: AppCameraModel,
  ) {}

  dispose(): void {
    this.proposal.dispose()
  }

  async #find(): Promise<PlanProposal> {
    const { id, modelName: category = '' } = this.camera
    const [currentPlan, catalogue] = await Promise.all([
      this.plans.fetchCurrent(id),
      this.subscriptions.getBasicCameraPlans(),
    ])
    const subscription = currentPlan?.cameraPlan
    const isPaused = subscription?.status === 'reactivation'
    const cards = getOfferedPlans({ catalogue, category, all: [] })
    if (currentPlan && !isPaused) {
      const currentCard = cards.find(
        card =>
          card.id === subscription?.basicSubscriptionId &&
          monthsByPlanDuration[card.duration] === subscription.duration,
      )
      return { card: currentCard, kind: 'present', hasNoAlternative: true }
    }
    const card = cards.find(({ isDefault }) => isDefault) ?? cards[0]
    return {
      card,
      kind: isPaused ? 'paused' : 'new',
      hasNoAlternative: card !== undefined && (await this.#hasPromotion(card)),
    }
  }

  /** Whether there is a promotion for this plan. Promotions only apply to a user's first camera. */
  async #hasPromotion(card: PlanCardModel): Promise<boolean> {
    const { model, id } = this.camera
    const others = this.devices.cameras.records.value?.filter(other => other.id !== id) ?? []
    if (others.length > 0 || (model !== 'other' && model >= firstModelWithoutPromotions)) return false
    try {
      const participations = await this.cloud.send(getEventParticipation(id))
      const plan = { planId: card.id, months: monthsByPlanDuration[card.duration], featureId: card.liveView?.featureId }
      const code = findAutomaticPromoCodes(participations, plan).plan
      // A code for free live view makes no plan better than the others.
      return code !== undefined && code.benefit.benefitType !== 'freeOfChargeFeature'
    } catch (error) {
      if (AppFailure.from(error).code !== 'EventsPromoCodeNotAllowed') throw error
      return false
    }
  }
}
