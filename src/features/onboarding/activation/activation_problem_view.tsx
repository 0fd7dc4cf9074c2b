/*
 * Shows one activation problem with the buttons that fit it, and reports each tap through onStep
 * before acting on it. Three facts decide the layout: whether the device is already the user's,
 * whether a retry makes sense, and whether a second SIM card could help. Retrying and closing are
 * left to the parent, while opening the device's settings or the SIM choice replaces the current
 * route from here.
 */
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { commonTexts } from '../../../kernel/common_texts'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import centered from '../../../theme/centered_message.module.css'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { deviceSettingsRoute } from '../../settings/settings_routes'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import type { ActivationFailureEventNameSuffix, DeviceActivationFailureReason } from '../onboarding_events'
import { simCardChoiceRoute } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { useSupportDialog } from '../support_dialog'

const texts = onboardingTexts.activation

/**
 * Problems with a button to try again. The others, such as `cameraAddedToAnotherUser`, offer
 * support instead, or a confirmation if the device is already the user's.
 */
const retryableProblems: readonly DeviceActivationFailureReason[] = [
  'cameraNotFoundOnCarrier',
  'deviceActivationTimedOut',
  'innerError',
  'carrierStateChanging',
  'simActivationFailed',
]
/** Problems that may be solved by using the other SIM card, if the device has two. */
const simProblems: readonly DeviceActivationFailureReason[] = ['cameraNotFoundOnCarrier', 'simActivationFailed']

interface ActivationProblemViewProps {
  readonly problem: DeviceActivationFailureReason
  readonly device: ActivationModel
  readonly onStep: (step: ActivationFailureEventNameSuffix) => void
  readonly onRetry: () => void
  readonly onClose: () => void
}

/** Explains why the activation has stopped, and offers what the user can do. */
export function ActivationProblemView({ problem, device, onStep, onRetry, onClose }: ActivationProblemViewProps) {
  const router = useRouter()
  const { cameras } = useDependency(LocalCamerasUseCase)
  const askSupport = useSupportDialog()
  const { title, message } = onboardingTexts.problems[problem]
  // A dual device with `simActivationFailed` gets the choice of the other SIM card, but with
  // `innerError` it gets a plain retry.
  const hasOtherSim = device.activationType === 'dual' && simProblems.includes(problem)
  const isAlreadyAdded = problem === 'cameraAddedToUser'
  const openDevice = () => {
    onStep('_View')
    // The device may not be in the phone's list of cameras yet. Then there is nothing to open, and
    // the page closes as if the user had confirmed.
    const camera = cameras.find(device.physicalDeviceIdentifier)
    if (camera) router.replace(deviceSettingsRoute, { camera })
    else onClose()
  }
  const confirm = () => {
    onStep('_Ok')
    onClose()
  }
  const retry = () => {
    onStep('_Try Again')
    if (!hasOtherSim) return onRetry()
    // Prefers the carrier chosen for this activation, then the one stored with the camera.
    // `unknown` is passed on if neither exists.
    const currentCarrier = device.carrier ?? cameras.find(device.physicalDeviceIdentifier)?.carrier ?? 'unknown'
    router.replace(simCardChoiceRoute, { activation: device, currentCarrier })
  }
  // Both simProblems are also in this list, so the advice to use the other SIM card never appears
  // without the button for it. Keep that so when changing either list.
  const canRetry = retryableProblems.includes(problem)
  // One button is filled in each case: the confirmation, the retry, or support if there is no
  // retry. Support's own steps are appended to the suffix, so they are tracked as parts of
  // `_Contact Support`.
  return (
    <PageFrame
      title={texts.title}
      bottom={
        <>
          {isAlreadyAdded && (
            <Button look="filled" onClick={confirm}>
              {texts.gotIt}
            </Button>
          )}
          {canRetry && (
            <Button look="filled" onClick={retry}>
              {hasOtherSim ? texts.chooseSim : commonTexts.actionTryAgain}
            </Button>
          )}
          {isAlreadyAdded ? (
            <Button onClick={openDevice}>{texts.view}</Button>
          ) : (
            <Button
              look={canRetry ? 'text' : 'filled'}
              onClick={() => void askSupport(step => onStep(`_Contact Support${step}`))}
            >
              {onboardingTexts.contactSupport}
            </Button>
          )}
        </>
      }
    >
      <div className={centered.message} role="alert">
        <CameraSeriesIconWidget model={device.model} badge={isAlreadyAdded ? 'success' : 'error'} />
        <h2 className={text.headlineSmall}>{title}</h2>
        <p className={text.bodyMedium}>{hasOtherSim ? texts.otherSim : message}</p>
      </div>
    </PageFrame>
  )
}
