/*
 * Builds the requests to the push service, which has its own host: a phone's registration,
 * analytics events and the inbox. Every path contains the channel, so callers need its ID first.
 * `getPushMessageSocketUrl` differs from the rest, since it returns a URL instead of defining a
 * request.
 */
import * as z from 'zod/mini'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { createListResponseSchema } from '../../models/json_schemas'
import { InboxMessageFromPushService } from '../../platform/push_service'
import { buildApiPath, defineApiCall, type ThirdPartyServerConfig } from '../api_call'

/**
 * The base URL is a function, so `pushUrl` is read when it is needed and not when the module
 * loads.
 */
const host: ThirdPartyServerConfig = { baseUrl: () => appBuildTimeSettings.pushUrl }

/**
 * A phone's registration at the push service, also called a channel. An update only changes the fields that it
 * contains.
 */
export interface PushNotificationRegistration {
  readonly namedUser?: string
  readonly isEnabled?: boolean
  /** The browser's push subscription, for notifications while the app is closed. */
  readonly subscription?: PushSubscriptionJSON
}

/**
 * Pass only what should change: `{ isEnabled: false }` leaves the named user and the subscription
 * as they are. A repeat sends the same values again.
 */
export const updatePushNotificationRegistration = (channel: string, state: PushNotificationRegistration) =>
  defineApiCall('PATCH', buildApiPath`/channels/${channel}`, { host, body: state, ifOutcomeUnknown: 'repeat' })

export const removePushNotificationRegistration = (channel: string) =>
  defineApiCall('DELETE', buildApiPath`/channels/${channel}`, { host, ifOutcomeUnknown: 'repeat', keepalive: true })

/**
 * Has no `ifOutcomeUnknown`, unlike the other requests here that change something: a repeated
 * event could be counted twice.
 */
export const sendAnalyticsToPushService = (
  channel: string,
  name: string,
  properties: Readonly<Record<string, unknown>>,
) => defineApiCall('POST', buildApiPath`/channels/${channel}/events`, { host, body: { name, properties } })

export const getInboxMessages = (channel: string) =>
  defineApiCall('GET', buildApiPath`/channels/${channel}/inbox`, {
    host,
    responseSchema: createListResponseSchema(InboxMessageFromPushService, 'message'),
  })

export const markInboxMessageRead = (channel: string, id: string) =>
  defineApiCall('PATCH', buildApiPath`/channels/${channel}/inbox/${id}`, {
    host,
    body: { isRead: true },
    ifOutcomeUnknown: 'repeat',
  })

export const deleteInboxMessage = (channel: string, id: string) =>
  defineApiCall('DELETE', buildApiPath`/channels/${channel}/inbox/${id}`, { host, ifOutcomeUnknown: 'repeat' })

export const getInboxMessageContent = (channel: string, id: string) =>
  defineApiCall('GET', buildApiPath`/channels/${channel}/inbox/${id}/content`, {
    host,
    responseSchema: z.object({ html: z.string() }),
  })

/**
 * Only the start of the URL is replaced, and an `s` after it stays: `https` becomes `wss`, and
 * `http` becomes `ws`. The path is simply appended, so a `pushUrl` that ends with a slash would
 * give a double slash.
 */
export const getPushMessageSocketUrl = (channel: string) =>
  appBuildTimeSettings.pushUrl.replace(/^http/, 'ws') + buildApiPath`/channels/${channel}/news`
