import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { BasicCameraPlanModel } from '../../../models/plans/basic_camera_plan_model'

/** Props of both designs, `DevicePlanInOldDesign` and `DevicePlanInNewDesign`. */
export interface DevicePlanProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel | undefined
  /** The plan that follows after the paid period, if it is a different one. */
  readonly upcoming: BasicCameraPlanModel | undefined
}
