import { CircleAlert } from 'lucide-react'
import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { useDevice } from '../../domain/devices/use_device'
import { useInstance } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { PageFrame } from '../../widgets/frames/page_frame'
import { LoadingView, PlaceholderWidget, tryAgain } from '../../widgets/states/state_views'
import { onboardingTexts as texts } from './onboarding_texts'

interface AwaitedDeviceProps {
  readonly title: string
  readonly cameraId: string
  /** Whether the list knows enough of it. */
  readonly isComplete?: (camera: AppCameraModel) => boolean
  readonly children: (camera: AppCameraModel) => ReactNode
}

/** A page about a device that has only just been added: where the line is bad, the list may not have it yet. */
export function AwaitedDevice({ title, cameraId, isComplete = () => true, children }: AwaitedDeviceProps) {
  const cameras = useInstance(CamerasBloc)
  const camera = useDevice(cameraId)
  const isThere = camera !== undefined && isComplete(camera)
  const [isAsking, setIsAsking] = useState(true)
  const ask = useCallback(async () => {
    setIsAsking(true)
    await cameras.refreshItem(cameraId)
    setIsAsking(false)
  }, [cameras, cameraId])
  useEffect(() => {
    if (!isThere) void ask()
  }, [isThere, ask])
  if (isThere) return children(camera)
  return (
    <PageFrame title={title}>
      {isAsking ? (
        <LoadingView />
      ) : (
        <PlaceholderWidget image={CircleAlert} title={texts.deviceFailed} action={tryAgain(() => void ask())} />
      )}
    </PageFrame>
  )
}
