/*
 * Leads the user from a reached limit to a message, a larger plan or a purchase, and tells the
 * page's opener how to go on. `begin` checks the permission first, then the current plan, and then
 * runs either `#offerPlan` or `#offerVideos`. Their result goes to `close`: 'again' repeats the
 * request normally, 'forced' repeats it with permission to buy the item, and undefined ends it.
 * Loading can outlast the page, so `dispose` sets a flag that is read before the flow goes on to
 * show something.
 */
import { AppLogger } from '../../../diagnostics/app_logger'
import { AutomaticMediaPurchases } from '../../../domain/plans/automatic_media_purchases'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { NextLargerPlanFinder } from '../../../domain/plans/next_larger_plan_finder'
import { createReceiptForExtraPhotoOrVideo } from '../../../domain/plans/receipt'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import { type CameraPlanModel, isPlanUsable } from '../../../models/camera/camera_plan_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { formatMoney } from '../../../utils/money'
import { PlanAnalytics } from '../analytics/plan_analytics'
import {
  cameraPlanInfoRoute,
  type PlanLimitExceededPageArgs,
  type PlanLimitExceededPageResult,
  type PlanPurchasePageResult,
  planChangeRoute,
  subscriptionReceiptRoute,
} from '../plans_routes'
import { LimitDialog } from './limit_dialog'
import { planLimitTexts as texts } from './plan_limit_texts'
import { PurchaseDialog } from './purchase_dialog'

/**
 * The outer keys are item types. The inner keys `item` and `package` must equal the values of
 * `what` in the answer of `PurchaseDialog`, because `#offerVideos` uses that answer to look up the
 * event.
 */
const eventNames = {
  odVideo: {
    asked: 'Ondemand_Video_Purchase',
    cancel: 'Ondemand_Video_Cancel',
    item: 'Ondemand_Video_Purchase 1 Video',
    package: 'Ondemand_Video_Purchase Package',
    dontAskAgain: 'Ondemand_Video_Purchase_Don’t Ask',
    itemBought: 'Ondemand_Video_Purchase 1 Video_Success',
  },
  hqVideo: {
    asked: 'HD video Download_Purchase',
    cancel: 'HD Video Download_Purchase_Cancel',
    item: 'HD Video Download_Purchase 1 Video',
    package: 'HD Video Download_Purchase_Package',
    dontAskAgain: 'HD Video Download_Purchase_Don’t Ask',
    itemBought: 'HD Video Download_Purchase_1 Video_Success',
  },
} as const

/**
 * The constructor takes its type of `services` from this function, so a new dependency only has to
 * be added here.
 */
const dependenciesOf = (get: DependencyGetter) => ({
  plans: get(DevicePlansStore),
  subscriptions: get(SubscriptionsUseCase),
  largerPlans: get(NextLargerPlanFinder),
  automaticPurchases: get(AutomaticMediaPurchases),
  feedback: get(Feedback),
  router: get(Router),
  analytics: get(PlanAnalytics),
})

/**
 * Handles a request for a photo or video that the plan doesn't include, or not anymore. For photos, offers a larger
 * plan. For videos, which most plans don't include, offers to buy them. If the camera has no usable plan, opens the
 * page about its plan instead: the server reports that as a reached limit, too.
 */
export class PlanLimitExceededBloc {
  /**
   * Takes the page's values first and returns a function that still needs the getter, which is the
   * form that `useDisposable` gets from the page.
   */
  static readonly make =
    (args: PlanLimitExceededPageArgs, close: (result?: PlanLimitExceededPageResult) => void) =>
    (get: DependencyGetter) =>
      new PlanLimitExceededBloc(dependenciesOf(get), args, close)

