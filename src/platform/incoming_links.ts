import { Observable, Subject } from 'rxjs'

interface LaunchQueue {
  setConsumer(consumer: (launch: { readonly targetURL?: string }) => void): void
}

/** What the app was opened with comes at once, and once more after a reload. Its address has told that already. */
const openingMs = 1000

const tapped = new Subject<string>()

/** For a link into the app that the user has tapped within it, as in a message. */
export const followLink = (link: string): void => tapped.next(link)

/**
 * Links that come to an open app: by a notification that was tapped, by the phone when the app is installed, or from the
 * app itself.
 */
export const incomingLinks = new Observable<string>(links => {
  const hear = ({ data }: MessageEvent<{ readonly link?: string } | undefined>) => {
    if (typeof data?.link === 'string') links.next(data.link)
  }
  const within = tapped.subscribe(link => links.next(link))
  const { serviceWorker } = navigator
  serviceWorker?.addEventListener('message', hear)
  serviceWorker?.startMessages()
  const since = performance.now()
  const { launchQueue } = globalThis as { launchQueue?: LaunchQueue }
  launchQueue?.setConsumer(({ targetURL }) => {
    // By its icon it is opened as it is.
    const isLink = targetURL !== undefined && new URL(targetURL).pathname !== '/'
    if (isLink && performance.now() - since > openingMs) links.next(targetURL)
  })
  return () => {
    within.unsubscribe()
    serviceWorker?.removeEventListener('message', hear)
  }
})
