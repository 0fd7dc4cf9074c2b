import { forUsers, ok } from '../family'
import { pushState } from '../push/inboxes'
import { devicesNamed } from './devices'

export default forUsers({
  /**
   * Registers the phone for the notifications of this user. It no longer gets those of the user who was signed in
   * before.
   */
  'POST /api/v1/notification-manager/channel': call => {
    pushState(call).owners.set((call.body as { channelId: string }).channelId, call.user.email)
    return ok()
  },
  'DELETE /api/v1/notification-manager/channel': call => {
    pushState(call).owners.delete(call.query.get('channelId') ?? '')
    return ok()
  },
  'PATCH /api/v1/notification-manager/resetPhotosPushCounter': call => {
    for (const device of devicesNamed(call, call.query.getAll('physicalDeviceIdentifier[]'))) device.newPhotos = 0
    return ok()
  },
  'PUT /api/v1/device-notification/devices': call => {
    const { devices } = call.body as { devices: { deviceId: string | number; isEnabled: boolean }[] }
    const enabledById = new Map(devices.map(({ deviceId, isEnabled }) => [String(deviceId), isEnabled]))
    for (const device of devicesNamed(call)) {
      device.hasNotifications =
        enabledById.get(device.key) ?? enabledById.get(String(device.id)) ?? device.hasNotifications
    }
    return ok()
  },
  'PATCH /api/v1/device-notification/user': ({ user, body }) => {
    user.hasPushNotifications = (body as { isPushNotificationEnabled: boolean }).isPushNotificationEnabled
    return ok()
  },
})