  #isClosed = false

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly args: PlanLimitExceededPageArgs,
    private readonly close: (result?: PlanLimitExceededPageResult) => void,
  ) {}

  dispose(): void {
    this.#isClosed = true
  }

  /**
   * Closes the page once on each completed path, except where it finds that the page is already
   * disposed.
   */
  async begin(): Promise<void> {
    const { camera, itemType } = this.args
    const isVideo = itemType === 'odVideo' || itemType === 'hqVideo'
    if (!hasPermission(camera, 'changeSubscription')) {
      // For photos, `&&` skips the request for the owner's plan. A video gets the text about
      // buying more only if that plan is usable, since otherwise more videos wouldn't solve the
      // problem.
      const limit = isVideo && (await this.#isSharedPlanUsable()) ? texts.videoOfOwner : texts.limitOfOwner
      if (this.#isClosed) return
      this.services.feedback.showMessage(limit(camera.name), { type: 'error' })
      return this.close()
    }
    let plan: CameraPlanModel | undefined
    try {
      plan = await this.services.feedback.whileLoading(this.services.plans.fetchCurrent(camera.id))
    } catch (error) {
      // Closing without a result keeps the opener from repeating the request.
      this.services.feedback.showFailure(error, texts.planNotLoaded)
      return this.close()
    }
    if (this.#isClosed) return
    if (!plan || !isPlanUsable(plan)) {
      // Closes without a result before the plan's page is pushed. The push isn't awaited, so the
      // message appears without waiting for the user to leave that page.
      this.close()
      void this.services.router.push(cameraPlanInfoRoute, { camera })
      return this.services.feedback.showMessage(texts.needsPlan(camera.name))
    }
    // `isVideo` is a constant derived from `itemType`, so TypeScript narrows `itemType` to the two
    // kinds that `#offerVideos` accepts.
    const result = isVideo ? await this.#offerVideos(plan, itemType) : await this.#offerPlan()
    this.close(result)
  }

  /**
   * Whether the owner's plan is running and paid. Also true if that can't be found out. Doesn't add the plan to
   * `DevicePlansStore`: an unpaid one would count as the user's own bill.
   */
  async #isSharedPlanUsable(): Promise<boolean> {
    const request = this.services.subscriptions.getCameraPlans([this.args.camera.id])
    return this.services.feedback.whileLoading(request).then(
      ([plan]) => isPlanUsable(plan),
      () => true,
    )
  }

  async #offerPlan(): Promise<PlanLimitExceededPageResult | undefined> {
    const { camera, source } = this.args
    const { feedback } = this.services
    // If the search fails, the dialog still opens, just without the button that names the next
    // plan.
    const next = await feedback.whileLoading(this.services.largerPlans.find(camera)).catch(() => undefined)
    if (this.#isClosed) return undefined
    const choice = await feedback.dialog(LimitDialog, { device: camera.name, next: next?.displayName })
    if (!choice) return undefined
    // 'all' passes no plan card, so only the choice 'next' hands over the plan that was found.
    const planCard = choice === 'next' ? next : undefined
    const action = source === 'deviceCard' ? 'upgrade' : 'upgradeFromElsewhere'
    return this.#toPageResult(await this.services.router.push(planChangeRoute, { camera, action, planCard }), 'again')
  }

  async #offerVideos(
    plan: CameraPlanModel,
    itemType: 'odVideo' | 'hqVideo',
  ): Promise<PlanLimitExceededPageResult | undefined> {
    const { camera, source } = this.args
    const events = eventNames[itemType]
    const track = (event: string) => this.services.analytics.trackPurchase(event, { camera, source })
    track(events.asked)
    const { router } = this.services
    // Not awaited, so the dialog doesn't wait for this price.
    const packagePrice = this.#findPackagePrice()
    // A missing receipt counts as 0, and the dialog then gets no price instead of a price of zero.
    const total = createReceiptForExtraPhotoOrVideo(plan, camera.modelName ?? '', itemType)?.total ?? 0
    // A missing limit counts as 0. For 'hqVideo', a `basicHDVideoLimit` of 5 gives the reason
    // "used up", while 0 or no basic plan gives "not included".
    const { basicVideoOnDemandLimit = 0, basicHDVideoLimit = 0 } = plan.basicPlan ?? {}
    const included = itemType === 'odVideo' ? basicVideoOnDemandLimit : basicHDVideoLimit
    const choice = await this.services.feedback.dialog(
      PurchaseDialog,
      {
        reason: included > 0 ? texts.usedUp[itemType] : texts.notIncluded,
        price: total > 0 ? formatMoney(total, plan.currencyCode) : undefined,
        packagePrice: packagePrice.then(packageOf30 => packageOf30 && formatMoney(packageOf30, plan.currencyCode)),
        // Tracks each toggle, also when the user clears the check box again.
        onToggle: () => track(events.dontAskAgain),
      },
      { closesOnOutsideTap: false },
    )
    // Records the choice, not a purchase. A dialog closed without an answer counts as 'cancel'.
    track(events[choice?.what ?? 'cancel'])
    if (!choice) return undefined
    // The card check comes before the receipt. Leaving either page without a result ends the flow
    // before "Don't ask again" is stored.
    const hasCard = await router.push(planChangeRoute, { camera, action: 'checkCard', source })
    if (!hasCard) return undefined
    const args = { kind: choice.what, camera, itemType, purchaseSource: source } as const
    if (!(await router.push(subscriptionReceiptRoute, args))) return undefined
    // Store "Don't ask again" only now that the user has seen the price and agreed to it.
    await this.services.automaticPurchases.set(choice.dontAskAgain)
    // After buying a package, a normal request is enough. A single video needs 'forced', which
    // makes the opener send its request with `force`.
    if (choice.what === 'package') return 'again'
    track(events.itemBought)
    return 'forced'
  }

  /** Loads the price of a package of videos. Never rejects, because the offer can also be shown without this price. */
  async #findPackagePrice(): Promise<number | undefined> {
    // The `await` has to stay inside this block: a promise returned without it would reject past
    // the `catch`.
    try {
      const request = this.services.subscriptions.getAdditionalVideoPackagePrice(this.args.camera.id, undefined, 1)
      return (await request).immediatelyPaymentAmount
    } catch (error) {
      AppLogger.d(`Failed to load the price of a video package: ${error}`)
      return undefined
    }
  }

  #toPageResult(
    result: PlanPurchasePageResult | undefined,
    resultIfDone: PlanLimitExceededPageResult,
  ): PlanLimitExceededPageResult | undefined {
    // Any result other than 'done', also that of a page the user just left, means that the request
    // isn't repeated.
    return result === 'done' ? resultIfDone : undefined
  }
}
