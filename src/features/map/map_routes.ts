import type { Properties } from '../../diagnostics/product_analytics'
import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { Model } from '../../models/camera/camera_type'
import type { LocationCoordinates } from '../../models/location_coordinates'

/** The tab with the map. Given a device, it opens with that one's card. */
export const mapRoute = route<{ readonly cameraId: string } | undefined>('/home/map', () => import('./map_page'), {
  enter: 'none',
  tabOf: '/home',
})

/**
 * What is asked of the user: one of the two, or the place and then, of a camera, the direction. `onBoard` does the same
 * for a device that is being set up.
 */
export type EditLocationMode = 'onBoard' | 'editLocation' | 'editDirection' | 'editLocationAndDirection'

export interface EditLocationArgumentsModel {
  /** The device's physical identifier. */
  readonly cameraId: string
  readonly deviceModel: Model
  readonly mode: EditLocationMode
  /** Where it stands now, if somebody has placed it. */
  readonly currentPosition?: LocationCoordinates | undefined
  readonly rotateAngle?: number | undefined
  /** For reports. */
  readonly imei?: string | undefined
  /** For who reports by words of their own what is done here. */
  readonly onStep?: ((step: EditLocationStep, more?: Properties) => void) | undefined
  /** Where it is the end of a longer way: what that leads to, and how much of it is done, from 0 to 1. */
  readonly way?: { readonly title: string; readonly whenPlacing: number; readonly whenTurning: number }
}

export type SearchStep = '' | '_Clear' | '_No Result Found'

export type EditLocationStep =
  | 'locationConfirmed'
  | 'locationBack'
  | 'locate'
  | `locationSearch${SearchStep}`
  | 'permissionLeft'
  | 'layerChosen'
  | 'layersLeft'
  | `compass${'Live' | 'Manual'}`
  | 'directionConfirmed'
  | 'directionBack'
  | 'directionLeftOut'
  | `direction${'Skip' | 'Discard'}${'' | 'Agreed' | 'Cancelled'}`

/** What the app's list of devices shows already. The cloud may get it later, when the line is bad. */
export interface EditLocationResultModel {
  readonly coordinates?: LocationCoordinates | undefined
  readonly angle?: number | undefined
}

/** Puts a device on its place on the map and turns it. Gives no result to who leaves without saving. */
export const editLocationRoute = route<EditLocationArgumentsModel, EditLocationResultModel>(
  '/edit_location',
  () => import('./edit_location_page'),
)

/** Cameras that nobody has placed yet, on a map to pick one from. Gives that one. */
export const pickCameraRoute = route<{ readonly cameras: readonly AppCameraModel[] }, AppCameraModel>(
  '/pick_camera',
  () => import('./pick_camera_page'),
)
