import type { LowRemainingPhotoModel } from '../../cloud/operations/low_photos'
import { route } from '../../kernel/route'

/** How the user came to the list, which decides what greets them there. */
export type CamerasPageCommandArg =
  'fromLoginPage' | 'fromRegistrationPage' | 'showAfterWizardBannerPage' | 'showAfterLiveViewActivationPage'

export const camerasRoute = route<CamerasPageCommandArg | undefined>('/home/cameras', () => import('./cameras_page'), {
  enter: 'none',
})

/** Opens by itself, once the list is there. */
export const photoLimitReachedRoute = route<LowRemainingPhotoModel>(
  '/photo_limit_reached',
  () => import('./photo_limit_reached_page'),
)
