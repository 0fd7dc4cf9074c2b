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
import { CamerasBloc } from '../devices/cameras_bloc'
import { resultOfCharge } from './charge_result'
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

/**
 * What the user was promised with a purchase and didn't get: their live view back, or the worth of their code. With
 * `liveViewUnclear` the plan couldn't be checked: it may still have live view.
 */
export type Loss =
  { readonly kind: 'liveView' | 'liveViewUnclear' } | { readonly kind: 'code'; readonly error: unknown }

export type PurchaseEnd = { readonly loss?: Loss | undefined } & (
  | { readonly outcome: Outcome }
  /** The cloud has said no, and nothing was charged. */
  | { readonly outcome: 'refused'; readonly refusal: unknown }
)

/** Later the plan can have changed again, its minutes have begun anew, or more been bought: then it proves nothing any more. */
const traceableMs = 24 * 60 * 60_000

/**
 * The only way to pay for something, one purchase at a time. If the response is late or lost, the app doesn't retry: it
 * checks the device's plan until the result is clear, even after a restart, and blocks further purchases for the device.
 */
export class Purchases {
  static readonly provided = inHome(
    get => new Purchases(get(CloudProvider), get(DevicePlans), get(CamerasBloc), get(Choices)),
  )

  readonly #open: Value<readonly OpenPurchase[]>
  #isPaying = false
  /** By the devices, for which only one purchase can be open: everyone who waits for it gets the same result. */
  readonly #ends = new Map<string, Promise<PurchaseEnd>>()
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
    // Another window may be paying for the same device.
    const open = this.choices.reload(openPurchases)
    // Packages are for all devices, whichever they are bought from.
    const isPackage = ({ transmissions }: Order) => transmissions !== undefined
    const hasOpenPackage = isPackage(order) && open.some(other => isPackage(other.order))
    if (this.#isPaying || this.openFor(order.devices) || hasOpenPackage) {
      throw new AppFailure('cancelled', 'Another purchase for the device is on its way')
    }
    this.#isPaying = true
    const purchase = this.#keepOpen({ ...arrangement, order, name })
    try {
      return await this.#share(purchase, () => this.#pay(purchase, operation))
    } finally {
      this.#isPaying = false
    }
  }

  /**
   * Resolves when it is clear what has become of an open purchase. Fails only as `cancelled`: the user has left, or another
   * window has found it out.
   */
  settle(purchase: OpenPurchase): Promise<PurchaseEnd> {
    return this.#share(purchase, () => this.#settle(purchase))
  }

  dispose(): void {
    this.#left.abort()
  }

  /** What was arranged with a purchase must happen once, however many pages wait for its end. */
  #share({ order }: OpenPurchase, begin: () => Promise<PurchaseEnd>): Promise<PurchaseEnd> {
    const key = order.devices.join()
    const end = this.#ends.get(key) ?? begin().finally(() => this.#ends.delete(key))
    this.#ends.set(key, end)
    return end
  }

  async #pay(purchase: OpenPurchase, operation: Operation<unknown>): Promise<PurchaseEnd> {
    try {
      await this.#giveUpLiveView(purchase)
    } catch (refusal) {
      stayOpenFor(refusal)
      return this.#end(purchase, { outcome: 'refused', refusal })
    }
    // That may have taken its time, and the bank has its own.
    const sent = this.#keepOpen(purchase)
    const result = await resultOfCharge({
      sentAt: sent.at,
      request: this.cloud.send(operation),
      look: isPending => this.#look(sent, isPending),
      signal: this.#left.signal,
    })
    switch (result.kind) {
      case 'accepted': {
        const { order } = sent
        const outcome = order.transmissions === undefined ? 'paid' : await this.#countPackages(order)
        return this.#end(sent, { outcome })
      }
      case 'refused':
        return this.#end(sent, { outcome: 'refused', refusal: result.refusal })
      case 'found':
        return this.#end(sent, { outcome: result.found })
    }
  }

  async #settle(purchase: OpenPurchase): Promise<PurchaseEnd> {
    const look = async (isPending: boolean) => {
      const isOpen = this.choices.reload(openPurchases).some(({ at }) => at === purchase.at)
      return isOpen ? this.#look(purchase, isPending) : 'closed'
    }
    const result = await resultOfCharge({ sentAt: purchase.at, look, signal: this.#left.signal })
    if (result.kind !== 'found' || result.found === 'closed') {
      throw new AppFailure('cancelled', 'Another window has found out how the purchase ended')
    }
    return this.#end(purchase, { outcome: result.found })
  }

  /** Undefined while nobody can tell. */
  async #look({ order, at }: OpenPurchase, isPending: boolean): Promise<Outcome | undefined> {
    try {
      const plans = await Promise.all(order.devices.map(device => this.plans.present(device)))
      const outcomes = plans.map(plan => outcomeOf(order, plan))
      if (outcomes.every(outcome => outcome === 'paid')) return 'paid'
      if (ageMs(at) > traceableMs) return 'untraceable'
      const unpaid = outcomes.find(outcome => outcome === 'notPaid' || outcome === 'untraceable')
      if (!unpaid) return 'paidMore'
      return isPending ? undefined : unpaid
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
    const loss = isPaid ? await this.#redeemCode(purchase) : await this.#restoreLiveView(purchase, outcome)
    this.#close(purchase)
    this.#refresh(purchase.order)
    return { ...end, loss }
  }

  /** Paying for a plan with live view after all would be worse than not paying. */
  async #giveUpLiveView({ order: { devices }, endsLiveView }: OpenPurchase): Promise<void> {
    const [device] = devices
    if (device && endsLiveView !== undefined) await this.cloud.send(removeFeatureSubscription(device, endsLiveView))
  }

  /** It may never have been given up: the server refused that, or the request got lost. */
  async #restoreLiveView(
    { order: { devices }, endsLiveView }: OpenPurchase,
    outcome: PurchaseEnd['outcome'],
  ): Promise<Loss | undefined> {
    const [device] = devices
    if (!device || endsLiveView === undefined) return undefined
    try {
      if (hasLiveViewFeature(await this.plans.present(device))) return undefined
      // By then it may have to be paid anew.
      if (outcome === 'untraceable') return { kind: 'liveView' }
      await this.cloud.send(
        addFeatureSubscription(device, endsLiveView, ask =>
          ask(getCameraPlanById(device, true)).then(hasLiveViewFeature),
        ),
      )
      return undefined
    } catch (error) {
      stayOpenFor(error)
      AppLogger.e('Live view was not taken back on', error)
      return { kind: isClearNo(error) ? 'liveView' : 'liveViewUnclear' }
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
