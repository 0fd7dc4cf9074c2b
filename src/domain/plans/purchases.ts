import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { type CameraPlanModel, hasLiveViewFeature } from '../../models/camera/camera_plan_model'
import { Choices, lastingChoice } from '../../storage/choices'
import { CamerasBloc } from '../devices/cameras_bloc'
import { DevicePlans } from './device_plans'
import { isClearNo, subscriptionsErrorOf } from './plan_refusals'

/** How the devices' plans look once this is paid. By it the app finds out what became of a purchase. */
const Order = z.object({
  devices: z.array(z.string()),
  planId: z.optional(z.number()),
  /** Of the plan. */
  months: z.optional(z.number()),
  /** All seconds of live view. Without a number, that it is on. */
  liveViewSeconds: z.optional(z.number()),
  hasLiveView: z.optional(z.boolean()),
  /** All videos that are bought on top, with those that there were before. */
  transmissions: z.optional(z.number()),
})
export type Order = z.infer<typeof Order>

/** A purchase of which nobody knows yet whether it was paid. */
const OpenPurchase = z.object({
  order: Order,
  /** What was bought, as the user knows it: "Unlimited + for Creek Crossing". */
  name: z.string(),
  at: z.number(),
})
export type OpenPurchase = z.infer<typeof OpenPurchase>

const openPurchases = lastingChoice('open_purchases', z.array(OpenPurchase), [])

/** What has become of a purchase: paid as it was ordered, more than that, not at all, or too long ago to be told. */
export type Outcome = 'paid' | 'paidMore' | 'notPaid' | 'untraceable'

/** A bank may take that long. "Not paid" before means "not yet". */
const unsettledMs = 60_000
/** Later the plan can have changed again, its minutes have begun anew, or more been bought: then it proves nothing any more. */
const traceableMs = 24 * 60 * 60_000
const pausesMs = [1000, 2000, 4000, 8000]

/**
 * The one way to pay for something. Only one purchase goes on at a time, and one whose answer is lost isn't repeated: the
 * app looks at what the device has now, also after a restart, and until it knows nothing is paid for that device again.
 */
export class Purchases {
  static readonly provided = inHome(
    get => new Purchases(get(CloudProvider), get(DevicePlans), get(CamerasBloc), get(Choices)),
  )

