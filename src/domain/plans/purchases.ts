import * as z from 'zod/mini'
import type { ApiCall } from '../../cloud/api_call'
import { addFeatureSubscription, removeFeatureSubscription } from '../../cloud/api_calls/plan_changes'
import { getCameraPlanById } from '../../cloud/api_calls/plans'
import { applyPromoCodes } from '../../cloud/api_calls/promo_codes'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../kernel/clock'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { type CameraPlanModel, hasLiveViewFeature } from '../../models/camera/camera_plan_model'
import { definePreferenceKeptAfterSignOut, PreferenceStore } from '../../storage/preference_store'
import { CamerasBloc } from '../devices/cameras_bloc'
import { waitForCardChargeResult } from './charge_result'
import { DevicePlansStore } from './device_plans'
import { getPromoCodeErrorCode, getSubscriptionErrorCode, isRequestRefusedByServer } from './plan_errors'

/**
 * What was ordered. If the response to the payment is lost, the app compares the order with the devices' current plans
 * to find out whether it was paid.
 */
const PurchaseOrder = z.object({
  devices: z.array(z.string()),
  planId: z.optional(z.number()),
  /** Billing period of the plan. */
  months: z.optional(z.number()),
  hasLiveView: z.optional(z.boolean()),
  /** Only set if live view minutes are bought: the plan's total seconds of live view after the purchase. */
  liveViewSeconds: z.optional(z.number()),
  /** If additional videos are bought: the total number of additional videos after the purchase. */
  transmissions: z.optional(z.number()),
  /**
   * The total of minutes or videos before the purchase. Only a higher total afterwards proves that the purchase was
   * paid.
   */
  former: z.optional(z.number()),
})
export type PurchaseOrder = z.infer<typeof PurchaseOrder>

/** Data for the steps before and after the payment, such as removing live view or redeeming a promo code. */
const PurchaseExtras = z.object({
  /**
   * The feature ID of live view, if the user gives up live view for the new plan. Live view is removed before the
   * payment, and restored if nothing is charged.
   */
  endsLiveView: z.optional(z.number()),
  /** Promo code for a later charge. It is redeemed after the payment, since it needs the new plan. */
  laterCode: z.optional(z.string()),
  /** ISO date on which a smaller plan starts. */
  startsOn: z.optional(z.string()),
})
export type OptionalPurchaseDetails = z.infer<typeof PurchaseExtras>

/** A purchase whose result isn't known yet. */
const PendingPurchase = z.object({
  ...PurchaseExtras.shape,
  order: PurchaseOrder,
  /**
   * The purchase's name in messages to the user, such as "Unlimited + for Creek Crossing" for a plan and its device.
   */
  name: z.string(),
  at: z.number(),
})
export type PendingPurchase = z.infer<typeof PendingPurchase>

const pendingPurchases = definePreferenceKeptAfterSignOut('open_purchases', z.array(PendingPurchase), [])

/**
 * The result of a purchase:
 * - `paid`: the order was paid.
 * - `paidMore`: more was paid than the user has ordered, such as the same videos twice.
 * - `notPaid`: the order wasn't paid.
 * - `untraceable`: the plans of the devices no longer show whether the order was paid.
 */
export type PurchaseOutcome = 'paid' | 'paidMore' | 'notPaid' | 'untraceable'

/**
 * A step that failed after the payment: live view wasn't restored, or the promo code wasn't redeemed.
 * `liveViewUnclear` means that it's unknown whether the device has live view.
 */
export type FailedStepAfterPayment =
  { readonly kind: 'liveView' | 'liveViewUnclear' } | { readonly kind: 'code'; readonly error: unknown }

export type FinalPurchaseResult = { readonly failedFollowUp?: FailedStepAfterPayment | undefined } & (
  | { readonly outcome: PurchaseOutcome }
  /** Rejected by the server, nothing was charged. */
  | { readonly outcome: 'refused'; readonly refusal: unknown }
)

/**
 * After this time, a device's plan can't prove anymore whether a purchase was paid. The plan may have changed again,
 * its minutes may have been reset, or more may have been bought.
 */
