import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { firstChoice, nextPlan, plansFor } from '../../../domain/plans/plan_choice'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { AppFailure } from '../../../kernel/failure'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../../kernel/state'
import { hasPermission } from '../../../models/camera/access_rights'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { BasicCameraPlanModel } from '../../../models/plans/basic_plan_model'
import { isSameCard, type PlanCardModel, type PlanDuration } from '../../../models/plans/plan_card'
import { type AvailablePlansPageArguments, isStep } from '../plans_routes'

interface PlanChoiceState {
  readonly cards: Loadable<readonly PlanCardModel[]>
  readonly shown: PlanDuration
  /** One for each duration: who looks at the other one finds their choice again. */
  readonly chosen: Readonly<Partial<Record<PlanDuration, PlanCardModel>>>
}

/** The plans that a device can take, and which of them the user has chosen. */
export class AvailablePlansBloc {
  readonly #state = new BehaviorSubject<PlanChoiceState>({ cards: { status: 'loading' }, shown: 'monthly', chosen: {} })

  readonly #closed = new AbortController()

  constructor(
    private readonly get: Get,
    private readonly args: AvailablePlansPageArguments,
  ) {
    const { lastCatalogue } = get(SubscriptionsUseCase)
    if (lastCatalogue) this.#show(lastCatalogue, this.#knownPlans, 'loading')
    void this.load()
  }

  get state(): Value<PlanChoiceState> {
    return this.#state
  }

  /** What the device has, or goes on with after its pause. */
  get ownPlan(): CameraPlanModel | undefined {
    const { activeCameraPlan, camera } = this.args
    return activeCameraPlan ?? this.get(DevicePlans).of(camera.id).data?.plan
  }

  async load(): Promise<void> {
    this.#change({ cards: loading(this.#state.value.cards) })
    try {
      const [catalogue, all] = await Promise.all([
        this.get(SubscriptionsUseCase).getBasicCameraPlans(),
        this.#loadPlans(),
      ])
      this.#show(catalogue, all, 'ready')
    } catch (error) {
      this.#change({ cards: failed(AppFailure.from(error), this.#state.value.cards) })
    }
  }

  show(shown: PlanDuration): void {
    const { cards, chosen } = this.#state.value
    const first = cards.data?.find(({ duration }) => duration === shown)
    this.#change({ shown, chosen: { ...chosen, [shown]: chosen[shown] ?? first } })
  }

  choose(card: PlanCardModel): void {
    this.#change({ chosen: { ...this.#state.value.chosen, [card.duration]: card } })
  }

  dispose(): void {
    this.#closed.abort()
  }

  get #devices(): readonly string[] {
    const cameras = this.get(LocalCamerasUseCase).cameras.records.value ?? []
    return cameras.filter(camera => hasPermission(camera, 'viewSubscription')).map(({ id }) => id)
  }

  get #knownPlans(): readonly CameraPlanModel[] {
    return this.#devices.flatMap(id => this.get(DevicePlans).of(id).data?.plan ?? [])
  }

  /** They only tell which of the user's cameras this would be: not worth an error. */
  async #loadPlans(): Promise<readonly CameraPlanModel[]> {
    try {
      return await this.get(DevicePlans).loadAll(this.#devices, this.#closed.signal)
    } catch (error) {
      if (!this.#closed.signal.aborted) AppLogger.e('The devices’ plans can’t be counted', error)
      return this.#knownPlans
    }
  }

  #show(
    catalogue: readonly BasicCameraPlanModel[],
    all: readonly CameraPlanModel[],
    status: 'loading' | 'ready',
  ): void {
    const { activeCameraPlan: present, camera, action } = this.args
    const offered = plansFor({ catalogue, category: camera.modelName ?? '', present, all })
    // Several devices can't end a pause together, and are set up one by one.
    const canBeBundle = action !== 'changeSuspendedPlan' && !isStep(this.get(Router))
    const data = offered.filter(card => canBeBundle || !card.plan.bundleInfo)
    const { shown, chosen } = this.#state.value
    // Who has used up a plan is a tap away from the next one.
    const first = (action === 'upgrade' && nextPlan(data, present)) || firstChoice(data, this.ownPlan)
    // What was chosen stays, with its present price.
    const again = (card: PlanCardModel | undefined) => data.find(each => isSameCard(each, card))
    const isChosen = chosen[shown] !== undefined
    this.#change({
      cards: status === 'ready' ? ready(data) : { status, data },
      shown: isChosen ? shown : (first?.duration ?? shown),
      chosen: isChosen
        ? { monthly: again(chosen.monthly), annual: again(chosen.annual) }
        : first && { [first.duration]: first },
    })
  }

  #change(change: Partial<PlanChoiceState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}
