import { defineRoute } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

export const weatherStationDetailsRoute = defineRoute<AppCameraModel>(
  '/rws_details_page',
  () => import('./rws_details_page'),
)
