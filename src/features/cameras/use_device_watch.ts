import { useEffect } from 'react'
import { CameraActivationBloc } from '../../domain/devices/camera_activation_bloc'
import { OnDemandUseCase } from '../../domain/devices/on_demand_use_case'
import { useInstance } from '../../kernel/page_context'
import { CameraSdIssueController } from './camera_sd_issue_controller'

/** While the list is in sight, the devices tell at once what they are doing and what they can't do. */
export function useDeviceWatch(): void {
  const requests = useInstance(OnDemandUseCase)
  const activations = useInstance(CameraActivationBloc)
  const storageIssues = useInstance(CameraSdIssueController)
  useEffect(() => {
    const ends = [requests.watch(), activations.watch(), storageIssues.start()]
    return () => {
      for (const end of ends) end()
    }
  }, [requests, activations, storageIssues])
}
