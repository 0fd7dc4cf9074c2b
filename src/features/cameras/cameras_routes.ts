import type { LowRemainingPhotoModel } from '../../cloud/api_calls/low_photos'
import { camerasPagePath } from '../../domain/home/camera_list_touch_monitor'
import type { CamerasPageCommandArg } from '../../domain/home/startup_prompt'
import { defineRoute } from '../../kernel/route'

/** The result of the feedback page. Undefined if the user has closed it without sending feedback. */
export type FeedBackPageResult = 'success'

export const camerasRoute = defineRoute<CamerasPageCommandArg | undefined>(
  camerasPagePath,
  () => import('./cameras_page'),
  {
    enter: 'none',
    layoutPath: '/home',
  },
)

/** Warns that a camera's plan has few photos left. Opens automatically after the list of cameras has loaded. */
export const lowRemainingPhotosRoute = defineRoute<LowRemainingPhotoModel>(
  '/photo_limit_reached',
  () => import('./startup_prompts/photo_limit_reached_page'),
)
export const mapWeatherFeatureAnnouncementRoute = defineRoute<CamerasPageCommandArg | undefined>(
  '/weather_banner',
  () => import('./startup_prompts/weather_announcement/weather_banner_page'),
)

/** The page for feedback about the app, for users who would rather report a problem than rate the app. */
export const appFeedbackRoute = defineRoute<void, FeedBackPageResult>(
  '/feedback',
  () => import('./startup_prompts/feedback_page'),
)
