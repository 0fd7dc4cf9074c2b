import { Observable, Subject } from 'rxjs'

interface LaunchQueue {
  setConsumer(consumer: (launch: { readonly targetURL?: string }) => void): void
}

/** What the app was opened with comes at once, and once more after a reload. Its address has told that already. */
const openingMs = 1000

/**
 * Any page can open this one with a link, and any app hand one over. Only a notification that the app's own worker has
 * shown is surely the user's: what costs or changes something begins at once by its links, and by all others asks first.
 */
export type LinkSource = 'notification' | 'outside'

export interface IncomingLink {
  readonly link: string
  readonly source: LinkSource
}

const tapped = new Subject<string>()

/** For a link into the app that the user has tapped within it, as in a message: somebody else has written that. */
export const followLink = (link: string): void => tapped.next(link)

/**
 * Links that come to an open app: by a notification that was tapped, by the phone when the app is installed, or from the
 * app itself.
 */
export const incomingLinks = new Observable<IncomingLink>(links => {
  const hear = ({ data }: MessageEvent<{ readonly link?: string } | undefined>) => {
    if (typeof data?.link === 'string') links.next({ link: data.link, source: 'notification' })
  }
  const within = tapped.subscribe(link => links.next({ link, source: 'outside' }))
  const { serviceWorker } = navigator
  serviceWorker?.addEventListener('message', hear)
  serviceWorker?.startMessages()
  // A notification may have opened the app.
  serviceWorker?.controller?.postMessage('opened')
  const since = performance.now()
  const { launchQueue } = globalThis as { launchQueue?: LaunchQueue }
  launchQueue?.setConsumer(({ targetURL }) => {
    // By its icon it is opened as it is.
    const isLink = targetURL !== undefined && new URL(targetURL).pathname !== '/'
    if (isLink && performance.now() - since > openingMs) links.next({ link: targetURL, source: 'outside' })
  })
  return () => {
    within.unsubscribe()
    serviceWorker?.removeEventListener('message', hear)
  }
})
