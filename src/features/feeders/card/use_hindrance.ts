import { BreadCrumbProvider } from '../../../domain/devices/bread_crumb_provider'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type FeederWork, hindranceOf } from './hindrance'

/** Says what keeps a feeder from its work, and gives whether anything does. */
export function useHindrance({ id }: AppCameraModel): (work: FeederWork) => boolean {
  const local = useInstance(LocalCamerasUseCase)
  const crumbs = useInstance(BreadCrumbProvider)
  const cameras = useInstance(CamerasBloc)
  const feedback = useInstance(Feedback)
  return work => {
    const feeder = local.cameras.find(id)
    const hindrance = feeder && hindranceOf(feeder, crumbs.eventsByDevice.value.get(id) ?? [], work)
    if (!hindrance) return false
    // It may be long over: then the next tap finds it so.
    void cameras.refreshItem(id)
    feedback.showMessage(hindrance, { type: 'error' })
    return true
  }
}
