import { CloudProvider } from '../../cloud/cloud_provider'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import type { Router } from '../../kernel/router'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { createActivationModelFromDevice, type WayToResumeSetup } from '../../models/camera/device_activation_model'
import {
  deviceSetupRoute,
  openDeviceActivation,
  planTransferRoute,
  scanDeviceQrCodeRoute,
  simCardChoiceRoute,
} from './onboarding_routes'

type Pages = Pick<Router, 'push'>

export function useOpenAddDevicePage(): () => void {
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const cloud = useDependency(CloudProvider)
  return () => {
    if (cloud.isDemoMode) feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    else void router.push(scanDeviceQrCodeRoute)
  }
}

export const resumeDeviceActivation = (router: Pages, camera: AppCameraModel, mode: WayToResumeSetup): void =>
  openDeviceActivation(router, createActivationModelFromDevice(camera, mode), camera)

/** Opens the setup of a device that is already activated. There, the user can add a plan, a location and settings. */
export const openDeviceSetup = (router: Pages, { id }: AppCameraModel): Promise<unknown> =>
  router.push(deviceSetupRoute, { cameraId: id })

/** Opens a page where the user can move the plan of their old device to `camera`, which replaces the old device. */
export const openPlanTransferPage = (router: Pages, camera: AppCameraModel): Promise<unknown> =>
  router.push(planTransferRoute, {
    activation: createActivationModelFromDevice(camera, 'onboardResumeContinueActivation'),
  })

/** Switches a camera to its other SIM card. Resolves to whether that was successful. */
export const openSimCardChangePage = async (router: Pages, camera: AppCameraModel): Promise<boolean> => {
  const activation = createActivationModelFromDevice(camera, 'simChange')
  return (
    (await router.push(simCardChoiceRoute, { activation, currentCarrier: camera.carrier ?? 'unknown' })) ===
    'successful'
  )
}
