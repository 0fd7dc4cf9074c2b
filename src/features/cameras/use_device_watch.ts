import { useEffect } from 'react'
import { CameraActivationBloc } from '../../domain/devices/camera_activation_bloc'
import { OnDemandUseCase } from '../../domain/devices/on_demand_use_case'
import { useInstance } from '../../kernel/page_context'

/** While the list is in sight, the devices tell at once what they are doing. */
export function useDeviceWatch(): void {
  const requests = useInstance(OnDemandUseCase)
  const activations = useInstance(CameraActivationBloc)
  useEffect(() => {
    const ends = [requests.watch(), activations.watch()]
    return () => {
      for (const end of ends) end()
    }
  }, [requests, activations])
}
