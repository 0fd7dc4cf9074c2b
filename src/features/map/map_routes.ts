import type { Properties } from '../../diagnostics/product_analytics'
import { route } from '../../kernel/route'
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

/** What the user does in the editor while a device is being set up. */
export type SetupEditorStep =
  | 'placeLeft'
  | 'placeConfirmed'
  | 'placeLocated'
  | 'placeLayerChosen'
  | 'directionLeft'
  | 'directionConfirmed'
  | 'directionLayerChosen'
  | 'directionSkipped'
  | 'directionDiscarded'
  | 'directionKept'
  | 'compassUsed'
  | 'dialUsed'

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
  /** Setting up a device has reports of its own. */
  readonly onStep?: (step: SetupEditorStep, more: Properties) => void
}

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
