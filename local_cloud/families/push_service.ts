import { type Call, type Family, ok, Refusal } from '../family'
import { type Letter, messageToJson, type Notification, notify, pushState, sendLetter } from '../push/inboxes'
import type { Sockets } from '../sockets'

/** Who knows a channel's name may read its inbox. One that is nobody's has none. */
function inboxOf(call: Pick<Call, 'cloud' | 'values'>) {
  const { owners, inboxes } = pushState(call)
  return inboxes.get(owners.get(call.values.channel ?? '') ?? '') ?? []
}

function messageOf(call: Call) {
  const message = inboxOf(call).find(({ id }) => id === call.values.id)
  if (!message) throw new Refusal(404, 'NoSuchMessage')
  return message
}

/** Plays the outside service that brings notifications and messages. */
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
  /** `{ "email", "title", "html" }`, and what else a `Letter` has. */
  'POST /control/messages': call => {
    const { email, ...letter } = call.body as Letter & { email: string }
    sendLetter(call, email, letter)
    return ok()
  },
  /** `{ "email", "title", "body", "link" }` */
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
