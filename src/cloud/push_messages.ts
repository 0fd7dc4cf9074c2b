import { Observable, retry, timer } from 'rxjs'
import * as z from 'zod/mini'
import { getRetryPauseMs } from '../utils/retry_pause'

/** A notification that the service worker displays. */
const Notification = z.object({ title: z.string(), body: z.optional(z.string()), link: z.optional(z.string()) })
const PushMessage = z.object({ notification: z.optional(Notification) })
/**
 * A message of the push service. Without a notification, it only means that the user's inbox in the app has changed.
 */
export type PushServiceMessage = z.infer<typeof PushMessage>

const pauses = { firstMs: 1000, longestMs: 60_000 }
/**
 * A connection that was open for this long counts as working: if it breaks, the next pause is short again. The service
 * may accept connections and close them at once.
 */
const workingAfterMs = 60_000

/**
 * Emits messages of the push service and reconnects by itself. Emits an empty message after each connect, so that the
 * inbox is reloaded: it may have changed in the meantime.
 */
export function createPushServiceMessageStream(url: string): Observable<PushServiceMessage> {
  let failures = 0
  const messages = new Observable<PushServiceMessage>(subscriber => {
    const socket = new WebSocket(url)
    let openedAt = Number.POSITIVE_INFINITY
    socket.onopen = () => {
      openedAt = performance.now()
      subscriber.next({})
    }
    socket.onmessage = ({ data }) => {
      const read = z.safeParse(PushMessage, parse(data))
      if (read.success) subscriber.next(read.data)
    }
    socket.onclose = () => {
      failures = performance.now() - openedAt >= workingAfterMs ? 0 : failures + 1
      subscriber.error(new Error('The connection to the push service broke'))
    }
    return () => {
      socket.onclose = null
      socket.close()
    }
  })
  return messages.pipe(retry({ delay: () => timer(getRetryPauseMs(failures, pauses)) }))
}

function parse(text: unknown): unknown {
  try {
    return JSON.parse(String(text))
  } catch {
    return undefined
  }
}
