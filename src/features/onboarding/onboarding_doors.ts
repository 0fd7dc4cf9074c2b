import { CloudProvider } from '../../cloud/cloud_provider'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useRouter } from '../../kernel/page_context'
import type { Router } from '../../kernel/router'
import { activationOf, type ResumeMode } from '../../models/camera/activation_model'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { importPlanRoute, onboardingSetupRoute, onboardRoute, openActivation, simRoute } from './onboarding_routes'

// What other features may ask for.

type Pages = Pick<Router, 'push'>

/** For everybody who offers to add a device. */
export function useAddDevice(): () => void {
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const cloud = useInstance(CloudProvider)
  return () => {
    if (cloud.isDemoMode) feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    else void router.push(onboardRoute)
  }
}

/** Goes on with a device that isn't at work. */
export const openResumed = (router: Pages, camera: AppCameraModel, mode: ResumeMode): void =>
  openActivation(router, activationOf(camera, mode), camera)

/** What a device that works may still lack: a plan, its location, its user's settings. */
export const setUpDevice = (router: Pages, { id }: AppCameraModel): Promise<unknown> =>
  router.push(onboardingSetupRoute, { cameraId: id })

/** Brings the plan of the device whose place this one takes. */
export const moveOldPlan = (router: Pages, camera: AppCameraModel): Promise<unknown> =>
  router.push(importPlanRoute, { activation: activationOf(camera, 'onboardResumeContinueActivation') })

/** Has a camera use the other one of its two SIM cards. Says whether it does. */
export const changeSim = async (router: Pages, camera: AppCameraModel): Promise<boolean> => {
  const activation = activationOf(camera, 'simChange')
  return (await router.push(simRoute, { activation, present: camera.carrier ?? 'unknown' })) === 'successful'
}
