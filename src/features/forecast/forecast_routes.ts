import { defineRoute } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

export const deerMovementForecastRoute = defineRoute('/home/vovariri', () => import('./deer_movement_forecast_page'), {
  enter: 'none',
  layoutPath: '/home',
})

export interface CameraLocationSetupArgs {
  /** Cameras without a location. */
  readonly cameras: readonly AppCameraModel[]
  /** The first step: a welcome for new users, the reason why a location is needed, or the list of cameras. */
  readonly beginsWith: 'welcome' | 'reason' | 'list'
}

/** Lets the user set the location of a camera. The result is that camera. */
export const cameraLocationSetupRoute = defineRoute<CameraLocationSetupArgs, AppCameraModel>(
  '/home/vovariri_banner/',
  () => import('./set_camera_location_page'),
)
