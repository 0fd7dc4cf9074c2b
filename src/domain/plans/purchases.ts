import { BehaviorSubject } from 'rxjs'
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
import { hasLiveViewFeature } from '../../models/camera/camera_plan_model'
import { CamerasBloc } from '../devices/cameras_bloc'
import { waitForCardChargeResult } from './charge_result'
import { DevicePlansStore } from './device_plans'
import { PendingPaymentStore } from './pending_payment_store'
import { getPromoCodeErrorCode, getSubscriptionErrorCode, isRequestRefusedByServer } from './plan_errors'
import {
  areOrdersInConflict,
  inferPurchaseOutcomeFromPlan,
  type OptionalPurchaseDetails,
  type PendingPurchase,
  type PurchaseOrder,
  type PurchaseOutcome,
  pendingPurchases,
} from './purchase_order'
import { createSingleVideoCheck } from './single_video_check'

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
  | { readonly outcome: UnsentReason }
)

/**
 * Why a purchase wasn't sent. `otherPayment`: the result of another purchase has to be known first. `notStored`: the
 * purchase can't be stored, because the phone's storage is full or the browser has none.
 */
export type UnsentReason = 'otherPayment' | 'notStored'

/**
 * After this time, a device's plan can't prove anymore whether a purchase was paid. The plan may have changed again,
 * its minutes may have been reset, or more may have been bought.
 */
const traceableMs = 24 * 60 * 60_000

/**
 * Pays for plans, live view and videos. Each purchase is stored on the phone before it's sent. If the response is late
 * or lost, the app doesn't send the payment again. Instead, it checks the device's plan until the result is clear, even
 * after a restart, and blocks further purchases for the device.
 */
export class PurchaseProcessor {
  static readonly provided = provideWhileSignedIn(
    get => new PurchaseProcessor(get(CloudProvider), get(DevicePlansStore), get(CamerasBloc), get(PendingPaymentStore)),
  )

