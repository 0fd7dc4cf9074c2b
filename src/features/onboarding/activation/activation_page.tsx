/*
 * Runs one activation and renders whatever its current event calls for: the steps, a problem, the
 * success view, or nothing while a finished SIM change closes the page. The event comes from the
 * use case's observable state, and the views answer through callbacks that confirm the
 * preparation, choose a battery or begin again. Analytics follows the same event in separate
 * effects, and the leave guard reads it to decide what to track, scroll to and announce when the
 * user goes away.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { ConnectivityUseCase } from '../../../cloud/connectivity_use_case'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { defineFailedCalibrationCountPreference } from '../../../domain/feeders/feeder_choices'
import { DeviceListScrollTarget } from '../../../domain/home/device_list_scroll_target'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useDisposable, usePageLeaveGuard, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { keepPhoneScreenOn } from '../../../platform/wake_lock'
import { PreferenceStore } from '../../../storage/preference_store'
import { DeviceOnboardingRouter } from '../device_onboarding_router'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import type { ActivationFailureEventNameSuffix, DeviceActivationFailureReason } from '../onboarding_events'
import {
  type ActivationPageResult,
  type DeviceActivationArgs,
  deviceSetupRoute,
  planTransferRoute,
} from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { ActivationProblemView } from './activation_problem_view'
import { type ActivationEvent, ActivationUseCase } from './activation_use_case'
import { DeviceActivationSteps } from './device_activation_steps'
import { DeviceActivationSuccessView } from './device_activation_success_view'

const texts = onboardingTexts.activation

/**
 * Events during which the activation is still under way. Whatever is neither listed here nor
 * `complete` counts as a problem, so a new waiting event has to be added here or the page would
 * show it as a failure.
 */
const pendingEvents: readonly ActivationEvent[] = [
  'currentStateCheck',
  'carrierActivation',
  'cameraActivation',
  'deviceBatterySetting',
  'cameraAwaiting',
]
const isPending = (event: ActivationEvent) => pendingEvents.includes(event)
/**
 * `cameraAddedToUser` passes this test too, although it isn't a failure for the user. The code
 * below therefore treats it separately in several places.
 */
const isProblem = (event: ActivationEvent): event is DeviceActivationFailureReason =>
  !isPending(event) && event !== 'complete'

