import type { DeviceCardButtonOrNotice } from '../../domain/home/device_card_button_or_notice'
import { hasPermission } from '../../models/camera/device_access_rights'
import { DeviceSharingButton } from './device_sharing_button'

export const deviceCardButtonsAndNotices: readonly DeviceCardButtonOrNotice[] = [
  {
    place: 'action',
    key: 'share',
    rank: 'usual',
    isShown: camera => camera.hasSubscription && hasPermission(camera, 'viewSharedDevices'),
    Content: DeviceSharingButton,
  },
]
