import type { ActivationMode, WayToResumeSetup } from '../../../models/camera/device_activation_model'

/** The names of the buttons on device cards that resume a setup, as used in analytics events. */
export const resumedSetupAnalyticsNames: Readonly<Record<WayToResumeSetup, string>> = {
  onboardResumeContinueActivation: 'Continue Activation',
  onboardResumeAddToQuarrowCam: 'Add to Quarrow Cam',
  onboardResumeActivation: 'Resume Activation',
}

export const isResumedDeviceSetup = (mode: ActivationMode | undefined): mode is WayToResumeSetup =>
  mode !== undefined && mode in resumedSetupAnalyticsNames