  readonly #pending = new BehaviorSubject<readonly PendingPurchase[]>([])
  /** Results by the time of the purchase. Everyone who waits for a purchase gets the same result. */
  readonly #results = new Map<number, Promise<FinalPurchaseResult>>()
  readonly #abort = new AbortController()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly plans: Pick<DevicePlansStore, 'fetchCurrent' | 'request'>,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem' | 'request'>,
    private readonly pendingPayments: Pick<PendingPaymentStore, 'read' | 'change'>,
  ) {
    void this.load()
  }

  /** Purchases whose result isn't known yet. After a restart, it's empty until `load` has resolved. */
  get pending(): ObservableValue<readonly PendingPurchase[]> {
    return this.#pending
  }

  /**
   * Reads the stored purchases, which another window may have changed. Wait for this before you offer to pay. Never
   * rejects: if they can't be read, the purchases that are already known stay. An unknown one doesn't lead to a second
   * payment, because `pay` checks the stored purchases again.
   */
  async load(): Promise<readonly PendingPurchase[]> {
    try {
      this.#pending.next(await this.pendingPayments.read(pendingPurchases))
    } catch (error) {
      AppLogger.w(`Failed to read the pending purchases: ${error}`)
    }
    return this.#pending.value
  }

  /** Returns the pending purchase whose result must be known before this order can be paid. */
  findConflict(order: PurchaseOrder): PendingPurchase | undefined {
    return this.#pending.value.find(pending => areOrdersInConflict(pending.order, order))
  }

  /** Whether a pending purchase contains a plan for this device, so the plan may already be paid for. */
  isPlanOrdered(device: string): boolean {
    return this.#pending.value.some(({ order }) => order.planId !== undefined && order.devices.includes(device))
  }

  /**
   * Sends a purchase and resolves to its result. Rejects only with a `cancelled` failure, if the user signs out. The
   * caller needn't wait for a slow bank: the purchase is stored until its result is known.
   */
  async pay(
    order: PurchaseOrder,
    name: string,
    apiCall: ApiCall<unknown>,
    details: OptionalPurchaseDetails = {},
  ): Promise<FinalPurchaseResult> {
    let isBlocked = false
    let purchase: PendingPurchase = { ...details, order, name, at: Date.now() }
    try {
      await this.#changePending(pending => {
        // Another page or window may be paying for the same thing.
        isBlocked = pending.some(other => areOrdersInConflict(other.order, order))
        // `at` identifies a purchase, but several videos can be ordered in the same millisecond.
        while (pending.some(({ at }) => at === purchase.at)) purchase = { ...purchase, at: purchase.at + 1 }
        return isBlocked ? pending : [...pending, purchase]
      })
    } catch (error) {
      AppLogger.w(`The purchase was not sent, because it can't be stored: ${error}`)
      // A slow phone may store it later. It would then block the next try.
      void this.#changePending(pending => pending.filter(({ at }) => at !== purchase.at)).catch(() => {})
      return { outcome: 'notStored' }
    }
    if (isBlocked) return { outcome: 'otherPayment' }
    if (this.#abort.signal.aborted) throw new AppFailure('cancelled', 'The user has signed out')
    return this.#shareResult(purchase, () => this.#pay(purchase, apiCall))
  }

  /**
   * Resolves when the result of a pending purchase is clear. Rejects only with a `cancelled` failure, if the user signs
   * out.
   */
  waitForOutcome(purchase: PendingPurchase): Promise<FinalPurchaseResult> {
    return this.#shareResult(purchase, () => this.#waitForResult(purchase))
  }

  dispose(): void {
    this.#abort.abort()
  }

  /** Makes all callers wait for the same result, since the steps after a payment must only run once. */
  #shareResult({ at }: PendingPurchase, run: () => Promise<FinalPurchaseResult>): Promise<FinalPurchaseResult> {
    const result = this.#results.get(at) ?? run().finally(() => this.#results.delete(at))
    this.#results.set(at, result)
    return result
  }

  async #pay(purchase: PendingPurchase, apiCall: ApiCall<unknown>): Promise<FinalPurchaseResult> {
    try {
      await this.#removeLiveView(purchase)
    } catch (refusal) {
      rethrowIfCanceled(refusal)
      return this.#complete(purchase, { outcome: 'refused', refusal })
    }
    const result = await waitForCardChargeResult({
      request: this.cloud.send(apiCall),
      checkPayment: this.#createCheck(purchase, true),
      signal: this.#abort.signal,
    })
    switch (result.kind) {
      case 'accepted': {
        const { order } = purchase
        const outcome = order.transmissions === undefined ? 'paid' : await this.#checkVideoCount(order)
        return this.#complete(purchase, { outcome })
      }
      case 'refused': {
        const { refusal } = result
        const isPaid = await this.#isPaidByFirstRequest(purchase, refusal)
        return this.#complete(purchase, isPaid ? { outcome: 'paid' } : { outcome: 'refused', refusal })
      }
      case 'found':
        return this.#complete(purchase, { outcome: result.found })
    }
  }

  /**
   * Whether the refused request was a repetition. If a connection breaks, browsers send a request again by themselves.
   * The server then refuses the promo code, which the first request has redeemed.
   */
  async #isPaidByFirstRequest(purchase: PendingPurchase, refusal: unknown): Promise<boolean> {
    if (getPromoCodeErrorCode(refusal) !== 'alreadyActivated') return false
    return (await this.#createCheck(purchase, true)(false)) === 'paid'
  }

  async #waitForResult(purchase: PendingPurchase): Promise<FinalPurchaseResult> {
    const check = this.#createCheck(purchase, false)
    let isCompleted = false
    const checkPayment = async (isPending: boolean) => {
      // Another window may have found the result and completed the purchase.
      isCompleted = !(await this.load()).some(({ at }) => at === purchase.at)
      return check(isPending && !isCompleted)
    }
    const result = await waitForCardChargeResult({ checkPayment, signal: this.#abort.signal })
    if (result.kind !== 'found') throw new AppFailure('unexpected', 'There was no request to be accepted or refused')
    if (!isCompleted) return this.#complete(purchase, { outcome: result.found })
    this.#refresh(purchase.order)
    return { outcome: result.found }
  }

  /**
   * Returns a function that finds out whether a purchase was paid. It resolves to undefined while the result is
   * unclear. `isNew`: the purchase was sent since the app was started.
   */
  #createCheck(purchase: PendingPurchase, isNew: boolean) {
    const { order } = purchase
    const check = order.video
      ? createSingleVideoCheck(this.cloud, order.devices, order.video, isNew)
      : () => this.#checkPlans(purchase, isNew)
    return async (isPending: boolean): Promise<PurchaseOutcome | undefined> => {
      try {
        const outcome = await check(isPending)
        return isPending && (outcome === 'notPaid' || outcome === 'untraceable') ? undefined : outcome
      } catch (error) {
        AppLogger.d(`Failed to check the purchase: ${error}`)
        // The device was removed meanwhile, so there is no plan to check.
        return getSubscriptionErrorCode(error) === 'deviceDoesNotExist' ? 'untraceable' : undefined
      }
    }
  }

  /** Compares the devices' current plans with the order. */
  async #checkPlans({ order, at }: PendingPurchase, isNew: boolean): Promise<PurchaseOutcome> {
    const plans = await Promise.all(order.devices.map(device => this.plans.fetchCurrent(device)))
    const outcomes = plans.map(plan => inferPurchaseOutcomeFromPlan(order, plan))
    if (outcomes.every(outcome => outcome === 'paid')) return 'paid'
    if (!isNew && getMillisecondsSince(at) > traceableMs) return 'untraceable'
    return outcomes.find(outcome => outcome === 'notPaid' || outcome === 'untraceable') ?? 'paidMore'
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
    AppLogger.i(`Result of the purchase “${purchase.name}”: ${outcome}`)
    const isPaid = outcome === 'paid' || outcome === 'paidMore'
    const failedFollowUp = isPaid ? await this.#redeemCode(purchase) : await this.#restoreLiveView(purchase, outcome)
    // If this fails, the app checks the purchase again at its next start.
    await this.#changePending(pending => pending.filter(({ at }) => at !== purchase.at)).catch(error => {
      AppLogger.w(`A completed purchase is still stored: ${error}`)
      this.#pending.next(this.#pending.value.filter(({ at }) => at !== purchase.at))
    })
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

  #refresh({ devices, video }: PurchaseOrder): void {
    if (!video) for (const device of devices) void this.plans.request(device).reload()
    const [device] = devices
    void (device && devices.length === 1 ? this.cameras.refreshItem(device) : this.cameras.request.reload())
  }

  async #changePending(update: (pending: readonly PendingPurchase[]) => readonly PendingPurchase[]): Promise<void> {
    this.#pending.next(await this.pendingPayments.change(pendingPurchases, update))
  }
}

/**
 * Rethrows the error if the user has signed out. The purchase then stays pending, and its remaining steps run when the
 * user signs in again.
 */
function rethrowIfCanceled(error: unknown): void {
  if (AppFailure.from(error).kind === 'cancelled') throw error
}
