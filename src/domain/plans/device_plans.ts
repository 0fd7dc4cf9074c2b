import { BehaviorSubject } from 'rxjs'
import type { ApiCall } from '../../cloud/api_call'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ServerData } from '../../kernel/server_data'
import { ServerDataByKey } from '../../kernel/server_data_by_key'
import { type Loadable, type ObservableValue, withStoredData } from '../../kernel/state'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import type { BasicCameraPlanModel } from '../../models/plans/basic_camera_plan_model'
import { CamerasBloc } from '../devices/cameras_bloc'
import { type CurrentAndUpcomingPlan, DevicePlansDbProvider } from './device_plans_db_provider'
import { SubscriptionsUseCase } from './subscriptions_use_case'

/**
 * The current plans of the user's devices, shared by all pages. Components read them with `useDevicePlan`. Plans that are
 * stored on the phone are shown until the response arrives.
 */
export class DevicePlansStore {
  static readonly provided = provideWhileSignedIn(
    get =>
      new DevicePlansStore(get(CloudProvider), get(SubscriptionsUseCase), get(DevicePlansDbProvider), get(CamerasBloc)),
  )

  readonly #byDevice = new BehaviorSubject<ReadonlyMap<string, CurrentAndUpcomingPlan>>(new Map())
  readonly #requests = new ServerDataByKey(
    (id: string, signal) => this.#fetch(id, signal),
    id => id,
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly subscriptions: SubscriptionsUseCase,
    private readonly storedPlans: DevicePlansDbProvider,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
  ) {}

  /** The plans that are known. Devices without a plan have an entry, too. */
  get byDevice(): ObservableValue<ReadonlyMap<string, CurrentAndUpcomingPlan>> {
    return this.#byDevice
  }

  /** Updates a device's plan in `byDevice`. Call `reload` after a change: every page that shows the plan is updated. */
  request(id: string): ServerData<CameraPlanModel | undefined> {
    return this.#requests.of(id)
  }

  of(id: string): Loadable<CurrentAndUpcomingPlan> {
    return withStoredData(this.request(id).value, this.#byDevice.value.get(id))
  }

  /** Returns the current plan from the server. Rejects if it can't be loaded. */
  async fetchCurrent(id: string): Promise<CameraPlanModel | undefined> {
    const result = await this.request(id).reload()
    if (result.status === 'failed') throw result.error
    return result.data
  }

  /**
   * Changes a device's plan in a way that costs nothing. For paid changes, use `PurchaseProcessor`. Reloads the plan
   * afterwards, also after an error, so that all pages show the result even if the calling page was closed.
   */
  async change(id: string, ...apiCalls: readonly ApiCall<unknown>[]): Promise<void> {
    try {
      for (const apiCall of apiCalls) await this.cloud.send(apiCall)
    } finally {
      void this.request(id).reload()
      void this.cameras.refreshItem(id)
    }
  }

  /** Loads several plans in one request. If the request fails, this rejects, and the cached plans stay. */
  async loadAll(ids: readonly string[], signal: AbortSignal): Promise<readonly CameraPlanModel[]> {
    for (const id of ids) void this.#restore(id)
    const plans = await this.subscriptions.getCameraPlans(ids, signal)
    signal.throwIfAborted()
    for (const id of ids) {
      this.#save(
        id,
        plans.find(({ cameraPlan }) => cameraPlan?.physicalDeviceIdentifier === id),
      )
    }
    return plans
  }

  /** Forgets the cached plan of a device, in memory and on the phone. Call this when it no longer has this plan. */
  forget(id: string): void {
    this.#byDevice.next(new Map([...this.#byDevice.value].filter(([other]) => other !== id)))
    this.request(id).outdate()
    void this.storedPlans.delete(id)
  }

  dispose(): void {
    this.#requests.dispose()
  }

  async #fetch(id: string, signal: AbortSignal): Promise<CameraPlanModel | undefined> {
    const restored = this.#restore(id)
    try {
      const plan = await this.subscriptions.getCameraPlan(id, signal)
      signal.throwIfAborted()
      this.#save(id, plan)
      void this.#addUpcoming(id, plan, signal)
      return plan
    } catch (error) {
      // Pages show the stored plan with the error.
      await restored
      throw error
    }
  }

  /**
   * Loads the plan that follows the current one. Never rejects, since the current plan can be shown without the next
   * one.
   */
  async #addUpcoming(id: string, plan: CameraPlanModel | undefined, signal: AbortSignal): Promise<void> {
    const nextPlanId = plan?.cameraPlan?.prolongationBasicSubscriptionId
    if (nextPlanId === undefined || nextPlanId === this.#byDevice.value.get(id)?.upcoming?.id) return
    try {
      const upcoming = await this.subscriptions.getBasicCameraPlanById(nextPlanId)
      if (!signal.aborted && this.#byDevice.value.get(id)?.plan === plan) this.#save(id, plan, upcoming)
    } catch (error) {
      AppLogger.d(`Failed to load the upcoming plan: ${error}`)
    }
  }

  async #restore(id: string): Promise<void> {
    if (this.#byDevice.value.has(id)) return
    const stored = await this.storedPlans.getById(id).catch(() => undefined)
    if (stored && !this.#byDevice.value.has(id)) this.#publish(id, stored)
  }

  /**
   * Keeps the upcoming plan when the current plan is reloaded. Otherwise it would disappear from the page until it's
   * loaded again.
   */
  #save(
    id: string,
    plan: CameraPlanModel | undefined,
    upcoming: BasicCameraPlanModel | undefined = this.#byDevice.value.get(id)?.upcoming,
  ): void {
    const isNext = upcoming?.id === plan?.cameraPlan?.prolongationBasicSubscriptionId
    const saved = { plan, upcoming: isNext ? upcoming : undefined }
    this.#publish(id, saved)
    void this.storedPlans.put(id, saved)
  }

  #publish(id: string, plan: CurrentAndUpcomingPlan): void {
    this.#byDevice.next(new Map([...this.#byDevice.value, [id, plan]]))
  }
}
