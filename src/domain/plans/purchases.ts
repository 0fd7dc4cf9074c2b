import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import { addFeatureSubscription, removeFeatureSubscription } from '../../cloud/operations/plan_changes'
import { getCameraPlanById } from '../../cloud/operations/plans'
import { applyPromoCodes } from '../../cloud/operations/promo_codes'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { type CameraPlanModel, hasLiveViewFeature } from '../../models/camera/camera_plan_model'
import { Choices, lastingChoice } from '../../storage/choices'
import { pause } from '../../utils/pause'
import { CamerasBloc } from '../devices/cameras_bloc'
import { DevicePlans } from './device_plans'
import { isClearNo, promoCodeErrorOf, subscriptionsErrorOf } from './plan_refusals'

/** How the devices' plans look once this is paid. By it the app finds out what became of a purchase. */
const Order = z.object({
  devices: z.array(z.string()),
  planId: z.optional(z.number()),
  /** Of the plan. */
  months: z.optional(z.number()),
  hasLiveView: z.optional(z.boolean()),
  /** All seconds of live view when more are bought, with those that there were before. */
  liveViewSeconds: z.optional(z.number()),
  /** All videos that are bought on top, with those that there were before. */
  transmissions: z.optional(z.number()),
  /** How many of these there were before. */
  former: z.optional(z.number()),
})
export type Order = z.infer<typeof Order>

/** What the user has arranged with a purchase, and what happens once its end is known. */
const Arrangement = z.object({
  /** The number of live view, which the device gives up for the new plan. Nothing is paid before, and it's back if nothing is. */
  endsLiveView: z.optional(z.number()),
  /** A code that counts from a later charge on: it can be redeemed when there is a plan for it. */
  laterCode: z.optional(z.string()),
  /** The ISO day on which a smaller plan begins. */
  startsOn: z.optional(z.string()),
})
export type Arrangement = z.infer<typeof Arrangement>

/** A purchase of which nobody knows yet whether it was paid. */
const OpenPurchase = z.object({
  ...Arrangement.shape,
  order: Order,
  /** What was bought, as the user knows it: "Unlimited + for Creek Crossing". */
  name: z.string(),
  at: z.number(),
})
export type OpenPurchase = z.infer<typeof OpenPurchase>

const openPurchases = lastingChoice('open_purchases', z.array(OpenPurchase), [])

/** What has become of a purchase: paid as it was ordered, more than that, not at all, or too long ago to be told. */
export type Outcome = 'paid' | 'paidMore' | 'notPaid' | 'untraceable'

/** What the user was promised with a purchase and didn't get: their live view back, or the worth of their code. */
export type Loss = { readonly kind: 'liveView' } | { readonly kind: 'code'; readonly error: unknown }

