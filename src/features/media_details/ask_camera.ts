import type { CloudProvider } from '../../cloud/cloud_provider'
import { requestOnDemand } from '../../cloud/operations/devices'
import type { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { AppFailure } from '../../kernel/failure'
import type { OnDemandState, OnDemandType } from '../../models/camera/on_demand'

const open: readonly (OnDemandState | undefined)[] = [
  'onDemandEnabled',
  'photoUploaded',
  'streamFailed',
  'streamFinished',
  'streamRequestTimeout',
  'disconnect',
  'photoRequestTimeout',
  'onDemandTimeout',
]

/** Not while it still owes an answer, nor when its owner has switched requests off. */
export const takesRequests = (state: OnDemandState | undefined): boolean => open.includes(state)

export type AskOutcome = 'taken' | 'notSupported' | 'photoLimitReached' | 'videoLimitReached' | 'error'

const refusals: Readonly<Record<string, AskOutcome>> = {
  PhotoOnDemandSubscriptionLimit: 'photoLimitReached',
  VideoOnDemandSubscriptionLimit: 'videoLimitReached',
  ODStateNotSupported: 'notSupported',
}

/** Asks a camera for a photo or video now. Never fails; the camera's own state tells what follows. */
export async function askCamera(
  cloud: Pick<CloudProvider, 'send'>,
  local: Pick<LocalCamerasUseCase, 'cameras'>,
  id: string,
  type: OnDemandType,
): Promise<AskOutcome> {
  try {
    await cloud.send(requestOnDemand(id, type, false))
    local.cameras.change(id, () => ({ onDemandState: 'photoRequested' }))
    return 'taken'
  } catch (error) {
    return refusals[AppFailure.from(error).code ?? ''] ?? 'error'
  }
}
