import type { ActivationMode, ResumeMode } from '../../../models/camera/activation_model'

/** What reports call a device's button for who goes on from its card. */
export const resumeNames: Readonly<Record<ResumeMode, string>> = {
  onboardResumeContinueActivation: 'Continue Activation',
  onboardResumeAddToQuarrowCam: 'Add to Quarrow Cam',
  onboardResumeActivation: 'Resume Activation',
}

export const isResumeMode = (mode: ActivationMode | undefined): mode is ResumeMode =>
  mode !== undefined && mode in resumeNames
