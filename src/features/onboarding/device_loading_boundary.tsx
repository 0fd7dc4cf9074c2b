import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAsyncData } from '../../cloud/use_async_data'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useDeviceById } from '../../domain/devices/use_device'
import { AppFailure } from '../../kernel/failure'
import { useDependency } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { PageFrame } from '../../widgets/frames/page_frame'
import {
  CenteredLoadingSpinner,
  createTryAgainAction,
  PlaceholderWidget,
} from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { onboardingTexts as texts } from './onboarding_texts'

interface DeviceLoadingBoundaryProps {
  readonly title: string
  readonly cameraId: string
  /** Whether the device has all the data that the page needs. */
  readonly isComplete?: (camera: AppCameraModel) => boolean
  readonly children: (camera: AppCameraModel) => ReactNode
}

/** A page about a device that was just added. Loads the device first if it isn't in the list of cameras yet. */
export function DeviceLoadingBoundary({
  title,
  cameraId,
  isComplete = () => true,
  children,
}: DeviceLoadingBoundaryProps) {
  const cameras = useDependency(CamerasBloc)
  const { cameras: devices } = useDependency(LocalCamerasUseCase)
  const camera = useDeviceById(cameraId)
  const isLoaded = camera !== undefined && isComplete(camera)
  const [{ status }, load] = useAsyncData(async () => {
    if (isLoaded) return
    await cameras.refreshItem(cameraId)
    const loaded = devices.find(cameraId)
    if (!loaded || !isComplete(loaded)) throw new AppFailure('outage', 'A new device lacks some of its data')
  })
  if (isLoaded) return children(camera)
  return (
    <PageFrame title={title}>
      {status === 'loading' ? (
        <CenteredLoadingSpinner />
      ) : (
        <PlaceholderWidget
          image={CircleAlert}
          title={texts.deviceFailed}
          action={createTryAgainAction(() => void load())}
        />
      )}
    </PageFrame>
  )
}
