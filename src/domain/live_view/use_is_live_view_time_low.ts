import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { isLiveViewTimeLow } from '../../models/camera/camera_subscription'
import { supportsLiveView } from '../../models/camera/device_kind'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'

/**
 * Whether the user's own camera has little or no live view time left. False if the camera has no live view, even if its
 * plan pays for it.
 */
export const isLowOnLiveViewTime = ({ isForeign, model, subscription }: AppCameraModel): boolean =>
  !isForeign && supportsLiveView(model) && isLiveViewTimeLow(subscription)

const isAnyLow = (cameras: readonly AppCameraModel[] | undefined): boolean => (cameras ?? []).some(isLowOnLiveViewTime)

/** Whether one of the user's own cameras has little or no live view time left. */
export const useIsLiveViewTimeLow = (): boolean =>
  useObservableValue(useDependency(LocalCamerasUseCase).cameras.records, isAnyLow)
