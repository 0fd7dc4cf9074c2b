import { useEffect } from 'react'
import { CameraActivationBloc } from '../../domain/devices/camera_activation_bloc'
import { OnDemandUseCase } from '../../domain/devices/photo_or_video_requests/on_demand_use_case'
import { useDependency } from '../../kernel/page_context'

/** Keeps the device states up to date while the list is open. */
export function useDevicePolling(): void {
  const requests = useDependency(OnDemandUseCase)
  const activations = useDependency(CameraActivationBloc)
  useEffect(() => {
    const stopFunctions = [requests.watch(), activations.watch()]
    return () => {
      for (const stop of stopFunctions) stop()
    }
  }, [requests, activations])
}
