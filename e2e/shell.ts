import type { Page } from '@playwright/test'

/** The program around the web view, which hands links over. */
interface Shell {
  readonly onCall: (method: string, argument: string) => void
}

/** Before the app opens: from then on it finds that program around it. */
export const addShell = (page: Page) =>
  page.addInitScript(() => Object.assign(globalThis, { quarrowHost: { invoke: async () => undefined } }))

/** That program has something to say. */
export const tell = (page: Page, method: string, argument: string) =>
  page.evaluate(
    call => {
      const { quarrowHost } = globalThis as unknown as { quarrowHost: Shell }
      quarrowHost.onCall(call.method, call.argument)
    },
    { method, argument },
  )

/** The user taps a link somewhere else on their phone, or another page opens the app with one. */
export const follow = (page: Page, link: string) => tell(page, 'handleDeepLink', link)

/** The user taps a notification that the app has shown. */
export const tapNotification = (page: Page, link: string) =>
  page.evaluate(
    data => void navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data: { link: data } })),
    link,
  )
