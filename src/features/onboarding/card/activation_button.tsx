import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { marked } from '../../../kernel/labels'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import { type ResumeMode, resumeModeOf } from '../../../models/camera/activation_model'
import { isAtWork } from '../../../models/camera/activation_state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceKindName } from '../../../models/camera/device_kind'
import { isMediaTransferPending, isPlanToMove } from '../../../models/camera/device_replacement'
import { hasValidLocation } from '../../../models/location_coordinates'
import { Button } from '../../../widgets/touch/button'
import { moveOldPlan, openResumed, setUpDevice } from '../onboarding_doors'
import { activationRoute } from '../onboarding_routes'
import { onboardingCardTexts as texts } from './card_texts'
import { resumeNames } from './resume_names'

const labels = {
  onboardResumeContinueActivation: texts.onboardActionContinue,
  onboardResumeAddToQuarrowCam: texts.onboardActionAdd,
  onboardResumeActivation: texts.onboardActionResume,
} as const satisfies Readonly<Record<ResumeMode, string>>

/** Its photos are moving to the device that takes its place. */
const isBeingReplaced = (get: Get, { id }: AppCameraModel): boolean =>
  get(LocalCamerasUseCase).cameras.records.value?.some(
    ({ activeDeviceReplacement: each }) => each?.oldDevicePhysicalId === id && isMediaTransferPending(each),
  ) ?? false

export const canResume = (camera: AppCameraModel, get: Get): boolean =>
  resumeModeOf(camera) !== undefined && !isBeingReplaced(get, camera)

interface Tools {
  readonly router: Router
  readonly analytics: Pick<AnalyticsUseCase, 'track'>
  readonly gatekeeper: Pick<Gatekeeper, 'isOn'>
}

export function resumeActivation(camera: AppCameraModel, { router, analytics, gatekeeper }: Tools): void {
  const mode = resumeModeOf(camera)
  if (!mode) return
  // While the carrier is still at it there is nothing to go on with yet.
  const isByCarrier = mode === 'onboardResumeContinueActivation' && camera.simState !== 'activated'
  analytics.track(isByCarrier ? 'Reactivate' : resumeNames[mode], {
    ...(mode === 'onboardResumeActivation' && { Source: 'Device Card' }),
    ...(gatekeeper.isOn('newOnboardingFlow') && { 'Onboarding Type': 'New Device' }),
    'IMEI Number': camera.imei,
    'Device Type': deviceKindName(camera.model),
  })
  openResumed(router, camera, mode)
}

interface CardButtonProps {
  readonly camera: AppCameraModel
}

/** Goes on with a device where it was left. */
export function ActivationButton({ camera }: CardButtonProps) {
  const mode = resumeModeOf(camera)
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  const gatekeeper = useInstance(Gatekeeper)
  if (!mode) return null
  const label = labels[mode]
  return (
    <Button
      look="outlined"
      onPointerDown={() => void activationRoute.load().catch(() => {})}
      onClick={() => resumeActivation(camera, { router, analytics, gatekeeper })}
      {...marked('deviceList_activate', { value: camera.name })}
      aria-label={texts.of(label, camera.name)}
    >
      {label}
    </Button>
  )
}

/** Works and has a plan, but nobody knows where it is. */
export const lacksPlace = (camera: AppCameraModel): boolean =>
  isAtWork(camera) &&
  !camera.isForeign &&
  camera.hasSubscription &&
  !camera.canBeReactivated &&
  !camera.isLimitReached &&
  camera.subscription?.subscriptionStatus !== 'activeNotPaid' &&
  !hasValidLocation(camera) &&
  // The place of the device that it replaces is on its way.
  (!camera.activeDeviceReplacement || camera.activeDeviceReplacement.isLocationTransferred !== undefined)

export function PlaceButton({ camera }: CardButtonProps) {
  const router = useRouter()
  return (
    <Button
      look="outlined"
      onClick={() => void setUpDevice(router, camera)}
      {...marked('deviceList_place', { value: camera.name })}
      aria-label={texts.of(texts.placeIt, camera.name)}
    >
      {texts.placeIt}
    </Button>
  )
}

/** Works, but the plan of the device that it replaces hasn't come over. */
export const lacksOldPlan = (camera: AppCameraModel): boolean =>
  isAtWork(camera) &&
  !camera.isForeign &&
  camera.isPlanKnown &&
  !camera.hasSubscription &&
  camera.activeDeviceReplacement !== undefined &&
  isPlanToMove(camera.activeDeviceReplacement)

export function ImportPlanButton({ camera }: CardButtonProps) {
  const router = useRouter()
  return (
    <Button
      look="outlined"
      onClick={() => void moveOldPlan(router, camera)}
      {...marked('deviceList_import_plan', { value: camera.name })}
      aria-label={texts.of(texts.movePlan, camera.name)}
    >
      {texts.movePlan}
    </Button>
  )
}
