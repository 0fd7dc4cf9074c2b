import { useCallback } from 'react'
import { useInstance, useRouter } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import { editLocationRoute } from '../map/map_routes'
import { ForecastBloc } from './forecast_bloc'

/** Puts a camera on its place, or the first that has none, and shows its forecast. */
export function usePlacing(): (camera?: AppCameraModel) => Promise<void> {
  const bloc = useInstance(ForecastBloc)
  const router = useRouter()
  return useCallback(
    async camera => {
      const wanted = camera ?? bloc.cameras.value.offered?.find(each => !hasValidLocation(each))
      if (!wanted) return
      const { id, model, imei } = wanted
      const mode = 'editLocationAndDirection'
      const placed = await router.push(editLocationRoute, { cameraId: id, deviceModel: model, mode, imei })
      if (placed) bloc.choose(wanted)
    },
    [bloc, router],
  )
}
