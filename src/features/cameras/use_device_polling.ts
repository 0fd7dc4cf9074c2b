import { useEffect } from 'react'
import { useServerData, useServerDataUpdates } from '../../cloud/use_server_data'
import { CameraActivationBloc } from '../../domain/devices/camera_activation_bloc'
import { OnDemandUseCase } from '../../domain/devices/photo_or_video_requests/on_demand_use_case'
import { BreadCrumbProvider } from '../../domain/devices/status_events/bread_crumb_provider'
import { useDependency } from '../../kernel/page_context'

/** Keeps the device states up to date while the list is open. */
export function useDevicePolling(): void {
  const { request } = useDependency(BreadCrumbProvider)
  // The status events load each time the devices have loaded. Only if that has failed, they need further requests.
  const { status } = useServerData(request, { isNeeded: false })
  useServerDataUpdates(status === 'failed' ? request : undefined)
  const requests = useDependency(OnDemandUseCase)
  const activations = useDependency(CameraActivationBloc)
  useEffect(() => {
    const stopFunctions = [requests.watch(), activations.watch()]
    return () => {
      for (const stop of stopFunctions) stop()
    }
  }, [requests, activations])
}
