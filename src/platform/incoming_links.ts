import { Observable, Subject } from 'rxjs'

interface LaunchQueue {
  setConsumer(consumer: (launch: { readonly targetURL?: string }) => void): void
}

/**
 * A link that the phone passes to the app within this time after the start is ignored. It's the link that has opened
 * the app, which the app already reads from the URL.
 */
const openingMs = 1000

/**
 * Origin of a link. Any website or app can send links (`outside`), so the app asks the user before such a link costs or
 * changes anything. Only a link from a notification that the app itself has shown may act at once.
 */
export type IncomingLinkOrigin = 'notification' | 'outside'

export interface IncomingLink {
  readonly link: string
  readonly source: IncomingLinkOrigin
}

const tapped = new Subject<string>()

/**
 * Opens a link into the app that the user has tapped in a message. The app asks the user before such a link changes
 * anything, since other people write the messages.
 */
export const openDeepLinkFromMessage = (link: string): void => tapped.next(link)

/**
 * Emits the links that the open app should follow. They come from tapped notifications, from messages within the app
 * or, if the app is installed, from other apps.
 */
export const incomingLinks = new Observable<IncomingLink>(links => {
  const onMessage = ({ data }: MessageEvent<{ readonly link?: string } | undefined>) => {
    if (typeof data?.link === 'string') links.next({ link: data.link, source: 'notification' })
  }
  const messageLinks = tapped.subscribe(link => links.next({ link, source: 'outside' }))
  const { serviceWorker } = navigator
  serviceWorker?.addEventListener('message', onMessage)
  serviceWorker?.startMessages()
  // Asks the service worker for the notification that may have opened the app.
  serviceWorker?.controller?.postMessage('opened')
  const startedAtMs = performance.now()
  const { launchQueue } = globalThis as { launchQueue?: LaunchQueue }
  launchQueue?.setConsumer(({ targetURL }) => {
    // This is also called when the user opens the app by its icon, but then there is no link to follow.
    const isLink = targetURL !== undefined && new URL(targetURL).pathname !== '/'
    if (isLink && performance.now() - startedAtMs > openingMs) links.next({ link: targetURL, source: 'outside' })
  })
  return () => {
    messageLinks.unsubscribe()
    serviceWorker?.removeEventListener('message', onMessage)
  }
})
