import { useCallback } from 'react'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** A feeder as it is now, not as it was when its page opened. */
export function useFeeder(opened: AppCameraModel): AppCameraModel {
  const local = useInstance(LocalCamerasUseCase)
  const { id } = opened
  const find = useCallback((all: readonly AppCameraModel[] | undefined) => all?.find(camera => camera.id === id), [id])
  return useValue(local.cameras.records, find) ?? opened
}
