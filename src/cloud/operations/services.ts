import * as z from 'zod/mini'
import { optional, wireEnum } from '../../models/json'
import { operation } from '../operation'

const pushChannel = (channelId: string) => ({ channelId, platform: 'Android', isQuarrowCam: true })

export const addPushEndpoint = (channelId: string) =>
  operation('POST', '/api/v1/notification-manager/channel', { body: pushChannel(channelId) })

export const removePushEndpoint = (channelId: string) =>
  operation('DELETE', '/api/v1/notification-manager/channel', { query: pushChannel(channelId) })

/** The cloud counts new photos for the notifications of each camera. */
export const resetPhotosPushCounter = (physicalDeviceIdentifiers: readonly string[]) =>
  operation('PATCH', '/api/v1/notification-manager/resetPhotosPushCounter', {
    query: { 'physicalDeviceIdentifier[]': physicalDeviceIdentifiers },
  })

export interface DeviceNotifications {
  readonly deviceId: number
  readonly isEnabled: boolean
}

export const setDevicesNotificationSettings = (devices: readonly DeviceNotifications[]) =>
  operation('PUT', '/api/v1/device-notification/devices', { body: { devices } })

export const setUserNotificationSettings = (isPushNotificationEnabled: boolean) =>
  operation('PATCH', '/api/v1/device-notification/user', { body: { isPushNotificationEnabled } })

/** What the user did when asked to rate the app. */
export const UserAction = wireEnum({
  rateInStore: 'LeaveInStore',
  leaveFeedback: 'LeaveFeedback',
  postpone: 'Postpone',
})
export type UserAction = (typeof UserAction.members)[number]

export const sendUserFeedback = (action: UserAction, text?: string) =>
  operation('PUT', '/api/v1/user-feedback', { body: { text: text ?? null, action: UserAction.toWire(action) } })

/** Addresses and keys of map services, by name. The map reads what it knows. */
const MapConfiguratorModel = z.object({
  maps: optional(z.record(z.string(), z.unknown())),
  thirdParties: optional(z.record(z.string(), z.unknown())),
})

export const getMapConfiguration = () =>
  operation('GET', '/api/v1/configurator-service/parameters', { answer: MapConfiguratorModel })

const MediaTokenExpiryResponse = z.object({
  accessToken: optional(z.string()),
  /** In milliseconds. */
  expiredUnixTime: optional(z.number()),
})

/** The token that opens pictures and videos on the media host. */
export const requestCloudFrontToken = () =>
  operation('POST', '/api/v1/cloudfront-token', {
    body: { useAuthCookie: false },
    answer: MediaTokenExpiryResponse,
  })
