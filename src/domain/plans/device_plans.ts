import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { FreshLoad } from '../../kernel/fresh_load'
import { inHome } from '../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { CamerasBloc } from '../devices/cameras_bloc'
import { type DevicePlan, DevicePlansDbProvider } from './device_plans_db_provider'
import { SubscriptionsUseCase } from './subscriptions_use_case'

const patienceMs = 15_000

export type KnownPlan = Loadable<DevicePlan>
const unknown: KnownPlan = { status: 'loading' }

/**
 * The devices' plans for the whole signed-in app. Who changes one asks for it anew, and every page that shows it follows.
 * What the phone knows is there at once.
 */
export class DevicePlans {
  static readonly provided = inHome(
    get => new DevicePlans(get(CloudProvider), get(SubscriptionsUseCase), get(DevicePlansDbProvider), get(CamerasBloc)),
  )

  readonly #known = new BehaviorSubject<ReadonlyMap<string, KnownPlan>>(new Map())
  readonly #loads = new Map<string, FreshLoad>()
  readonly #opened = new Disposables()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly subscriptions: SubscriptionsUseCase,
    private readonly store: DevicePlansDbProvider,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
  ) {}

  /** By the devices' ids. */
  get known(): Value<ReadonlyMap<string, KnownPlan>> {
    return this.#known
  }

  of(id: string): KnownPlan {
    return this.#known.value.get(id) ?? unknown
  }

  /** Never fails; the outcome shows. Who has just changed something wants a load that begins `after` that. */
  load(id: string, when: 'joining' | 'after' = 'joining'): Promise<void> {
    const known = this.#loads.get(id)
    const load = known ?? this.#opened.add(new FreshLoad(signal => this.#load(id, signal), patienceMs))
    this.#loads.set(id, load)
    return load.run(when)
  }

  /** As the cloud has it now. Fails when it can't be told. */
  async present(id: string): Promise<CameraPlanModel | undefined> {
    await this.load(id, 'after')
    const known = this.of(id)
    if (known.status === 'failed') throw known.error
    return known.data?.plan
  }

  /**
   * The one way to change a device's plan where nothing is charged: `Purchases` is for the rest. Every page shows what it
   * came to, however it ended, and also when nobody waits for it any more.
   */
  async change(id: string, ...operations: readonly Operation<unknown>[]): Promise<void> {
    try {
      for (const operation of operations) await this.cloud.send(operation)
    } finally {
      void this.load(id, 'after')
      void this.cameras.refreshItem(id)
    }
  }

  /** Several at once. Fails when they don't come; what is known stays. */
  async loadAll(ids: readonly string[], signal?: AbortSignal): Promise<readonly CameraPlanModel[]> {
    for (const id of ids) void this.#restore(id)
    const plans = await this.subscriptions.getCameraPlans(ids, signal)
    for (const id of ids) {
      const plan = plans.find(({ cameraPlan }) => cameraPlan?.physicalDeviceIdentifier === id)
      this.#keep(id, { plan, upcoming: upcomingOf(plan, this.of(id).data) })
    }
    return plans
  }

  dispose(): void {
    this.#opened.dispose()
  }

  async #load(id: string, signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#set(id, loading(this.of(id)))
    const restored = this.#restore(id)
    try {
      const plan = await this.subscriptions.getCameraPlan(id, signal)
      if (signal.aborted) return 'failed'
      this.#keep(id, { plan, upcoming: upcomingOf(plan, this.of(id).data) })
      void this.#addUpcoming(id, plan)
      return 'ready'
    } catch (error) {
      await restored
      if (!signal.aborted) this.#set(id, failed(AppFailure.from(error), this.of(id)))
      return 'failed'
    }
  }

  /** The plan is worth showing without it. */
  async #addUpcoming(id: string, plan: CameraPlanModel | undefined): Promise<void> {
    const next = plan?.cameraPlan?.prolongationBasicSubscriptionId
    if (next === undefined || next === this.of(id).data?.upcoming?.id) return
    try {
      const upcoming = await this.subscriptions.getBasicCameraPlanById(next)
      if (this.of(id).data?.plan === plan) this.#keep(id, { plan, upcoming })
    } catch (error) {
      AppLogger.d(`The plan that follows is unknown: ${error}`)
    }
  }

  async #restore(id: string): Promise<void> {
    if (this.of(id).data) return
    const data = await this.store.getById(id).catch(() => undefined)
    if (data && !this.of(id).data) this.#set(id, { ...this.of(id), data })
  }

  #keep(id: string, plan: DevicePlan): void {
    this.#set(id, ready(plan))
    if (!this.#opened.isClosed) void this.store.put(id, plan)
  }

  #set(id: string, known: KnownPlan): void {
    this.#known.next(new Map([...this.#known.value, [id, known]]))
  }
}

/** It is asked for separately, and mustn't vanish meanwhile. */
const upcomingOf = (plan: CameraPlanModel | undefined, former: DevicePlan | undefined) =>
  plan?.cameraPlan?.prolongationBasicSubscriptionId === former?.upcoming?.id ? former?.upcoming : undefined