  readonly #open: Value<readonly OpenPurchase[]>
  readonly #isPaying = new BehaviorSubject(false)
  readonly #settling = new Map<string, Promise<Outcome>>()
  readonly #left = new AbortController()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly plans: Pick<DevicePlans, 'present' | 'load'>,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem' | 'refresh'>,
    private readonly choices: Choices,
  ) {
    this.#open = choices.of(openPurchases)
  }

  get open(): Value<readonly OpenPurchase[]> {
    return this.#open
  }

  get isPaying(): Value<boolean> {
    return this.#isPaying
  }

  openFor(devices: readonly string[]): OpenPurchase | undefined {
    return this.#open.value.find(({ order }) => order.devices.some(device => devices.includes(device)))
  }

  /**
   * Sends a purchase. Fails with the cloud's refusal, when nothing was charged, and as `cancelled` when another purchase
   * is on its way. Who doesn't want to wait for a slow bank may leave: the purchase is kept until its end is known.
   */
  async pay<T>(order: Order, name: string, operation: Operation<T>): Promise<{ outcome: Outcome; answer?: T }> {
    // Packages are for all devices, whichever they are bought from.
    const isPackage = ({ transmissions }: Order) => transmissions !== undefined
    const hasOpenPackage = isPackage(order) && this.#open.value.some(open => isPackage(open.order))
    if (this.#isPaying.value || this.openFor(order.devices) || hasOpenPackage) {
      throw new AppFailure('cancelled', 'Another purchase for the device is on its way')
    }
    this.#isPaying.next(true)
    const purchase: OpenPurchase = { order, name, at: Date.now() }
    this.choices.change(openPurchases, open => [...open, purchase])
    try {
      const answer = await this.cloud.send(operation)
      const outcome = order.transmissions === undefined ? 'paid' : await this.#countPackages(order)
      this.#close(purchase)
      this.#refresh(order)
      return { outcome, answer }
    } catch (error) {
      if (isClearNo(error)) {
        this.#close(purchase)
        throw error
      }
      AppLogger.w(`Nobody knows yet whether it was paid: ${error}`)
      return { outcome: await this.settle(purchase) }
    } finally {
      this.#isPaying.next(false)
    }
  }

  /** Asks until it is clear what has become of a purchase. Ends only then, or when the user leaves. */
  settle(purchase: OpenPurchase): Promise<Outcome> {
    const key = `${purchase.at}`
    const settling = this.#settling.get(key) ?? this.#settle(purchase).finally(() => this.#settling.delete(key))
    this.#settling.set(key, settling)
    return settling
  }

  dispose(): void {
    this.#left.abort()
  }

  async #settle(purchase: OpenPurchase): Promise<Outcome> {
    for (let attempt = 0; !this.#left.signal.aborted; attempt++) {
      const outcome = await this.#look(purchase)
      if (outcome) {
        this.#close(purchase)
        this.#refresh(purchase.order)
        return outcome
      }
      await this.#pause(pausesMs[Math.min(attempt, pausesMs.length - 1)] ?? 0)
    }
    throw new AppFailure('cancelled', 'The user has left')
  }

  /** Undefined while nobody can tell. */
  async #look({ order, at }: OpenPurchase): Promise<Outcome | undefined> {
    try {
      const plans = await Promise.all(order.devices.map(device => this.plans.present(device)))
      const outcomes = plans.map(plan => outcomeOf(order, plan))
      if (outcomes.every(outcome => outcome === 'paid')) return 'paid'
      if (ageMs(at) > traceableMs) return 'untraceable'
      if (!outcomes.includes('notPaid')) return 'paidMore'
      // Not yet isn't no: the charge may still be on its way.
      return ageMs(at) > unsettledMs ? 'notPaid' : undefined
    } catch (error) {
      AppLogger.d(`The plan can't be looked at: ${error}`)
      // Of a device that was removed meanwhile there is nothing left to look at.
      return subscriptionsErrorOf(error) === 'deviceDoesNotExist' ? 'untraceable' : undefined
    }
  }

  /** Packages add up, and browsers repeat a request by themselves when a kept line breaks. */
  async #countPackages(order: Order): Promise<Outcome> {
    const [device = ''] = order.devices
    const plan = await this.plans.present(device).catch(() => undefined)
    return plan && outcomeOf(order, plan) === 'paidMore' ? 'paidMore' : 'paid'
  }

  #refresh({ devices }: Order): void {
    for (const device of devices) void this.plans.load(device, 'after')
    const [device] = devices
    void (device && devices.length === 1 ? this.cameras.refreshItem(device) : this.cameras.refresh('after'))
  }

  #close(purchase: OpenPurchase): void {
    this.choices.change(openPurchases, open => open.filter(({ at }) => at !== purchase.at))
  }

  #pause(ms: number): Promise<void> {
    const { signal } = this.#left
    return new Promise(resolve => {
      const end = () => {
        clearTimeout(timer)
        signal.removeEventListener('abort', end)
        resolve()
      }
      const timer = setTimeout(end, ms)
      signal.addEventListener('abort', end)
    })
  }
}

/** Whether a device has what was ordered. */
export function outcomeOf(order: Order, plan: CameraPlanModel | undefined): Outcome {
  if (!plan) return 'notPaid'
  const { planId, months, liveViewSeconds, hasLiveView, transmissions } = order
  const subscription = plan.cameraPlan
  // Of a smaller plan that begins later the subscription tells what it goes on with.
  const isOnPlan = subscription?.basicSubscriptionId === planId && subscription?.duration === months
  const goesOnWithPlan =
    subscription?.prolongationBasicSubscriptionId === planId &&
    (subscription?.prolongationDuration ?? months) === months
  if (planId !== undefined && (subscription?.status === 'reactivation' || !(isOnPlan || goesOnWithPlan)))
    return 'notPaid'
  if (hasLiveView && !(plan.liveViewEnabled && hasLiveViewFeature(plan))) return 'notPaid'
  const counts = [
    [liveViewSeconds, plan.liveViewDuration ?? 0],
    [transmissions, plan.additionalTransmissions ?? 0],
  ] as const
  if (counts.some(([ordered = 0, present]) => present < ordered)) return 'notPaid'
  return transmissions !== undefined && (plan.additionalTransmissions ?? 0) > transmissions ? 'paidMore' : 'paid'
}