export type PurchaseEnd = { readonly loss?: Loss | undefined } & (
  | { readonly outcome: Outcome }
  /** The cloud has said no, and nothing was charged. */
  | { readonly outcome: 'refused'; readonly refusal: unknown }
)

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
  #isPaying = false
  readonly #settling = new Map<string, Promise<PurchaseEnd>>()
  readonly #left = new AbortController()
  /** The devices for which something is being ordered at this moment. */
  #underWay: readonly string[] = []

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

  openFor(devices: readonly string[]): OpenPurchase | undefined {
    return this.#open.value.find(({ order }) => order.devices.some(device => devices.includes(device)))
  }

  /** Whether a plan may be paid for the device by now. */
  isPlanOrdered(device: string): boolean {
    return this.#open.value.some(({ order }) => order.planId !== undefined && order.devices.includes(device))
  }

  /**
   * Sends a purchase. Fails only as `cancelled`, when another one is on its way. Who doesn't want to wait for a slow bank
   * may leave: the purchase is kept until its end is known.
   */
  async pay(
    order: Order,
    name: string,
    operation: Operation<unknown>,
    arrangement: Arrangement = {},
  ): Promise<PurchaseEnd> {
    // Packages are for all devices, whichever they are bought from.
    const isPackage = ({ transmissions }: Order) => transmissions !== undefined
    const hasOpenPackage = isPackage(order) && this.#open.value.some(open => isPackage(open.order))
    if (this.#isPaying || this.openFor(order.devices) || hasOpenPackage) {
      throw new AppFailure('cancelled', 'Another purchase for the device is on its way')
    }
    this.#isPaying = true
    this.#underWay = order.devices
    let purchase = this.#keepOpen({ ...arrangement, order, name })
    try {
      try {
        await this.#giveUpLiveView(purchase)
      } catch (refusal) {
        stayOpenFor(refusal)
        return await this.#end(purchase, { outcome: 'refused', refusal })
      }
      // That may have taken its time, and the bank has its own.
      purchase = this.#keepOpen(purchase)
      try {
        await this.cloud.send(operation)
      } catch (error) {
        if (isClearNo(error)) return await this.#end(purchase, { outcome: 'refused', refusal: error })
        AppLogger.w(`Nobody knows yet whether it was paid: ${error}`)
        this.#underWay = []
        return await this.settle(purchase)
      }
      const outcome = order.transmissions === undefined ? 'paid' : await this.#countPackages(order)
      return await this.#end(purchase, { outcome })
    } finally {
      this.#underWay = []
      this.#isPaying = false
    }
  }

  /** Asks until it is clear what has become of a purchase. Ends only then, or when the user leaves. */
  settle(purchase: OpenPurchase): Promise<PurchaseEnd> {
    const key = `${purchase.at}`
    const settling = this.#settling.get(key) ?? this.#settle(purchase).finally(() => this.#settling.delete(key))
    this.#settling.set(key, settling)
    return settling
  }

  dispose(): void {
    this.#left.abort()
  }

  async #settle(purchase: OpenPurchase): Promise<PurchaseEnd> {
    for (let attempt = 0; !this.#left.signal.aborted; attempt++) {
      const outcome = await this.#look(purchase)
      if (outcome) return this.#end(purchase, { outcome })
      await pause(pausesMs[Math.min(attempt, pausesMs.length - 1)] ?? 0, this.#left.signal)
    }
    throw new AppFailure('cancelled', 'The user has left')
  }

  /** Undefined while nobody can tell. */
  async #look({ order, at }: OpenPurchase): Promise<Outcome | undefined> {
    try {
      const plans = await Promise.all(order.devices.map(device => this.plans.present(device)))
      const outcomes = plans.map(plan => outcomeOf(order, plan))
      if (outcomes.every(outcome => outcome === 'paid')) return 'paid'
      // Who comes back to a receipt while the order is still on its way can't hear that it's unpaid.
      if (order.devices.some(device => this.#underWay.includes(device))) return undefined
      if (ageMs(at) > traceableMs) return 'untraceable'
      const unpaid = outcomes.find(outcome => outcome === 'notPaid' || outcome === 'untraceable')
      if (!unpaid) return 'paidMore'
      // Not yet isn't no: the charge may still be on its way.
      return ageMs(at) > unsettledMs ? unpaid : undefined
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

  /** What was arranged is carried out before the purchase is forgotten: a closed app would lose it. */
  async #end(purchase: OpenPurchase, end: PurchaseEnd): Promise<PurchaseEnd> {
    const { outcome } = end
    const isPaid = outcome === 'paid' || outcome === 'paidMore'
    const loss = isPaid ? await this.#redeemCode(purchase) : await this.#takeLiveViewBack(purchase, outcome)
    this.#close(purchase)
    this.#refresh(purchase.order)
    return { ...end, loss }
  }

  /** Paying for a plan with live view after all would be worse than not paying. */
  async #giveUpLiveView({ order: { devices }, endsLiveView }: OpenPurchase): Promise<void> {
    const [device] = devices
    if (device && endsLiveView !== undefined) await this.cloud.send(removeFeatureSubscription(device, endsLiveView))
  }

  async #takeLiveViewBack(
    { order: { devices }, endsLiveView }: OpenPurchase,
    outcome: PurchaseEnd['outcome'],
  ): Promise<Loss | undefined> {
    const [device] = devices
    if (!device || endsLiveView === undefined) return undefined
    // By then it may have to be paid anew.
    if (outcome === 'untraceable') return { kind: 'liveView' }
    try {
      await this.cloud.send(
        addFeatureSubscription(device, endsLiveView, ask =>
          ask(getCameraPlanById(device, true)).then(hasLiveViewFeature),
        ),
      )
      return undefined
    } catch (error) {
      stayOpenFor(error)
      AppLogger.e('Live view was not taken back on', error)
      return { kind: 'liveView' }
    }
  }

  async #redeemCode({ order: { devices }, laterCode }: OpenPurchase): Promise<Loss | undefined> {
    const [device] = devices
    if (!device || laterCode === undefined) return undefined
    try {
      await this.cloud.send(applyPromoCodes(device, [laterCode], 'repeat'))
    } catch (error) {
      stayOpenFor(error)
      // That is what the user was told before.
      if (promoCodeErrorOf(error) === 'delayedApplying') return undefined
      AppLogger.e('The promo code was not redeemed', error)
      return { kind: 'code', error }
    }
    return undefined
  }

  #refresh({ devices }: Order): void {
    for (const device of devices) void this.plans.load(device, 'after')
    const [device] = devices
    void (device && devices.length === 1 ? this.cameras.refreshItem(device) : this.cameras.refresh('after'))
  }

  /** From now on, in the place of what was kept of it before. */
  #keepOpen(purchase: Omit<OpenPurchase, 'at'> & { readonly at?: number }): OpenPurchase {
    const kept = { ...purchase, at: Date.now() }
    this.choices.change(openPurchases, open => [...open.filter(({ at }) => at !== purchase.at), kept])
    return kept
  }

  #close(purchase: OpenPurchase): void {
    this.choices.change(openPurchases, open => open.filter(({ at }) => at !== purchase.at))
  }
}

/** Who signs out in the middle finds the purchase open, and all that belongs to it goes on when they are back. */
function stayOpenFor(error: unknown): void {
  if (AppFailure.from(error).kind === 'cancelled') throw error
}

/**
 * Whether a device has what was ordered. Counts of videos and minutes fall when some are used, or when a month begins anew:
 * more than before is paid, anything else proves nothing.
 */
export function outcomeOf(order: Order, plan: CameraPlanModel | undefined): Outcome {
  if (!plan) return 'notPaid'
  const { planId, months, hasLiveView, liveViewSeconds, transmissions } = order
  const subscription = plan.cameraPlan
  // Of a smaller plan that begins later the subscription tells what it goes on with.
  const isOnPlan = subscription?.basicSubscriptionId === planId && subscription?.duration === months
  const goesOnWithPlan =
    subscription?.prolongationBasicSubscriptionId === planId &&
    (subscription?.prolongationDuration ?? months) === months
  if (planId !== undefined && (subscription?.status === 'reactivation' || !(isOnPlan || goesOnWithPlan)))
    return 'notPaid'
  if (hasLiveView && !(plan.liveViewEnabled && hasLiveViewFeature(plan))) return 'notPaid'
  const ordered = transmissions ?? liveViewSeconds
  if (ordered === undefined) return 'paid'
  const present = (transmissions === undefined ? plan.liveViewDuration : plan.additionalTransmissions) ?? 0
  if (present <= (order.former ?? ordered - 1)) return 'untraceable'
  return transmissions !== undefined && present > transmissions ? 'paidMore' : 'paid'
}
