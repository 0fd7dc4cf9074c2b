import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { hasPhotosBeingMovedAway } from '../../../domain/devices/replaced_devices'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { preloadPage } from '../../../kernel/route'
import type { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { isDeviceActivated } from '../../../models/camera/activation_state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { getWayToResumeSetup, type WayToResumeSetup } from '../../../models/camera/device_activation_model'
import { deviceKindName } from '../../../models/camera/device_kind'
import { hasDeviceReplacementEnded, isPlanTransferPending } from '../../../models/camera/device_replacement'
import { hasValidLocation } from '../../../models/location_coordinates'
import { Button } from '../../../widgets/touch/button'
import { openDeviceSetup, openPlanTransferPage, resumeDeviceActivation } from '../onboarding_api'
import { deviceActivationRoute } from '../onboarding_routes'
import { deviceCardSetupTexts as texts } from './device_card_setup_texts'
import { resumedSetupAnalyticsNames } from './resumed_setup_analytics_names'

const labels = {
  onboardResumeContinueActivation: texts.onboardActionContinue,
  onboardResumeAddToQuarrowCam: texts.onboardActionAdd,
  onboardResumeActivation: texts.onboardActionResume,
} as const satisfies Readonly<Record<WayToResumeSetup, string>>

export const canResumeDeviceSetup = (camera: AppCameraModel, get: DependencyGetter): boolean =>
  !isDeviceActivated(camera) &&
  getWayToResumeSetup(camera) !== undefined &&
  !hasPhotosBeingMovedAway(get(LocalCamerasUseCase), camera.id)

interface ResumeDependencies {
  readonly router: Router
  readonly analytics: Pick<AnalyticsUseCase, 'track'>
  readonly gatekeeper: Pick<Gatekeeper, 'isOn'>
}

export function resumeDeviceSetup(camera: AppCameraModel, { router, analytics, gatekeeper }: ResumeDependencies): void {
  const mode = getWayToResumeSetup(camera)
  if (!mode) return
  // If the SIM card isn't active, the button tries again to activate it. Analytics has a separate event for that.
  const isReactivation = mode === 'onboardResumeContinueActivation' && camera.simState !== 'activated'
  analytics.track(isReactivation ? 'Reactivate' : resumedSetupAnalyticsNames[mode], {
    ...(mode === 'onboardResumeActivation' && { Source: 'Device Card' }),
    ...(gatekeeper.isOn('newOnboardingFlow') && { 'Onboarding Type': 'New Device' }),
    'IMEI Number': camera.imei,
    'Device Type': deviceKindName(camera.model),
  })
  resumeDeviceActivation(router, camera, mode)
}

interface SetupButtonProps {
  readonly camera: AppCameraModel
}

/** Resumes the setup of a device. */
export function ResumeDeviceSetupButton({ camera }: SetupButtonProps) {
  const mode = getWayToResumeSetup(camera)
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const gatekeeper = useDependency(Gatekeeper)
  if (!mode) return null
  const label = labels[mode]
  return (
    <Button
      look="outlined"
      onPointerDown={() => preloadPage(deviceActivationRoute)}
      onClick={() => resumeDeviceSetup(camera, { router, analytics, gatekeeper })}
      {...getTestIdAttributes('deviceList_activate', { value: camera.name })}
      aria-label={texts.of(label, camera.name)}
    >
      {label}
    </Button>
  )
}

/** Whether the device works and has a plan, but no location. */
export const shouldAskForDeviceLocation = (camera: AppCameraModel): boolean =>
  isDeviceActivated(camera) &&
  !camera.isForeign &&
  camera.hasSubscription &&
  !camera.canBeReactivated &&
  !camera.isLimitReached &&
  camera.subscription?.subscriptionStatus !== 'activeNotPaid' &&
  !hasValidLocation(camera) &&
  // Wait until the app has tried to copy the location of the replaced device.
  (!camera.activeDeviceReplacement ||
    camera.activeDeviceReplacement.isLocationTransferred !== undefined ||
    hasDeviceReplacementEnded(camera.activeDeviceReplacement))

export function SetDeviceLocationButton({ camera }: SetupButtonProps) {
  const router = useRouter()
  return (
    <Button
      look="outlined"
      onClick={() => void openDeviceSetup(router, camera)}
      {...getTestIdAttributes('deviceList_place', { value: camera.name })}
      aria-label={texts.of(texts.placeIt, camera.name)}
    >
      {texts.placeIt}
    </Button>
  )
}

/** Whether the new device works, but doesn't have the old device's plan yet. */
export const canMovePlanToNewDevice = (camera: AppCameraModel): boolean =>
  isDeviceActivated(camera) &&
  !camera.isForeign &&
  camera.isPlanKnown &&
  !camera.hasSubscription &&
  camera.activeDeviceReplacement !== undefined &&
  isPlanTransferPending(camera.activeDeviceReplacement)

export function MovePlanToNewDeviceButton({ camera }: SetupButtonProps) {
  const router = useRouter()
  return (
    <Button
      look="outlined"
      onClick={() => void openPlanTransferPage(router, camera)}
      {...getTestIdAttributes('deviceList_import_plan', { value: camera.name })}
      aria-label={texts.of(texts.movePlan, camera.name)}
    >
      {texts.movePlan}
    </Button>
  )
}
