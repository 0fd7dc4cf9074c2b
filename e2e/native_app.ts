import type { Page } from '@playwright/test'

/** The native app in whose web view the web app runs. It calls `onCall` to send a message, such as an opened link. */
interface NativeApp {
  readonly onCall: (method: string, argument: string) => void
}

/** Makes the app run inside a native app. Call this before the app opens. */
export const simulateNativeApp = (page: Page) =>
  page.addInitScript(() => Object.assign(globalThis, { quarrowHost: { invoke: async () => undefined } }))

export const sendFromNativeApp = (page: Page, method: string, argument: string) =>
  page.evaluate(
    call => {
      const { quarrowHost } = globalThis as unknown as { quarrowHost: NativeApp }
      quarrowHost.onCall(call.method, call.argument)
    },
    { method, argument },
  )

/** Simulates that a link opens the app, for example after a tap in another app on the phone. */
export const openLink = (page: Page, link: string) => sendFromNativeApp(page, 'handleDeepLink', link)

export const tapNotification = (page: Page, link: string) =>
  page.evaluate(
    data => void navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data: { link: data } })),
    link,
  )
