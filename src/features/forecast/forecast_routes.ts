import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** The tab that tells when deer are on their feet. */
export const forecastRoute = route('/home/vovariri', () => import('./forecast_page'), { enter: 'none', tabOf: '/home' })

export interface PlacingArgument {
  /** Those that have no place yet. */
  readonly cameras: readonly AppCameraModel[]
  /** With a welcome for who sees the forecast for the first time, with why a place is needed, or at once. */
  readonly beginsWith: 'welcome' | 'reason' | 'list'
}

/** Leads from a camera in the woods to its place on the map. Gives the one that stands there now. */
export const placingRoute = route<PlacingArgument, AppCameraModel>(
  '/home/vovariri_banner/',
  () => import('./placing_page'),
)
