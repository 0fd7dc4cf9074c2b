import { BehaviorSubject } from 'rxjs'
import type { ApiCall } from '../../cloud/api_call'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { DeduplicatedRequest } from '../../kernel/deduplicated_request'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from '../../kernel/state'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { CamerasBloc } from '../devices/cameras_bloc'
import { type CurrentAndUpcomingPlan, DevicePlansDbProvider } from './device_plans_db_provider'
import { SubscriptionsUseCase } from './subscriptions_use_case'

const joinLimitMs = 15_000

export type LoadableDevicePlan = Loadable<CurrentAndUpcomingPlan>
const notLoaded: LoadableDevicePlan = { status: 'loading' }

/**
 * The current plans of the user's devices, shared by all pages. After a change, call `load(id, 'after')`: every page
 * that shows the plan is updated. Plans that are stored on the phone are shown until the response arrives.
 */
export class DevicePlansStore {
  static readonly provided = provideWhileSignedIn(
    get =>
      new DevicePlansStore(get(CloudProvider), get(SubscriptionsUseCase), get(DevicePlansDbProvider), get(CamerasBloc)),
  )

  readonly #byDevice = new BehaviorSubject<ReadonlyMap<string, LoadableDevicePlan>>(new Map())
  readonly #requests = new Map<string, DeduplicatedRequest>()
  readonly #disposables = new DisposableResources()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly subscriptions: SubscriptionsUseCase,
    private readonly storedPlans: DevicePlansDbProvider,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
  ) {}

  get byDevice(): ObservableValue<ReadonlyMap<string, LoadableDevicePlan>> {
    return this.#byDevice
  }

  of(id: string): LoadableDevicePlan {
    return this.#byDevice.value.get(id) ?? notLoaded
  }

  /**
   * Loads a device's plan. Never rejects: errors are part of the plan's state. Pass `after` when you have just changed
   * the plan, since a request that is already in flight could return the old plan.
   */
  load(id: string, when: 'joining' | 'after' = 'joining'): Promise<void> {
    const existing = this.#requests.get(id)
    const request =
      existing ?? this.#disposables.add(new DeduplicatedRequest(signal => this.#load(id, signal), joinLimitMs))
    this.#requests.set(id, request)
    return request.run(when)
  }

  /** Returns the current plan from the server. Rejects if it can't be loaded. */
  async fetchCurrent(id: string): Promise<CameraPlanModel | undefined> {
    await this.load(id, 'after')
    const loaded = this.of(id)
    if (loaded.status === 'failed') throw loaded.error
    return loaded.data?.plan
  }

  /**
   * Changes a device's plan in a way that costs nothing. For paid changes, use `PurchaseProcessor`. Reloads the plan
   * afterwards, also after an error, so that all pages show the result even if the calling page was closed.
   */
  async change(id: string, ...apiCalls: readonly ApiCall<unknown>[]): Promise<void> {
    try {
      for (const apiCall of apiCalls) await this.cloud.send(apiCall)
    } finally {
      void this.load(id, 'after')
      void this.cameras.refreshItem(id)
    }
  }

  /** Loads several plans in one request. If the request fails, this rejects, and the cached plans stay. */
  async loadAll(ids: readonly string[], signal?: AbortSignal): Promise<readonly CameraPlanModel[]> {
    for (const id of ids) void this.#restore(id)
    const plans = await this.subscriptions.getCameraPlans(ids, signal)
    for (const id of ids) {
      const plan = plans.find(({ cameraPlan }) => cameraPlan?.physicalDeviceIdentifier === id)
      this.#save(id, { plan, upcoming: upcomingOf(plan, this.of(id).data) })
    }
    return plans
  }

  /** Forgets the cached plan of a device, in memory and on the phone. Call this when it no longer has this plan. */
  forget(id: string): void {
    this.#byDevice.next(new Map([...this.#byDevice.value].filter(([other]) => other !== id)))
    void this.storedPlans.delete(id)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  async #load(id: string, signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#set(id, createLoadingState(this.of(id)))
    const restored = this.#restore(id)
    try {
      const plan = await this.subscriptions.getCameraPlan(id, signal)
      if (signal.aborted) return 'failed'
      this.#save(id, { plan, upcoming: upcomingOf(plan, this.of(id).data) })
      void this.#addUpcoming(id, plan)
      return 'ready'
    } catch (error) {
      await restored
      if (!signal.aborted) this.#set(id, createLoadFailedState(AppFailure.from(error), this.of(id)))
      return 'failed'
    }
  }

  /**
   * Loads the plan that follows the current one. Never rejects, since the current plan can be shown without the next
   * one.
   */
  async #addUpcoming(id: string, plan: CameraPlanModel | undefined): Promise<void> {
    const nextPlanId = plan?.cameraPlan?.prolongationBasicSubscriptionId
    if (nextPlanId === undefined || nextPlanId === this.of(id).data?.upcoming?.id) return
    try {
      const upcoming = await this.subscriptions.getBasicCameraPlanById(nextPlanId)
      if (this.of(id).data?.plan === plan) this.#save(id, { plan, upcoming })
    } catch (error) {
      AppLogger.d(`Failed to load the upcoming plan: ${error}`)
    }
  }

  async #restore(id: string): Promise<void> {
    if (this.of(id).data) return
    const data = await this.storedPlans.getById(id).catch(() => undefined)
    if (data && !this.of(id).data) this.#set(id, { ...this.of(id), data })
  }

  #save(id: string, plan: CurrentAndUpcomingPlan): void {
    this.#set(id, createLoadedState(plan))
    if (!this.#disposables.isClosed) void this.storedPlans.put(id, plan)
  }

  #set(id: string, plan: LoadableDevicePlan): void {
    this.#byDevice.next(new Map([...this.#byDevice.value, [id, plan]]))
  }
}

/**
 * Keeps the cached upcoming plan when the current plan is reloaded. Otherwise the upcoming plan would disappear from
 * the page until it's loaded again.
 */
const upcomingOf = (plan: CameraPlanModel | undefined, previous: CurrentAndUpcomingPlan | undefined) =>
  plan?.cameraPlan?.prolongationBasicSubscriptionId === previous?.upcoming?.id ? previous?.upcoming : undefined
