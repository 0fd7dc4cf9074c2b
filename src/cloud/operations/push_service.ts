import * as z from 'zod/mini'
import { buildSettings } from '../../kernel/settings'
import { responseListOf } from '../../models/json'
import { InboxMessage } from '../../platform/push_service'
import { operation, path, type ThirdPartyHost } from '../operation'

const host: ThirdPartyHost = { baseUrl: () => buildSettings.pushUrl }

/** State of a phone's channel at the push service. An update only changes the fields it contains. */
export interface PushChannelState {
  readonly namedUser?: string
  readonly isEnabled?: boolean
  /** The browser's push subscription, for notifications while the app is closed. */
  readonly subscription?: PushSubscriptionJSON
}

export const updatePushChannel = (channel: string, state: PushChannelState) =>
  operation('PATCH', path`/channels/${channel}`, { host, body: state, ifOutcomeUnknown: 'repeat' })

export const removePushChannel = (channel: string) =>
  operation('DELETE', path`/channels/${channel}`, { host, ifOutcomeUnknown: 'repeat', keepalive: true })

export const sendPushEvent = (channel: string, name: string, properties: Readonly<Record<string, unknown>>) =>
  operation('POST', path`/channels/${channel}/events`, { host, body: { name, properties } })

export const getInbox = (channel: string) =>
  operation('GET', path`/channels/${channel}/inbox`, { host, responseSchema: responseListOf(InboxMessage, 'message') })

export const markInboxMessageRead = (channel: string, id: string) =>
  operation('PATCH', path`/channels/${channel}/inbox/${id}`, {
    host,
    body: { isRead: true },
    ifOutcomeUnknown: 'repeat',
  })

export const deleteInboxMessage = (channel: string, id: string) =>
  operation('DELETE', path`/channels/${channel}/inbox/${id}`, { host, ifOutcomeUnknown: 'repeat' })

export const getMessageContent = (channel: string, id: string) =>
  operation('GET', path`/channels/${channel}/inbox/${id}/content`, {
    host,
    responseSchema: z.object({ html: z.string() }),
  })

/** WebSocket URL for messages to an open app. */
export const pushMessagesUrl = (channel: string) =>
  buildSettings.pushUrl.replace(/^http/, 'ws') + path`/channels/${channel}/news`
