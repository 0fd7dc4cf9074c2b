import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { getDeviceGoneMessage } from '../../../domain/devices/use_device'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { waitForResultOrTimeout } from '../../../utils/wait_for_result_or_timeout'
import { type FeederCommandType, getFeederBlockedReason } from './blocked_reason'

/** On a slow connection, the user sees the reason that was known before. The next tap is checked against the new state. */
const refreshLimitMs = 4000

/**
 * Returns a function that checks whether the feeder can feed or measure its feed level now. If it can't, the function
 * shows the reason and resolves to true.
 *
 * To find the reason, the function may reload the feeder, which blocks the screen. So after a failed request, pass the
 * result of `Feedback.rememberPlace`: if the user is doing something else by then, the function just resolves to false.
 */
export function useWarnIfFeederCommandBlocked({
  id,
  name,
  isForeign,
}: AppCameraModel): (work: FeederCommandType, isStillHere?: () => boolean) => Promise<boolean> {
  const devices = useDependency(LocalCamerasUseCase)
  const statusEvents = useDependency(BreadCrumbProvider)
  const cameras = useDependency(CamerasBloc)
  const feedback = useDependency(Feedback)
  return async (work, isStillHere = () => true) => {
    const findReason = () => {
      const feeder = devices.cameras.find(id)
      return feeder && getFeederBlockedReason(feeder, statusEvents.eventsByDevice.value.get(id) ?? [], work)
    }
    if (!findReason() || !isStillHere()) return false
    // The user may have solved the problem since the feeder was loaded, for example by checking the motor's cable.
    const refreshed = Promise.all([cameras.refreshItem(id), statusEvents.request.refresh()])
    await feedback.whileLoading(waitForResultOrTimeout(refreshed, refreshLimitMs))
    // Another phone may have removed the feeder, or its owner may have stopped sharing it.
    const reason = devices.cameras.find(id) ? findReason() : getDeviceGoneMessage(name, isForeign)
    if (reason) feedback.showMessage(reason, { type: 'error' })
    return reason !== undefined
  }
}
