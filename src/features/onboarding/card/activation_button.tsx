import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { marked } from '../../../kernel/labels'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import { type ActivationMode, activationOf } from '../../../models/camera/activation_model'
import { isAtWork } from '../../../models/camera/activation_state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceKindName } from '../../../models/camera/device_kind'
import { isMediaTransferPending } from '../../../models/camera/device_replacement'
import { Button } from '../../../widgets/touch/button'
import { activationRoute, onboardingSetupRoute, simRoute } from '../onboarding_routes'
import { isPlaced } from '../place'
import { onboardingCardTexts as texts } from './card_texts'

interface Resumption {
  readonly label: 'onboardActionContinue' | 'onboardActionAdd' | 'onboardActionResume'
  readonly mode: ActivationMode
  readonly event?: string
}

const goOn: Resumption = {
  label: 'onboardActionContinue',
  mode: 'onboardResumeContinueActivation',
  event: 'Continue Activation',
}
const add: Resumption = {
  label: 'onboardActionAdd',
  mode: 'onboardResumeAddToQuarrowCam',
  event: 'Add to Quarrow Cam',
}
const resume: Resumption = { label: 'onboardActionResume', mode: 'onboardResumeActivation', event: 'Resume Activation' }

/** How a device that isn't at work goes on. Undefined when it is, or isn't the user's own, or is being switched off. */
export function resumptionOf(camera: AppCameraModel): Resumption | undefined {
  const { simState, activationState, isForeign } = camera
  if (isForeign || simState === 'deactivation' || isAtWork(camera)) return undefined
  if (activationState === 'timeoutOnboarding') return add
  if (simState === 'activated') return activationState === 'onboarding' ? goOn : add
  return simState === 'activationFailed' || simState === 'deactivated' ? resume : goOn
}

/** Its photos are moving to the device that takes its place. */
const isBeingReplaced = (get: Get, { id }: AppCameraModel): boolean =>
  get(LocalCamerasUseCase).cameras.records.value?.some(
    ({ activeDeviceReplacement: each }) => each?.oldDevicePhysicalId === id && isMediaTransferPending(each),
  ) ?? false

export const canResume = (camera: AppCameraModel, get: Get): boolean =>
  resumptionOf(camera) !== undefined && !isBeingReplaced(get, camera)

export function resumeActivation(
  router: Router,
  analytics: Pick<AnalyticsUseCase, 'track'>,
  camera: AppCameraModel,
): void {
  const resumption = resumptionOf(camera)
  if (!resumption) return
  const { mode, event } = resumption
  if (event) {
    analytics.track(event, {
      ...(event === 'Resume Activation' && { Source: 'Device Card' }),
      'IMEI Number': camera.imei,
      'Device Type': deviceKindName(camera.model),
    })
  }
  // The other of its two cards may have more luck.
  const isSimTrouble = camera.isDualSim && resumption === resume
  if (isSimTrouble) void router.push(simRoute, { activation: activationOf(camera, mode), isChange: true })
  else void router.push(activationRoute, { activation: activationOf(camera, mode) })
}

interface CardButtonProps {
  readonly camera: AppCameraModel
}

/** Goes on with a device where it was left. */
export function ActivationButton({ camera }: CardButtonProps) {
  const resumption = resumptionOf(camera)
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  if (!resumption) return null
  const label = texts[resumption.label]
  return (
    <Button
      look="outlined"
      onPointerDown={() => void activationRoute.load().catch(() => {})}
      onClick={() => resumeActivation(router, analytics, camera)}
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
  !isPlaced(camera)

export function PlaceButton({ camera }: CardButtonProps) {
  const router = useRouter()
  return (
    <Button
      look="outlined"
      onClick={() => void router.push(onboardingSetupRoute, { cameraId: camera.id })}
      {...marked('deviceList_place', { value: camera.name })}
      aria-label={texts.of(texts.placeIt, camera.name)}
    >
      {texts.placeIt}
    </Button>
  )
}
