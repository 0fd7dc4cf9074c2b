import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { BasicCameraPlanModel } from '../../../models/plans/basic_plan_model'

/** What both designs of a device's plan show. */
export interface DevicePlanProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel | undefined
  /** What it goes on with after the paid time, where that is another one. */
  readonly upcoming: BasicCameraPlanModel | undefined
}
