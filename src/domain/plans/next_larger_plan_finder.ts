import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { PlanCardModel } from '../../models/plans/plan_card'
import { DevicePlansStore } from './device_plans'
import { findCheapestPlanUpgrade, getOfferedPlans } from './offered_plans'
import { SubscriptionsUseCase } from './subscriptions_use_case'

/** Finds the next larger plan, to offer it by name when a device's plan is used up. */
export class NextLargerPlanFinder {
  static readonly provided = provideWhileSignedIn(
    get => new NextLargerPlanFinder(get(SubscriptionsUseCase), get(DevicePlansStore)),
  )

  constructor(
    private readonly subscriptions: Pick<SubscriptionsUseCase, 'getBasicCameraPlans'>,
    private readonly plans: Pick<DevicePlansStore, 'fetchCurrent'>,
  ) {}

  /** Finds the next larger plan for a device. Undefined if there is none or loading fails. */
  async find({ id, modelName: category = '' }: AppCameraModel): Promise<PlanCardModel | undefined> {
    try {
      const [catalogue, currentPlan] = await Promise.all([
        this.subscriptions.getBasicCameraPlans(),
        this.plans.fetchCurrent(id),
      ])
      return findCheapestPlanUpgrade(
        getOfferedPlans({ catalogue, category, currentPlan, all: currentPlan ? [currentPlan] : [] }),
        currentPlan,
      )
    } catch (error) {
      AppLogger.d(`Failed to find the next larger plan: ${error}`)
      return undefined
    }
  }
}