/** Activates a device. Shows what the server does and what the user has to do, side by side. */
export default function ActivationPage({
  argument: { activation },
  close,
}: PageProps<DeviceActivationArgs, ActivationPageResult>) {
  const { physicalDeviceIdentifier: cameraId, deviceName, model, activationMode } = activation
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const scrollTarget = useDependency(DeviceListScrollTarget)
  const { cameras } = useDependency(LocalCamerasUseCase)
  const preferences = useDependency(PreferenceStore)
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const isNewFlow = useDependency(DeviceOnboardingRouter).usesNewFlow(activation)
  const bloc = useDisposable(ActivationUseCase.make(activation))
  const state = useObservableValue(bloc.state)
  const { event } = state
  // Show immediately that the phone is offline, because a request may take a while to fail.
  const isOnline = useObservableValue(useDependency(ConnectivityUseCase).online)
  const isSimChange = activationMode === 'simChange'
  // When changing a SIM card, a device that already belongs to the user is the expected outcome,
  // so `cameraAddedToUser` ends the change as successfully as `complete` does.
  const isSimDone = isSimChange && (event === 'cameraAddedToUser' || event === 'complete')

  // Whether the user has tapped "Continue" on the device card to try the activation of the SIM card again. Analytics
  // has separate events for this.
  const [isReactivation] = useState(
    () => activationMode === 'onboardResumeContinueActivation' && cameras.find(cameraId)?.simState !== 'activated',
  )

  useEffect(keepPhoneScreenOn, [])
  // Effects run in the order of their declaration, so on the first render the analytics knows the
  // activation before the tracking effects below send anything.
  useEffect(() => {
    analytics.begin(activation)
    bloc.begin()
  }, [bloc, analytics, activation])
  useActivationTracking(activation, event, isReactivation)
  // Does nothing unless the current event is a problem, so callers needn't check. The empty suffix
  // stands for the problem itself, the others for what the user did about it.
  const trackProblem = useCallback(
    (step: ActivationFailureEventNameSuffix) => {
      if (isProblem(event) && !isSimDone) analytics.trackProblem(event, step, isNewFlow)
    },
    [event, isSimDone, analytics, isNewFlow],
  )
  // The callback changes with the event, which makes this effect run again for each new problem. A
  // retry that fails in the same way is tracked again too, once another event has come between.
  useEffect(() => trackProblem(''), [trackProblem])
  // Returns true in each case, so it never keeps the user on the page. A missing result means that
  // the page was left without finishing.
  usePageLeaveGuard(result => {
    if (result === undefined) trackProblem('_Cancel')
    // Scroll the list of cameras to this device, also after a failure: its card has a button to continue the setup. A
    // device that was never added has no card.
    if (isPending(event) || cameras.find(cameraId)) scrollTarget.scrollTo(cameraId)
    if (!isSimChange) analytics.trackHidden(event, isReactivation)
    // Leaving during `cameraAwaiting`, for example, tells the user that the activation goes on,
    // while leaving during the first check of the state says nothing.
    if (isPending(event) && event !== 'currentStateCheck')
      feedback.showMessage(texts.goesOn(deviceName), { force: true })
    return true
  })
  useEffect(() => {
    if (!isSimDone) return
    close('successful')
    feedback.showMessage(texts.simWorks(deviceName), { type: 'successful' })
  }, [isSimDone, close, feedback, deviceName])

  const continueSetup = useCallback(() => {
    if (!isNewFlow) analytics.track('registeredNext')
    if (activation.replaced) router.replace(planTransferRoute, { activation })
    else router.replace(deviceSetupRoute, { cameraId, opensMissingSteps: true })
  }, [analytics, isNewFlow, router, cameraId, activation])

  // The effect above closes the page only after this render. Without this line, the success view
  // or the `cameraAddedToUser` problem would appear briefly.
  if (isSimDone) return null
  if (event === 'complete')
    return <DeviceActivationSuccessView name={deviceName} model={model} isBrief={isNewFlow} onNext={continueSetup} />
  if (isProblem(event)) {
    return (
      <ActivationProblemView
        problem={event}
        device={activation}
        onStep={trackProblem}
        onRetry={() => bloc.begin()}
        onClose={() => {
          // Closing with a result keeps the leave guard from tracking a cancellation, which it
          // does for the other problems.
          if (event !== 'cameraAddedToUser') return close()
          scrollTarget.scrollTo(cameraId)
          close('successful')
        }}
      />
    )
  }
  // Only the pending events get this far, since the finished states and the problems have returned
  // above.
  return (
    <DeviceActivationSteps
      title={isSimChange ? texts.simChange : texts.title}
      name={deviceName}
      model={model}
      state={{ ...state, isConnectionLost: state.isConnectionLost || !isOnline }}
      isSimOnly={isSimChange}
      onPrepared={() => bloc.confirmPreparation()}
      onBattery={type => {
        analytics.track('batteryChosen', { 'Battery Type Selected': type, Source: 'Device Card' })
        // Reset the number of failed calibrations, since errors from before this activation no longer count.
        preferences.set(defineFailedCalibrationCountPreference(cameraId), 0)
        bloc.chooseBattery(type)
      }}
    />
  )
}

/** Sends the analytics events of the activation, once for each step. */
function useActivationTracking(activation: ActivationModel, event: ActivationEvent, isReactivation: boolean): void {
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const generalAnalytics = useDependency(AnalyticsUseCase)
  // Remembers the event across renders, so that the effect sends nothing twice when it runs again
  // because of another dependency.
  const lastTracked = useRef<ActivationEvent>(undefined)
  useEffect(() => {
    const previous = lastTracked.current
    if (previous === event) return
    lastTracked.current = event
    if (previous === 'carrierActivation') {
      // The carrier's result is known once the event moves on: `cameraAwaiting` reports true,
      // `simActivationFailed` false. `cameraAddedToUser` counts as a success here, although
      // isProblem includes it.
      analytics.trackCarrierResult(!isProblem(event) || event === 'cameraAddedToUser')
    }
    if (event === 'carrierActivation') analytics.track('carrierActivation')
    if (event === 'cameraAwaiting') analytics.track('activation')
    if (event !== 'complete') return
    generalAnalytics.renewUser()
    // isReactivation dates from the first render. Reading the SIM state now could give `activated`
    // and hide that this was a second try.
    analytics.trackActivated(isReactivation)
    generalAnalytics.track('camera_added', {
      camera_brand: '',
      camera_sw_version: '',
      camera_serial_number: '',
      camera_model: activation.category,
      camera_imei: activation.physicalDeviceIdentifier,
    })
  }, [event, analytics, generalAnalytics, activation, isReactivation])
}
