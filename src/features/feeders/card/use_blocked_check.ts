import { BreadCrumbProvider } from '../../../domain/devices/bread_crumb_provider'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { blockedReasonOf, type FeederWork } from './blocked_reason'

/** Returns a function that checks whether the feeder can't do something now. If so, it shows the reason. */
export function useBlockedCheck({ id }: AppCameraModel): (work: FeederWork) => boolean {
  const local = useInstance(LocalCamerasUseCase)
  const crumbs = useInstance(BreadCrumbProvider)
  const cameras = useInstance(CamerasBloc)
  const feedback = useInstance(Feedback)
  return work => {
    const feeder = local.cameras.find(id)
    const reason = feeder && blockedReasonOf(feeder, crumbs.eventsByDevice.value.get(id) ?? [], work)
    if (!reason) return false
    // The cached state may be outdated. Refresh it for the next tap.
    void cameras.refreshItem(id)
    feedback.showMessage(reason, { type: 'error' })
    return true
  }
}
