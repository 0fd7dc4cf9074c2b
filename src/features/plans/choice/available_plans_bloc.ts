import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { findCheapestPlanUpgrade, getOfferedPlans, getPreselectedPlan } from '../../../domain/plans/offered_plans'
import { getExhaustedPlanLimit } from '../../../domain/plans/plan_price_and_status'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import type { BasicCameraPlanModel } from '../../../models/plans/basic_camera_plan_model'
import { isSamePlanAndDuration, type PlanCardModel, type PlanDuration } from '../../../models/plans/plan_card'
import { type AvailablePlansPageArguments, isPurchaseDuringOnboarding } from '../plans_routes'

interface PlanChoiceState {
  /** Undefined until the plans have been loaded. */
  readonly cards: readonly PlanCardModel[] | undefined
  readonly shown: PlanDuration
  /** The selected plan in each tab (monthly and yearly). Switching tabs keeps both selections. */
  readonly chosen: Readonly<Partial<Record<PlanDuration, PlanCardModel>>>
}

/** The plans that the user can choose for a device, and the selected one. */
export class AvailablePlansBloc {
  static readonly make = (args: AvailablePlansPageArguments) => (get: DependencyGetter) =>
    new AvailablePlansBloc(
      get(SubscriptionsUseCase),
      get(DevicePlansStore),
      get(LocalCamerasUseCase),
      get(Router),
      args,
    )

  readonly #state = new BehaviorSubject<PlanChoiceState>({ cards: undefined, shown: 'monthly', chosen: {} })
  /** Updates the plans in `state`. Their prices never change by themselves. */
  readonly request = new ServerData(signal => this.#load(signal), {
    freshForMs: Number.POSITIVE_INFINITY,
    endsWhenHidden: true,
  })

  constructor(
    private readonly subscriptions: Pick<SubscriptionsUseCase, 'cachedCatalog' | 'getBasicCameraPlans'>,
    private readonly plans: Pick<DevicePlansStore, 'of' | 'loadAll'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly router: Pick<Router, 'pages'>,
    private readonly args: AvailablePlansPageArguments,
  ) {
    const { cachedCatalog } = subscriptions
    if (cachedCatalog) this.#show(cachedCatalog, this.#cachedPlans)
  }

  get state(): ObservableValue<PlanChoiceState> {
    return this.#state
  }

  /** The device's current plan. During a pause, the plan that starts afterwards. */
  get currentPlan(): CameraPlanModel | undefined {
    const { activeCameraPlan, camera } = this.args
    return activeCameraPlan ?? this.plans.of(camera.id).data?.plan
  }

  show(shown: PlanDuration): void {
    const { cards, chosen } = this.#state.value
    const first = cards?.find(({ duration }) => duration === shown)
    this.#change({ shown, chosen: { ...chosen, [shown]: chosen[shown] ?? first } })
  }

  choose(card: PlanCardModel): void {
    this.#change({ chosen: { ...this.#state.value.chosen, [card.duration]: card } })
  }

  dispose(): void {
    this.request.dispose()
  }

  get #deviceIds(): readonly string[] {
    const cameras = this.devices.cameras.records.value ?? []
    return cameras.filter(camera => hasPermission(camera, 'viewSubscription')).map(({ id }) => id)
  }

  get #cachedPlans(): readonly CameraPlanModel[] {
    return this.#deviceIds.flatMap(id => this.plans.of(id).data?.plan ?? [])
  }

  async #load(signal: AbortSignal): Promise<void> {
    const [catalogue, all] = await Promise.all([this.subscriptions.getBasicCameraPlans(), this.#loadPlans(signal)])
    signal.throwIfAborted()
    this.#show(catalogue, all)
  }

  /**
   * Loads the plans of all the user's devices, since the price depends on the number of devices. Never rejects: if
   * loading fails, returns the cached plans.
   */
  async #loadPlans(signal: AbortSignal): Promise<readonly CameraPlanModel[]> {
    try {
      return await this.plans.loadAll(this.#deviceIds, signal)
    } catch (error) {
      if (!signal.aborted) AppLogger.e('Failed to load the devices’ plans for the price tier', error)
      return this.#cachedPlans
    }
  }

  #show(catalogue: readonly BasicCameraPlanModel[], all: readonly CameraPlanModel[]): void {
    const { activeCameraPlan: currentPlan, camera, action } = this.args
    const offered = getOfferedPlans({ catalogue, category: camera.modelName ?? '', currentPlan, all })
    // Don't offer bundles (plans for several devices) after a pause, because they aren't possible then. Onboarding
    // doesn't offer them either, because it sets up one device at a time.
    const offersBundles = action !== 'changeSuspendedPlan' && !isPurchaseDuringOnboarding(this.router)
    const cards = offered.filter(card => offersBundles || !card.plan.bundleInfo)
    const { shown, chosen } = this.#state.value
    const needsLargerPlan =
      action === 'upgrade' ||
      action === 'upgradeFromElsewhere' ||
      (currentPlan !== undefined && getExhaustedPlanLimit(currentPlan, camera.model) !== undefined)
    const preselected =
      (needsLargerPlan && findCheapestPlanUpgrade(cards, currentPlan)) || getPreselectedPlan(cards, this.currentPlan)
    // Keeps the selection, with updated prices.
    const findUpdated = (card: PlanCardModel | undefined) => cards.find(each => isSamePlanAndDuration(each, card))
    const isChosen = chosen[shown] !== undefined
    this.#change({
      cards,
      shown: isChosen ? shown : (preselected?.duration ?? shown),
      chosen: isChosen
        ? { monthly: findUpdated(chosen.monthly), annual: findUpdated(chosen.annual) }
        : preselected
          ? { [preselected.duration]: preselected }
          : {},
    })
  }

  #change(change: Partial<PlanChoiceState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}
