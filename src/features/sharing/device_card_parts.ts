/*
 * Offers the sharing button as an action part of a device card, if the camera has a subscription
 * and grants 'viewSharedDevices'.
 */
import type { DeviceCardPart } from '../../domain/home/device_card_part'
import { hasPermission } from '../../models/camera/access_rights'
import { DeviceSharingButton } from './device_sharing_button'

export const deviceCardParts: readonly DeviceCardPart[] = [
  {
    place: 'action',
    key: 'share',
    rank: 'usual',
    isShown: camera => camera.hasSubscription && hasPermission(camera, 'viewSharedDevices'),
    Content: DeviceSharingButton,
  },
]
