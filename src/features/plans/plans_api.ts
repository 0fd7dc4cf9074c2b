import type { Feedback } from '../../kernel/feedback'
import type { Router } from '../../kernel/router'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { openDeviceSetup } from '../onboarding/onboarding_api'
import { planLimitTexts } from './plan_limit/plan_limit_texts'
import {
  type AvailablePlansPageArguments,
  availablePlansRoute,
  type CameraPlanActionsPageArgs,
  type CameraPlanInfoPageArgs,
  cameraPlanInfoRoute,
  type LiveViewReceiptArgumentsModel,
  liveViewActivationRoute,
  type PlanLimitExceededPageArgs,
  paymentCardFormRoute,
  planChangeRoute,
  planLimitExceededRoute,
  subscriptionReceiptRoute,
  type UnlimitedPlanPromoPageArgs,
  unlimitedPlanPromoRoute,
} from './plans_routes'

// Other features use these functions to open pages about plans. A boolean result tells whether the user has completed
// the page's action.

type PageOpener = Pick<Router, 'push'>

export type PlanChangePageArgs = CameraPlanActionsPageArgs

/**
 * Opens the page to choose, change or renew a device's plan. Afterwards opens the remaining setup steps of a new
 * camera, if the user wants to continue with them.
 */
export async function openPlanChangePage(router: PageOpener, args: PlanChangePageArgs): Promise<boolean> {
  const result = await router.push(planChangeRoute, args)
  if (result === 'setUp') void openDeviceSetup(router, args.camera)
  return result !== undefined
}

/**
 * Opens the page that lists the available plans for a device and their prices. Resolves to false if the user goes
 * back.
 */
export const openPlanChoice = async (router: PageOpener, choice: AvailablePlansPageArguments): Promise<boolean> =>
  (await router.push(availablePlansRoute, choice)) !== undefined

/**
 * Like `openPlanChoice`, but first shows the benefits of the unlimited plan. For users who want a different plan,
 * although they have the unlimited plan or the app has suggested it.
 */
export const openUnlimitedPlanPromo = async (router: PageOpener, args: UnlimitedPlanPromoPageArgs): Promise<boolean> =>
  (await router.push(unlimitedPlanPromoRoute, args)) !== undefined

/** Opens the page of a device's plan, unless it's already open. */
export function openDevicePlanPage(router: Pick<Router, 'pages' | 'push'>, camera: AppCameraModel): void {
  const top = router.pages.value.at(-1)
  const isOpen =
    top?.path === cameraPlanInfoRoute.path && (top.argument as CameraPlanInfoPageArgs).camera.id === camera.id
  if (!isOpen) void router.push(cameraPlanInfoRoute, { camera })
}

/** Opens the price overview for live view or more minutes. First makes sure that the user has a payment card. */
export async function openLiveViewPurchase(
  router: PageOpener,
  receipt: Omit<LiveViewReceiptArgumentsModel, 'kind'>,
): Promise<boolean> {
  const { camera } = receipt
  const hasCard = await openPlanChangePage(router, { camera, action: 'checkCard', source: 'deviceCard' })
  return hasCard && (await router.push(subscriptionReceiptRoute, { kind: 'liveView', ...receipt })) !== undefined
}

/** Opens the offer of live view for a camera that has a plan. The user can skip it with one tap. */
export const openLiveViewOffer = async (router: PageOpener, camera: AppCameraModel): Promise<boolean> => {
  const receipt = { kind: 'liveView', camera, liveViewAction: 'activation', openingSource: 'planInfo' } as const
  return (await router.push(liveViewActivationRoute, { receipt })) !== undefined
}

/**
 * Requests a photo or video. If the plan's limit is reached, offers to buy more and then repeats the request. The
 * callback `sendRequest` sends the request and resolves to whether the limit was reached. If its argument `force` is
 * true, a photo or video beyond the limit is bought. If the user is doing something else by the time of the response, a
 * message appears instead of the offer.
 */
export async function requestMediaOrOfferHigherLimit(
  router: PageOpener,
  feedback: Pick<Feedback, 'rememberPlace' | 'showMessage'>,
  args: PlanLimitExceededPageArgs,
  sendRequest: (force?: boolean) => Promise<boolean>,
): Promise<void> {
  let isForced: boolean | undefined
  for (;;) {
    const isStillHere = feedback.rememberPlace()
    if (!(await sendRequest(isForced))) return
    if (!isStillHere()) {
      const isVideo = args.itemType === 'odVideo' || args.itemType === 'hqVideo'
      return feedback.showMessage(planLimitTexts.limitReachedLate(args.camera.name, isVideo), { type: 'error' })
    }
    const result = await router.push(planLimitExceededRoute, args)
    if (result === undefined) return
    isForced = result === 'forced'
  }
}

/** Opens the form to add a payment card, or to replace the one with the given ID. */
export const openPaymentCardForm = async (router: PageOpener, cardId?: string): Promise<boolean> =>
  (await router.push(paymentCardFormRoute, { cardId })) === 'success'
