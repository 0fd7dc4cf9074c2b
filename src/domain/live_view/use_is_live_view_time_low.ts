import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { isLiveViewTimeLow } from '../../models/camera/camera_subscription'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'

const isAnyLow = (cameras: readonly AppCameraModel[] | undefined): boolean =>
  (cameras ?? []).some(({ isForeign, subscription }) => !isForeign && isLiveViewTimeLow(subscription))

/** Whether one of the user's own cameras has little or no live view time left. */
export const useIsLiveViewTimeLow = (): boolean =>
  useObservableValue(useDependency(LocalCamerasUseCase).cameras.records, isAnyLow)
