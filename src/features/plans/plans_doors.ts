import type { Router } from '../../kernel/router'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { setUpDevice } from '../onboarding/onboarding_doors'
import {
  type AvailablePlansPageArguments,
  addCardRoute,
  availablePlansRoute,
  type CameraPlanActionsPageArgs,
  cameraPlanActionsRoute,
  cameraPlanInfoRoute,
  type LiveViewReceiptArgumentsModel,
  liveViewActivationRoute,
  type PlanLimitPageArgs,
  planLimitRoute,
  subscriptionReceiptRoute,
  type UnlimitedPlanPromoPageArgs,
  unlimitedPlanPromoRoute,
} from './plans_routes'

// The public API for other features. Each function that returns a boolean resolves to whether the user completed the
// action.

type PageOpener = Pick<Router, 'push'>

export type PlanChangeArgs = CameraPlanActionsPageArgs

/**
 * Chooses, changes or renews a device's plan. Opens the remaining setup steps of a new camera if the user wants to
 * continue with them.
 */
export async function changePlan(router: PageOpener, args: PlanChangeArgs): Promise<boolean> {
  const result = await router.push(cameraPlanActionsRoute, args)
  if (result === 'setUp') void setUpDevice(router, args.camera)
  return result !== undefined
}

/** Opens all plans for a device, with their prices. */
export const choosePlan = async (router: PageOpener, choice: AvailablePlansPageArguments): Promise<boolean> =>
  (await router.push(availablePlansRoute, choice)) !== undefined

/** Like `choosePlan`, for users who have or were offered the unlimited plan: first shows its benefits. */
export const leaveUnlimitedPlan = async (router: PageOpener, wish: UnlimitedPlanPromoPageArgs): Promise<boolean> =>
  (await router.push(unlimitedPlanPromoRoute, wish)) !== undefined

/** Opens a device's plan, with all actions for it. */
export const openDevicePlan = (router: PageOpener, camera: AppCameraModel): Promise<unknown> =>
  router.push(cameraPlanInfoRoute, { camera })

/** Buys live view or more minutes for a camera. */
export async function buyLiveView(
  router: PageOpener,
  receipt: Omit<LiveViewReceiptArgumentsModel, 'kind'>,
): Promise<boolean> {
  const { camera } = receipt
  const hasCard = await changePlan(router, { camera, action: 'checkCard', source: 'deviceCard' })
  return hasCard && (await router.push(subscriptionReceiptRoute, { kind: 'liveView', ...receipt })) !== undefined
}

/** Offers live view for a camera that has a plan. The user can skip it with one tap. */
export const offerLiveView = async (router: PageOpener, camera: AppCameraModel): Promise<boolean> => {
  const receipt = { kind: 'liveView', camera, liveViewAction: 'activation', openingSource: 'planInfo' } as const
  return (await router.push(liveViewActivationRoute, { receipt })) !== undefined
}

/**
 * Requests a photo or video, and repeats the request each time the user has bought more. `ask` resolves to whether the
 * plan's limit was reached; with `force` it buys the item.
 */
export async function requestOrBuyMore(
  router: PageOpener,
  args: PlanLimitPageArgs,
  ask: (force?: boolean) => Promise<boolean>,
): Promise<void> {
  let isAtLimit = await ask()
  while (isAtLimit) {
    const result = await router.push(planLimitRoute, args)
    isAtLimit = result !== undefined && (await ask(result === 'forced'))
  }
}

/** Adds a payment card, or replaces the one with the given ID. */
export const addCard = async (router: PageOpener, cardId?: string): Promise<boolean> =>
  (await router.push(addCardRoute, { cardId })) === 'success'
