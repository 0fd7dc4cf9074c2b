import type { ActivationMode, ResumeMode } from '../../../models/camera/activation_model'

/** The names of the buttons on device cards that resume a setup, as used in analytics events. */
export const resumeButtonNames: Readonly<Record<ResumeMode, string>> = {
  onboardResumeContinueActivation: 'Continue Activation',
  onboardResumeAddToQuarrowCam: 'Add to Quarrow Cam',
  onboardResumeActivation: 'Resume Activation',
}

export const isResumeMode = (mode: ActivationMode | undefined): mode is ResumeMode =>
  mode !== undefined && mode in resumeButtonNames
