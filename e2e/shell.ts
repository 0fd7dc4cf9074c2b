import type { Page } from '@playwright/test'

/** The program around the web view, which hands links over. */
interface Shell {
  readonly onCall: (method: string, argument: string) => void
}

/** Before the app opens: from then on it finds that program around it. */
export const addShell = (page: Page) =>
  page.addInitScript(() => Object.assign(globalThis, { quarrowHost: { invoke: async () => undefined } }))

/** The user taps a link somewhere else on their phone. */
export const follow = (page: Page, link: string) =>
  page.evaluate(address => {
    const { quarrowHost } = globalThis as unknown as { quarrowHost: Shell }
    quarrowHost.onCall('handleDeepLink', address)
  }, link)