const traceableMs = 24 * 60 * 60_000

/**
 * Pays for plans, live view and videos, one purchase at a time. If the response is late or lost, the app doesn't send
 * the payment again. Instead, it checks the device's plan until the result is clear, even after a restart, and blocks
 * further purchases for the device.
 */
export class PurchaseProcessor {
  static readonly provided = provideWhileSignedIn(
    get => new PurchaseProcessor(get(CloudProvider), get(DevicePlansStore), get(CamerasBloc), get(PreferenceStore)),
  )

  readonly #pending: ObservableValue<readonly PendingPurchase[]>
  #isPaying = false
  /**
   * Results by device IDs. There is only one pending purchase per device, and everyone who waits for it gets the same
   * result.
   */
  readonly #results = new Map<string, Promise<FinalPurchaseResult>>()
  readonly #abort = new AbortController()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly plans: Pick<DevicePlansStore, 'fetchCurrent' | 'load'>,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem' | 'refresh'>,
    private readonly choices: PreferenceStore,
  ) {
    this.#pending = choices.of(pendingPurchases)
  }

  get pending(): ObservableValue<readonly PendingPurchase[]> {
    return this.#pending
  }

  pendingFor(devices: readonly string[]): PendingPurchase | undefined {
    return this.#pending.value.find(({ order }) => order.devices.some(device => devices.includes(device)))
  }

  /** Whether a pending purchase contains a plan for this device, so the plan may already be paid for. */
  isPlanOrdered(device: string): boolean {
    return this.#pending.value.some(({ order }) => order.planId !== undefined && order.devices.includes(device))
  }

  /**
   * Sends a purchase and resolves to its result. Rejects only with a `cancelled` failure, if another purchase is in
   * flight or the user signs out. The caller needn't wait for a slow bank: the purchase is stored until its result is
   * known.
   */
  async pay(
    order: PurchaseOrder,
    name: string,
    apiCall: ApiCall<unknown>,
    arrangement: OptionalPurchaseDetails = {},
  ): Promise<FinalPurchaseResult> {
    // Reads the stored purchases again, since another browser window may be paying for the same device.
    const pending = this.choices.reload(pendingPurchases)
    // All devices share the additional videos. So only one purchase of videos can be pending at a time, not one for
    // each device.
    const buysVideos = ({ transmissions }: PurchaseOrder) => transmissions !== undefined
    const hasPendingVideos = buysVideos(order) && pending.some(other => buysVideos(other.order))
    if (this.#isPaying || this.pendingFor(order.devices) || hasPendingVideos) {
      throw new AppFailure('cancelled', 'Another purchase is pending')
    }
    this.#isPaying = true
    const purchase = this.#storePending({ ...arrangement, order, name })
    try {
      return await this.#shareResult(purchase, () => this.#pay(purchase, apiCall))
    } finally {
      this.#isPaying = false
    }
  }

  /**
   * Resolves when the result of a pending purchase is clear. Rejects only with a `cancelled` failure, if the user has
   * signed out or another window has found the result.
   */
  waitForOutcome(purchase: PendingPurchase): Promise<FinalPurchaseResult> {
    return this.#shareResult(purchase, () => this.#waitForResult(purchase))
  }

  dispose(): void {
    this.#abort.abort()
  }

  /** Makes all callers wait for the same result, since the steps after a payment must only run once. */
  #shareResult({ order }: PendingPurchase, run: () => Promise<FinalPurchaseResult>): Promise<FinalPurchaseResult> {
    const key = order.devices.join()
    const result = this.#results.get(key) ?? run().finally(() => this.#results.delete(key))
    this.#results.set(key, result)
    return result
  }

  async #pay(purchase: PendingPurchase, apiCall: ApiCall<unknown>): Promise<FinalPurchaseResult> {
    try {
      await this.#removeLiveView(purchase)
    } catch (refusal) {
      rethrowIfCanceled(refusal)
      return this.#complete(purchase, { outcome: 'refused', refusal })
    }
    // Store the purchase again with the current time, since the bank's time limit starts now.
    const sent = this.#storePending(purchase)
    const result = await waitForCardChargeResult({
      sentAt: sent.at,
      request: this.cloud.send(apiCall),
      checkPayment: isPending => this.#checkPlans(sent, isPending),
      signal: this.#abort.signal,
    })
    switch (result.kind) {
      case 'accepted': {
        const { order } = sent
        const outcome = order.transmissions === undefined ? 'paid' : await this.#checkVideoCount(order)
        return this.#complete(sent, { outcome })
      }
      case 'refused':
        return this.#complete(sent, { outcome: 'refused', refusal: result.refusal })
      case 'found':
        return this.#complete(sent, { outcome: result.found })
    }
  }

  async #waitForResult(purchase: PendingPurchase): Promise<FinalPurchaseResult> {
    const checkPayment = async (isPending: boolean) => {
      const isStillStored = this.choices.reload(pendingPurchases).some(({ at }) => at === purchase.at)
      return isStillStored ? this.#checkPlans(purchase, isPending) : 'closed'
    }
    const result = await waitForCardChargeResult({ sentAt: purchase.at, checkPayment, signal: this.#abort.signal })
    if (result.kind !== 'found' || result.found === 'closed') {
      throw new AppFailure('cancelled', 'The purchase was completed by another window, or the user signed out')
    }
    return this.#complete(purchase, { outcome: result.found })
  }

  /** Compares the devices' current plans with the order. Undefined while the result is unclear. */
  async #checkPlans({ order, at }: PendingPurchase, isPending: boolean): Promise<PurchaseOutcome | undefined> {
    try {
      const plans = await Promise.all(order.devices.map(device => this.plans.fetchCurrent(device)))
      const outcomes = plans.map(plan => inferPurchaseOutcomeFromPlan(order, plan))
      if (outcomes.every(outcome => outcome === 'paid')) return 'paid'
      if (getMillisecondsSince(at) > traceableMs) return 'untraceable'
      const unpaid = outcomes.find(outcome => outcome === 'notPaid' || outcome === 'untraceable')
      if (!unpaid) return 'paidMore'
      return isPending ? undefined : unpaid
    } catch (error) {
      AppLogger.d(`Failed to check the plan: ${error}`)
      // The device was removed meanwhile, so there is no plan to check.
      return getSubscriptionErrorCode(error) === 'deviceDoesNotExist' ? 'untraceable' : undefined
    }
  }

  /**
   * Checks whether the videos were bought twice. This can happen because browsers repeat a request by themselves if a
   * reused connection breaks.
   */
  async #checkVideoCount(order: PurchaseOrder): Promise<PurchaseOutcome> {
    const [device = ''] = order.devices
    const plan = await this.plans.fetchCurrent(device).catch(() => undefined)
    return plan && inferPurchaseOutcomeFromPlan(order, plan) === 'paidMore' ? 'paidMore' : 'paid'
  }

  /**
   * Runs the steps after the payment, such as redeeming a promo code. The purchase stays stored on the phone until
   * all steps are done, so that the app can continue them after a restart.
   */
  async #complete(purchase: PendingPurchase, result: FinalPurchaseResult): Promise<FinalPurchaseResult> {
    const { outcome } = result
    const isPaid = outcome === 'paid' || outcome === 'paidMore'
    const failedFollowUp = isPaid ? await this.#redeemCode(purchase) : await this.#restoreLiveView(purchase, outcome)
    this.#removePending(purchase)
    this.#refresh(purchase.order)
    return { ...result, failedFollowUp }
  }

  /**
   * Removes live view before the payment. If this fails, the payment isn't sent: otherwise the user could pay for live
   * view that they don't want.
   */
  async #removeLiveView({ order: { devices }, endsLiveView }: PendingPurchase): Promise<void> {
    const [device] = devices
    if (device && endsLiveView !== undefined) await this.cloud.send(removeFeatureSubscription(device, endsLiveView))
  }

  /**
   * Restores live view if the new plan wasn't paid. Checks the plan first: live view may still be there, because the
   * server refused to remove it or the request got lost.
   */
  async #restoreLiveView(
    { order: { devices }, endsLiveView }: PendingPurchase,
    outcome: FinalPurchaseResult['outcome'],
  ): Promise<FailedStepAfterPayment | undefined> {
    const [device] = devices
    if (!device || endsLiveView === undefined) return undefined
    try {
      if (hasLiveViewFeature(await this.plans.fetchCurrent(device))) return undefined
      // If it's unknown whether the purchase was paid, don't add live view again: that may cost the user money.
      if (outcome === 'untraceable') return { kind: 'liveView' }
      await this.cloud.send(
        addFeatureSubscription(device, endsLiveView, ask =>
          ask(getCameraPlanById(device, true)).then(hasLiveViewFeature),
        ),
      )
      return undefined
    } catch (error) {
      rethrowIfCanceled(error)
      AppLogger.e('Failed to restore live view', error)
      return { kind: isRequestRefusedByServer(error) ? 'liveView' : 'liveViewUnclear' }
    }
  }

  async #redeemCode({ order: { devices }, laterCode }: PendingPurchase): Promise<FailedStepAfterPayment | undefined> {
    const [device] = devices
    if (!device || laterCode === undefined) return undefined
    try {
      await this.cloud.send(applyPromoCodes(device, [laterCode], 'repeat'))
    } catch (error) {
      rethrowIfCanceled(error)
      // Not a failure: the server has accepted the code for a later charge. The user already knows this.
      if (getPromoCodeErrorCode(error) === 'delayedApplying') return undefined
      AppLogger.e('The promo code was not redeemed', error)
      return { kind: 'code', error }
    }
    return undefined
  }

  #refresh({ devices }: PurchaseOrder): void {
    for (const device of devices) void this.plans.load(device, 'after')
    const [device] = devices
    void (device && devices.length === 1 ? this.cameras.refreshItem(device) : this.cameras.refresh('after'))
  }

  /** Stores a new purchase or updates a stored one. Sets its time to now. */
  #storePending(purchase: Omit<PendingPurchase, 'at'> & { readonly at?: number }): PendingPurchase {
    const pending = { ...purchase, at: Date.now() }
    this.choices.change(pendingPurchases, open => [...open.filter(({ at }) => at !== purchase.at), pending])
    return pending
  }

  #removePending(purchase: PendingPurchase): void {
    this.choices.change(pendingPurchases, open => open.filter(({ at }) => at !== purchase.at))
  }
}

