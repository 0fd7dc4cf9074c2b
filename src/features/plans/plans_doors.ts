import type { Router } from '../../kernel/router'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { setUpDevice } from '../onboarding/onboarding_doors'
import {
  type AvailablePlansPageArguments,
  addCardRoute,
  availablePlansRoute,
  type BeyondPlanPageArgs,
  beyondPlanRoute,
  type CameraPlanActionsPageArgs,
  cameraPlanActionsRoute,
  cameraPlanInfoRoute,
  type LiveViewReceiptArgumentsModel,
  liveViewActivationRoute,
  subscriptionReceiptRoute,
  type UnlimitedPlanPromoPageArgs,
  unlimitedPlanPromoRoute,
} from './plans_routes'

// What other features may ask for. Each door says whether it has come about; who has left before hears `false`.

type Pages = Pick<Router, 'push'>

export type PlanWish = CameraPlanActionsPageArgs

/** Another plan for a device, its first one, or its present one kept. A camera with its first plan may lack more than that. */
export async function changePlan(router: Pages, wish: PlanWish): Promise<boolean> {
  const end = await router.push(cameraPlanActionsRoute, wish)
  if (end === 'setUp') void setUpDevice(router, wish.camera)
  return end !== undefined
}

/** All plans that a device can have, with their prices. */
export const choosePlan = async (router: Pages, choice: AvailablePlansPageArguments): Promise<boolean> =>
  (await router.push(availablePlansRoute, choice)) !== undefined

/** The same for who is on an unlimited plan, or was offered one: they are told first what it gives. */
export const leaveUnlimitedPlan = async (router: Pages, wish: UnlimitedPlanPromoPageArgs): Promise<boolean> =>
  (await router.push(unlimitedPlanPromoRoute, wish)) !== undefined

/** Shows a device's plan, with all that can be done about it. */
export const openDevicePlan = (router: Pages, camera: AppCameraModel): Promise<unknown> =>
  router.push(cameraPlanInfoRoute, { camera })

/** Live view, or more minutes of it, for whoever wants to watch a camera. */
export async function buyLiveView(
  router: Pages,
  receipt: Omit<LiveViewReceiptArgumentsModel, 'kind'>,
): Promise<boolean> {
  const { camera } = receipt
  const hasCard = await changePlan(router, { camera, action: 'checkCard', source: 'deviceCard' })
  return hasCard && (await router.push(subscriptionReceiptRoute, { kind: 'liveView', ...receipt })) !== undefined
}

/** Live view for a camera that has its plan. To go on without it is one tap. */
export const offerLiveView = async (router: Pages, camera: AppCameraModel): Promise<boolean> => {
  const receipt = { kind: 'liveView', camera, liveViewAction: 'activation', openingSource: 'planInfo' } as const
  return (await router.push(liveViewActivationRoute, { receipt })) !== undefined
}

/**
 * Asks a camera for something, and again each time that the user has bought more of it. `ask` says whether the plan had
 * nothing left; with `force` it buys what it asks for.
 */
export async function askBeyondPlan(
  router: Pages,
  args: BeyondPlanPageArgs,
  ask: (force?: boolean) => Promise<boolean>,
): Promise<void> {
  let isAtLimit = await ask()
  while (isAtLimit) {
    const end = await router.push(beyondPlanRoute, args)
    isAtLimit = end !== undefined && (await ask(end === 'forced'))
  }
}

/** A payment card, or one in the place of another. */
export const addCard = async (router: Pages, cardId?: string): Promise<boolean> =>
  (await router.push(addCardRoute, { cardId })) === 'success'
