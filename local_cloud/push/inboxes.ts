import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import { type Call, ownState } from '../family'
import { dayMs } from '../world/clock'

export interface InboxMessage {
  readonly title: string
  readonly preview?: string
  readonly type?: 'Account' | 'System' | 'Camera' | 'Marketing'
  /** The user whom the message is for. The app needs this if several users share a phone. */
  readonly userId?: number
  readonly html: string
}

interface Message extends InboxMessage {
  readonly id: string
  readonly sentAtMs: number
  isRead: boolean
}

export interface Notification {
  readonly title: string
  readonly body?: string
  readonly link?: string
}

/** The state of the push service. Each account has an inbox, with the newest message first. */
export const pushState = ownState(({ world }) => ({
  /** Email addresses of users by channel. A channel is a signed-in phone, registered by the vendor's server. */
  owners: new Map<string, string>(),
  /** The WebSockets that are currently connected, by channel. */
  lines: new Map<string, Set<WebSocket>>(),
  inboxes: new Map([...world.users.values()].map(({ email, id }) => [email, firstMessages(email, id, world)])),
}))

export function sendInboxMessage(call: Pick<Call, 'cloud'>, email: string, content: InboxMessage): void {
  const message = { ...content, id: randomUUID(), sentAtMs: Date.now(), isRead: false }
  pushState(call).inboxes.get(email)?.unshift(message)
  sendToPhones(call, email, {})
}

export function notify(call: Pick<Call, 'cloud'>, email: string, notification: Notification): void {
  sendToPhones(call, email, { notification })
}

function sendToPhones(call: Pick<Call, 'cloud'>, email: string, message: object): void {
  const { owners, lines } = pushState(call)
  for (const [channel, owner] of owners) {
    if (owner === email) for (const line of lines.get(channel) ?? []) line.send(JSON.stringify(message))
  }
}

export const messageToJson = ({ id, title, preview, type, userId, sentAtMs, isRead }: Message) => ({
  id,
  title,
  sentAtMs,
  isRead,
  extras: { MessagePreview: preview, MessageType: type, UserId: userId === undefined ? undefined : String(userId) },
})

function firstMessages(email: string, userId: number, world: Call['cloud']['world']): Message[] {
  const device = world.devices.find(({ owner }) => owner.email === email)
  if (!device) return []
  const messages: readonly InboxMessage[] = [
    {
      type: 'Camera',
      title: `${device.name} needs a look`,
      preview: 'Its settings allow photos at any hour. Fewer of them save its battery.',
      userId,
      html: `<p>${device.name} sends photos at any hour.</p><p><a href="message/cameraSettings/${device.key}/${device.id}">Open its settings</a></p>`,
    },
    {
      type: 'System',
      title: 'Quiet hours tonight',
      preview: 'Photos may come a few minutes late between 2 and 3 am.',
      html: '<p>We’re doing maintenance tonight. Photos may come a few minutes late between 2 and 3 am.</p>',
    },
    {
      type: 'Account',
      title: 'Welcome',
      preview: 'Good to have you with us.',
      userId,
      html: '<h2>Good to have you with us.</h2><p>Your cameras’ photos come to this phone from now on.</p>',
    },
  ]
  return messages.map((content, index) => ({
    ...content,
    id: `${userId}-${index}`,
    sentAtMs: Date.now() - (index * 9 + 1) * dayMs,
    isRead: index > 0,
  }))
}
