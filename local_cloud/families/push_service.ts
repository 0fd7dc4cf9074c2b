import { type Call, type Family, ok, Refusal } from '../family'
import {
  type InboxMessage,
  messageToJson,
  type Notification,
  notify,
  pushState,
  sendInboxMessage,
} from '../push/inboxes'
import type { Sockets } from '../sockets'

/**
 * Returns the inbox of the user who is signed in on a phone, or an empty one if there is no user. The request contains
 * the phone's channel, which is its ID at the push service, but no token.
 */
function inboxOf(call: Pick<Call, 'cloud' | 'values'>) {
  const { owners, inboxes } = pushState(call)
  return inboxes.get(owners.get(call.values.channel ?? '') ?? '') ?? []
}

function messageOf(call: Call) {
  const message = inboxOf(call).find(({ id }) => id === call.values.id)
  if (!message) throw new Refusal(404, 'NoSuchMessage')
  return message
}

/** The third-party push service, which delivers notifications and keeps an inbox of messages. */
export default {
  'PATCH /push/channels/:channel': () => ok(),
  'DELETE /push/channels/:channel': call => {
    pushState(call).owners.delete(call.values.channel ?? '')
    return ok()
  },
  'POST /push/channels/:channel/events': () => ok(),
  'GET /push/channels/:channel/inbox': call => ok(inboxOf(call).map(messageToJson)),
  'GET /push/channels/:channel/inbox/:id/content': call => ok({ html: messageOf(call).html }),
  'PATCH /push/channels/:channel/inbox/:id': call => {
    messageOf(call).isRead = true
    return ok()
  },
  'DELETE /push/channels/:channel/inbox/:id': call => {
    const inbox = inboxOf(call)
    const at = inbox.findIndex(({ id }) => id === call.values.id)
    if (at >= 0) inbox.splice(at, 1)
    return ok()
  },
  /**
   * Sends a message to a user's inbox: `{ "email", "title", "html" }`, and optionally "preview", "type" and "userId".
   */
  'POST /control/messages': call => {
    const { email, ...content } = call.body as InboxMessage & { email: string }
    sendInboxMessage(call, email, content)
    return ok()
  },
  /** Sends a notification to a user's phones: `{ "email", "title", "body", "link" }`. */
  'POST /control/notifications': call => {
    const { email, ...notification } = call.body as Notification & { email: string }
    notify(call, email, notification)
    return ok()
  },
} satisfies Family

export const sockets: Sockets = {
  '/push/channels/:channel/news': call => {
    const { lines } = pushState(call)
    const channel = call.values.channel ?? ''
    return socket => {
      const open = lines.get(channel) ?? new Set()
      lines.set(channel, open.add(socket))
      socket.on('close', () => open.delete(socket))
    }
  },
}
