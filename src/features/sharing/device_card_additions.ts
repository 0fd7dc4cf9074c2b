import type { DeviceCardAddition } from '../../domain/home/device_card_addition'
import { hasPermission } from '../../models/camera/device_access_rights'
import { DeviceSharingButton } from './device_sharing_button'

export const deviceCardAdditions: readonly DeviceCardAddition[] = [
  {
    place: 'action',
    key: 'share',
    rank: 'usual',
    isShown: camera => camera.hasSubscription && hasPermission(camera, 'viewSharedDevices'),
    Content: DeviceSharingButton,
  },
]
