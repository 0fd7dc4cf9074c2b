/*
 * Builds the requests that register a push channel, reset photo counters and switch notifications
 * for single devices or the whole user. Each may be sent again if its outcome is unknown, so
 * bodies must state the wanted result, such as `isEnabled: false`, and never a toggle.
 */
import { defineApiCall } from '../api_call'

/**
 * Shared by registration and removal, so that both describe a channel with the same fields: one
 * sends them as the body, the other as the query.
 */
const pushChannel = (channelId: string) => ({ channelId, platform: 'Android', isQuarrowCam: true })

export const addPushEndpoint = (channelId: string) =>
  defineApiCall('POST', '/api/v1/notification-manager/channel', {
    body: pushChannel(channelId),
    ifOutcomeUnknown: 'repeat',
  })

export const removePushEndpoint = (channelId: string) =>
  defineApiCall('DELETE', '/api/v1/notification-manager/channel', {
    query: pushChannel(channelId),
    ifOutcomeUnknown: 'repeat',
  })

/** Resets the number of new photos of each camera, which the server counts for its notifications. */
export const resetPhotosPushCounter = (physicalDeviceIdentifiers: readonly string[]) =>
  defineApiCall('PATCH', '/api/v1/notification-manager/resetPhotosPushCounter', {
    query: { 'physicalDeviceIdentifier[]': physicalDeviceIdentifiers },
    ifOutcomeUnknown: 'repeat',
  })

interface DeviceNotifications {
  /**
   * A number, unlike the string identifiers that `resetPhotosPushCounter` takes.
   */
  readonly deviceId: number
  readonly isEnabled: boolean
}

export const setDevicesNotificationSettings = (devices: readonly DeviceNotifications[]) =>
  defineApiCall('PUT', '/api/v1/device-notification/devices', {
    body: { devices },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

export const setUserNotificationSettings = (isPushNotificationEnabled: boolean) =>
  defineApiCall('PATCH', '/api/v1/device-notification/user', {
    body: { isPushNotificationEnabled },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })
