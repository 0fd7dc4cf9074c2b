import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type FeederCommandType, getFeederBlockedReason } from './blocked_reason'

/**
 * Returns a function that checks whether the feeder can feed or measure its feed level now. If it can't, the function
 * shows the reason and returns true.
 */
export function useWarnIfFeederCommandBlocked({ id }: AppCameraModel): (work: FeederCommandType) => boolean {
  const devices = useDependency(LocalCamerasUseCase)
  const statusEvents = useDependency(BreadCrumbProvider)
  const cameras = useDependency(CamerasBloc)
  const feedback = useDependency(Feedback)
  return work => {
    const feeder = devices.cameras.find(id)
    const reason = feeder && getFeederBlockedReason(feeder, statusEvents.eventsByDevice.value.get(id) ?? [], work)
    if (!reason) return false
    // The cached state of the feeder may be outdated. Reload it, so that the next tap is checked against the current
    // state.
    void cameras.refreshItem(id)
    feedback.showMessage(reason, { type: 'error' })
    return true
  }
}
