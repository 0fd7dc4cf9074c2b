import { route } from '../../kernel/route'

/** How the user came to the list, which decides what greets them there. */
export type CamerasPageCommandArg =
  'fromLoginPage' | 'fromRegistrationPage' | 'showAfterWizardBannerPage' | 'showAfterLiveViewActivationPage'

export const camerasRoute = route<CamerasPageCommandArg | undefined>('/home/cameras', () => import('./cameras_page'), {
  enter: 'none',
})
