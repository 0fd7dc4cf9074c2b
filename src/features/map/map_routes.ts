import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import { defineRoute } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { Model } from '../../models/camera/product_model_and_device_type'
import type { LocationCoordinates } from '../../models/location_coordinates'

/** The map tab. With a `cameraId`, it opens the card of that device. */
export const mapRoute = defineRoute<{ readonly cameraId: string } | undefined>(
  '/home/map',
  () => import('./map_page'),
  {
    enter: 'none',
    layoutPath: '/home',
  },
)

/**
 * What the user edits. `onBoard` is for devices that are being set up, and skips the direction only for feeders.
 * `editLocationAndDirection` skips the direction for all devices except cameras.
 */
export type EditLocationMode = 'onBoard' | 'editLocation' | 'editDirection' | 'editLocationAndDirection'

export interface EditLocationArgumentsModel {
  /** The device's ID, which the server calls `physicalDeviceIdentifier`. */
  readonly cameraId: string
  readonly deviceModel: Model
  readonly mode: EditLocationMode
  /** The device's current location. Undefined if the device has no location yet. */
  readonly currentPosition?: LocationCoordinates | undefined
  readonly rotateAngle?: number | undefined
  /** The device's IMEI, which is only used in analytics events. */
  readonly imei?: string | undefined
  /**
   * Called when the user does something in the editor, such as confirming the location. Pages that open the editor
   * use this to track their own analytics events.
   */
  readonly onStep?: ((step: LocationEditorUserAction, more?: AnalyticsProperties) => void) | undefined
  /**
   * Title and progress of a longer flow that ends with the editor. If set, the editor shows a progress bar. The
   * progress is from 0 to 1.
   */
  readonly flowProgress?: { readonly title: string; readonly atLocation: number; readonly atDirection: number }
}

export type LocationSearchEventNameSuffix = '' | '_Clear' | '_No Result Found'

export type LocationEditorUserAction =
  | 'locationConfirmed'
  | 'locationBack'
  | 'locate'
  | `locationSearch${LocationSearchEventNameSuffix}`
  | 'permissionLeft'
  | 'layerChosen'
  | 'layersLeft'
  | `compass${'Live' | 'Manual'}`
  | 'directionConfirmed'
  | 'directionBack'
  | 'directionLeftOut'
  | `direction${'Skip' | 'Discard'}${'' | 'Agreed' | 'Cancelled'}`

/**
 * The location and direction that the user has saved. The app's list of devices is already updated. Without a
 * connection, the server gets the change later.
 */
export interface EditLocationResultModel {
  readonly coordinates?: LocationCoordinates | undefined
  readonly angle?: number | undefined
}

/** Edits a device's location and direction. No result if the user leaves without saving. */
export const deviceLocationEditorRoute = defineRoute<EditLocationArgumentsModel, EditLocationResultModel>(
  '/edit_location',
  () => import('./edit_location_page'),
)

/** Lets the user pick one of several cameras without a location. The result is that camera. */
export const unplacedCameraPickerRoute = defineRoute<{ readonly cameras: readonly AppCameraModel[] }, AppCameraModel>(
  '/pick_camera',
  () => import('./pick_camera_page'),
)