/**
 * Rethrows the error if the user has signed out. The purchase then stays pending, and its remaining steps run when the
 * user signs in again.
 */
function rethrowIfCanceled(error: unknown): void {
  if (AppFailure.from(error).kind === 'cancelled') throw error
}

/**
 * Determines from the device's plan whether a purchase was paid. `untraceable`: the number of videos or live view
 * minutes hasn't increased, but some of them may have been used since the purchase.
 */
export function inferPurchaseOutcomeFromPlan(order: PurchaseOrder, plan: CameraPlanModel | undefined): PurchaseOutcome {
  if (!plan) return 'notPaid'
  const { planId, months, hasLiveView, liveViewSeconds, transmissions } = order
  const subscription = plan.cameraPlan
  // The purchased plan can be the current or the next plan: a smaller plan only starts when the current plan ends.
  const isOnPlan = subscription?.basicSubscriptionId === planId && subscription?.duration === months
  const isNextPlan =
    subscription?.prolongationBasicSubscriptionId === planId &&
    (subscription?.prolongationDuration ?? months) === months
  if (planId !== undefined && (subscription?.status === 'reactivation' || !(isOnPlan || isNextPlan))) return 'notPaid'
  if (hasLiveView && !(plan.liveViewEnabled && hasLiveViewFeature(plan))) return 'notPaid'
  const orderedTotal = transmissions ?? liveViewSeconds
  if (orderedTotal === undefined) return 'paid'
  const currentTotal = (transmissions === undefined ? plan.liveViewDuration : plan.additionalTransmissions) ?? 0
  if (currentTotal <= (order.former ?? orderedTotal - 1)) return 'untraceable'
  return transmissions !== undefined && currentTotal > transmissions ? 'paidMore' : 'paid'
}
