import { useCallback } from 'react'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** A device as the list has it now. Undefined until it is there. */
export function useDevice(id: string): AppCameraModel | undefined {
  const { cameras } = useInstance(LocalCamerasUseCase)
  const find = useCallback((all: readonly AppCameraModel[] | undefined) => all?.find(camera => camera.id === id), [id])
  return useValue(cameras.records, find)
}
