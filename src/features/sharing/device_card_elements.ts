/*
 * Describes the share button as an action element of a device card, for cameras that have a
 * subscription and the 'viewSharedDevices' permission.
 */
import type { DeviceCardElement } from '../../domain/home/device_card_element'
import { hasPermission } from '../../models/camera/device_access_rights'
import { DeviceSharingButton } from './device_sharing_button'

export const deviceCardElements: readonly DeviceCardElement[] = [
  {
    place: 'action',
    key: 'share',
    rank: 'usual',
    isShown: camera => camera.hasSubscription && hasPermission(camera, 'viewSharedDevices'),
    Content: DeviceSharingButton,
  },
]
