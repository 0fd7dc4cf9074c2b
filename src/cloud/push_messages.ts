import { Observable, retry, timer } from 'rxjs'
import * as z from 'zod/mini'

/** A notification that the service worker displays. */
const Notification = z.object({ title: z.string(), body: z.optional(z.string()), link: z.optional(z.string()) })
const PushMessage = z.object({ notification: z.optional(Notification) })
/**
 * A message of the push service. Without a notification, it only means that the user's inbox in the app has changed.
 */
export type PushServiceMessage = z.infer<typeof PushMessage>

const longestPauseMs = 60_000

/**
 * Emits messages of the push service and reconnects by itself. Emits an empty message after each connect, so that the
 * inbox is reloaded: it may have changed in the meantime.
 */
export function createPushServiceMessageStream(url: string): Observable<PushServiceMessage> {
  const messages = new Observable<PushServiceMessage>(subscriber => {
    const socket = new WebSocket(url)
    socket.onopen = () => subscriber.next({})
    socket.onmessage = ({ data }) => {
      const read = z.safeParse(PushMessage, parse(data))
      if (read.success) subscriber.next(read.data)
    }
    socket.onclose = () => subscriber.error(new Error('The connection to the push service broke'))
    return () => {
      socket.onclose = null
      socket.close()
    }
  })
  const delay = (_: unknown, tries: number) => timer(Math.min(longestPauseMs, 1000 * 2 ** tries))
  return messages.pipe(retry({ delay, resetOnSuccess: true }))
}

function parse(text: unknown): unknown {
  try {
    return JSON.parse(String(text))
  } catch {
    return undefined
  }
}
