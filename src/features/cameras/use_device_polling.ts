import { useEffect } from 'react'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { CameraActivationBloc } from '../../domain/devices/camera_activation_bloc'
import { OnDemandUseCase } from '../../domain/devices/photo_or_video_requests/on_demand_use_case'
import { BreadCrumbProvider } from '../../domain/devices/status_events/bread_crumb_provider'
import { useDependency } from '../../kernel/page_context'

/** Keeps the device states up to date while the list is open. Starts with their events once the devices have loaded. */
export function useDevicePolling({ areDevicesLoaded }: { readonly areDevicesLoaded: boolean }): void {
  const statusEvents = useDependency(BreadCrumbProvider)
  useServerDataUpdates(areDevicesLoaded ? statusEvents.request : undefined)
  const requests = useDependency(OnDemandUseCase)
  const activations = useDependency(CameraActivationBloc)
  useEffect(() => {
    const stopFunctions = [requests.watch(), activations.watch()]
    return () => {
      for (const stop of stopFunctions) stop()
    }
  }, [requests, activations])
}
