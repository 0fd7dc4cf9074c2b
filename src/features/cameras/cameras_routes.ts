import type { LowRemainingPhotoModel } from '../../cloud/operations/low_photos'
import type { CamerasPageCommandArg } from '../../domain/home/entry_step'
import { camerasPath } from '../../domain/home/quiet_moment'
import { route } from '../../kernel/route'

/** Nothing when the user has gone back without a word. */
export type FeedBackPageResult = 'success'

export const camerasRoute = route<CamerasPageCommandArg | undefined>(camerasPath, () => import('./cameras_page'), {
  enter: 'none',
  tabOf: '/home',
})

/** These open by themselves, once the list is there. */
export const photoLimitReachedRoute = route<LowRemainingPhotoModel>(
  '/photo_limit_reached',
  () => import('./entry/photo_limit_reached_page'),
)
export const weatherBannerRoute = route<CamerasPageCommandArg | undefined>(
  '/weather_banner',
  () => import('./entry/weather_banner_page'),
)

/** For who would rather tell us what is wrong than rate the app. */
export const feedbackRoute = route<void, FeedBackPageResult>('/feedback', () => import('./entry/feedback_page'))
