import { test as base, expect, type Locator, type Page } from '@playwright/test'
import { accounts, password } from '../local_cloud/accounts'
import type { FeederSwitches } from '../local_cloud/families/feeders'
import type { PhotoMotif } from '../local_cloud/families/simulated_photos'
import type { Fault } from '../local_cloud/faults'
import type { LiveSwitches, LiveViewAccount } from '../local_cloud/live/live_views'
import type { InboxMessage, Notification } from '../local_cloud/push/inboxes'
import { type LocalCloud, startCloud } from '../local_cloud/start_cloud'
import type { LineFault } from '../local_cloud/support/chat_connection'
import { cachePageOnlyCookie, storageAfterNews } from './chromium'

/** The local cloud of this Playwright worker, which runs its tests one after the other. */
let localCloud: LocalCloud | undefined

async function control(...request: Parameters<LocalCloud['control']>): Promise<Response> {
  if (!localCloud) throw new Error('There is no local cloud yet')
  return localCloud.control(...request)
}

const cardWith = (lastFour: string, index: number) => ({
  cardId: `card-${lastFour}`,
  type: 'Visa',
  maskedNumber: `XXXXXXXXXXXX${lastFour}`,
  expYear: 2032,
  expMonth: 9,
  isDefault: index === 0,
  isNearlyExpired: lastFour === '0004',
  isRefusing: lastFour === '0003',
})

/** Controls the local cloud from a test. */
export const cloud = {
  reset: () => control('POST', 'reset'),
  break: (fault: Fault) => control('POST', 'faults', fault),
  mend: () => control('DELETE', 'faults'),
  setFlag: (key: string, isOn: boolean) => control('PUT', `flags/${key}`, isOn),
  /** Expires all tokens of one kind that were issued so far or, with `link`, all signed links. */
  expire: (kind: 'access' | 'refresh' | 'media' | 'link') => control('POST', `expire/${kind}`),
  /** Ends all sessions, as the server does after a password change, or when the user reports a stolen phone. */
  revoke: () => control('POST', 'revoke'),
  /** Sets how many milliseconds a simulated device takes for one step of an action, such as waking up. */
  setPace: (paceMs: number) => control('PUT', 'pace', paceMs),
  /** Makes all charges wait for the bank until `resumeBank` is called. */
  pauseBank: () => control('PUT', 'bank-paused', true),
  resumeBank: () => control('PUT', 'bank-paused', false),
  /** Sets the status events that a device reports from now on, by the server's names, such as "SdCardNotMounted". */
  letReport: (device: string, events: readonly string[]) =>
    control('PUT', `devices/${encodeURIComponent(device)}/reports`, events),
  setBeingActivated: (device: string, isOn: boolean) =>
    control('PUT', `devices/${encodeURIComponent(device)}/being-activated`, isOn),
  runOutOfPhotos: (device: string) => control('POST', `devices/${encodeURIComponent(device)}/low-photos`),
  /** Sets the state of a feeder, and the results of its next feedings and measurements. */
  setFeeder: (name: string, switches: FeederSwitches) =>
    control('PUT', `feeders/${encodeURIComponent(name)}`, switches),
  offer: (device: string, { email }: { readonly email: string }) =>
    control('POST', `devices/${encodeURIComponent(device)}/offer`, { email }),
  setOldestAppVersion: (version: string) => control('PUT', 'oldest-app-version', version),
  /** Simulates problems between viewers and cameras: see `LiveSwitches`. */
  setLiveView: (switches: Partial<LiveSwitches>) => control('PUT', 'live-view', switches),
  /** Sets the state and the error that cameras with an open live view report. */
  setLiveViewState: (state: string, error: string) => control('POST', 'live-view/report', { state, error }),
  liveView: async () => (await (await control('GET', 'live-view')).json()) as LiveViewAccount,
  /** Sets which devices refuse new settings from now on. */
  refuseSettings: (names: readonly string[]) => control('PUT', 'refusing-devices', names),
  /**
   * Makes the user's cameras send photos now. Resolves with their GUIDs. The other photos depend on the date, so a test
   * that needs a video, a panorama or a buck has to pass a motif.
   */
  takePhotos: async ({ email }: { readonly email: string }, count: number, motif?: PhotoMotif) =>
    (await (await control('POST', 'photos', { email, count, motif })).json()) as string[],
  sendMessage: ({ email }: { readonly email: string }, letter: InboxMessage) =>
    control('POST', 'messages', { email, ...letter }),
  notify: ({ email }: { readonly email: string }, notification: Notification) =>
    control('POST', 'notifications', { email, ...notification }),
  charges: async () => (await (await control('GET', 'charges')).json()) as { amount: number; what: string }[],
  /** Pauses a device's plan at once, without waiting for the end of the billing period. */
  pausePlan: (device: string) => control('POST', `devices/${encodeURIComponent(device)}/pause`),
  /** Gives a device free live view minutes. */
  giveLiveView: (device: string) => control('POST', `devices/${encodeURIComponent(device)}/gift`),
  plan: async (device: string) =>
    (await (await control('GET', `devices/${encodeURIComponent(device)}/plan`)).json()) as {
      hasLiveView: boolean
      expiresAt: number
    },
  /** Raises the monthly prices of plans and live view by this amount. */
  raisePrices: (by: number) => control('PUT', 'mark-up', by),
  /** Sets the user's payment cards, by their last four digits, and the amount that the user owes. */
  setWallet: ({ email }: { readonly email: string }, lastFour: readonly string[], arrears = 0) =>
    control('PUT', 'wallet', { email, arrears, cards: lastFour.map(cardWith) }),
  /** Simulates a fault on the connections of all open support chats. */
  breakSupportChats: (fault: LineFault) => control('POST', `support-chat/line/${fault}`),
  /** Returns all conversations with the support and their ratings, as the server has received them. */
  supportChats: async () => (await control('GET', 'support-chat')).json(),
  useUpPlan: (device: string) => control('POST', `devices/${encodeURIComponent(device)}/used-up`),
  bugReports: async () => (await (await control('GET', 'bug-reports')).json()) as string[],
  /** Returns the accepted requests to activate a new device, and those to start its setup. */
  onboarding: async () =>
    (await (await control('GET', 'onboarding')).json()) as Record<'activations' | 'starts', readonly unknown[]>,
  addMarkers: ({ email }: { readonly email: string }, count: number) => control('POST', 'markers', { email, count }),
  /** Returns the names of the user's markers, lines and areas on the map. */
  mapObjects: async ({ email }: { readonly email: string }) => {
    const objects = (await (await control('GET', `markers/${email}`)).json()) as { readonly name: string }[]
    return objects.map(({ name }) => name)
  },
  requests: async () => (await (await control('GET', 'requests')).json()) as string[],
}

/**
 * An empty browser storage, for tests of what the app shows only once per phone: `test.use({ storageState: newPhone })`
 */
export const newPhone = { cookies: [], origins: [] }

const minTapIntervalMs = 300

/** Resolves when the element has stopped moving. In a sheet that is still opening, a tap would miss the button. */
async function waitUntilStill(element: Element): Promise<void> {
  const animations = document.getAnimations().filter(({ effect }) => {
    const isOver = effect instanceof KeyframeEffect && effect.target?.contains(element)
    return isOver && effect.getComputedTiming().iterations !== Number.POSITIVE_INFINITY
  })
  const finished = Promise.allSettled(animations.map(({ finished }) => finished))
  await Promise.race([finished, new Promise(resolve => setTimeout(resolve, 2000))])
}

/** Makes `tap` wait a moment after the previous tap, like a person. The app ignores the second of two quick taps. */
function spaceOutTaps(page: Page): void {
  const locators = Object.getPrototypeOf(page.locator('html')) as Locator & { hasSpacedTaps?: true }
  if (locators.hasSpacedTaps) return
  const { tap } = locators
  let last = 0
  locators.hasSpacedTaps = true
  locators.tap = async function (this: Locator, options) {
    const remainingMs = last + minTapIntervalMs - Date.now()
    if (remainingMs > 0) await this.page().waitForTimeout(remainingMs)
    await this.evaluate(waitUntilStill, undefined, { timeout: options?.timeout ?? 0 })
    await tap.call(this, options)
    last = Date.now()
  }
}

/**
 * Makes `goBack` and `reload` reliable right after a page or dialog has closed. The app then goes back in the history
 * to remove the closed page. Meanwhile, Playwright's own `goBack` would have no effect, and `reload` would be
 * canceled.
 */
function makeNavigationReliable(page: Page): void {
  const reload = page.reload.bind(page)
  page.reload = options => reload(options).catch(() => reload(options))
  page.goBack = async () => {
    const step = page.evaluate(async () => {
      const isDone = new Promise(resolve => addEventListener('popstate', resolve, { once: true }))
      history.back()
      await isDone
    })
    // Doesn't wait forever for `popstate`: there is none if going back leaves the app.
    await Promise.race([step.catch(() => {}), page.waitForTimeout(3000)])
    return null
  }
}

/** Prepares a page for a test. Returns the list to which the page's errors will be added. */
export function preparePage(page: Page): readonly string[] {
  spaceOutTaps(page)
  makeNavigationReliable(page)
  const errors: string[] = []
  page.on('pageerror', error => errors.push(String(error)))
  page.on('console', message => {
    // Ignores the browser's own messages about failed requests, since many tests simulate such failures.
    const isLoggedByBrowser = /^Failed to load resource|^WebSocket connection|when fetching the script/.test(
      message.text(),
    )
    if (message.type() === 'error' && !isLoggedByBrowser) errors.push(message.text())
  })
  return errors
}

interface TestOptions {
  readonly expectedErrors: readonly RegExp[]
  /** Lets the service worker cache the whole app, for tests that open pages without a network. */
  readonly cachesApp: boolean
}

/** Every test starts with a reset local cloud, and fails if the page reports an unexpected error. */
export const test = base.extend<TestOptions, { localCloud: LocalCloud }>({
  localCloud: [
    // biome-ignore lint/correctness/noEmptyPattern: playwright reads from the pattern which fixtures this one needs.
    async ({}, use) => {
      localCloud = await startCloud()
      await use(localCloud)
      localCloud.stop()
    },
    { scope: 'worker' },
  ],
  // biome-ignore lint/correctness/noEmptyPattern: as above.
  baseURL: async ({}, use) => use(process.env.APP_URL),
  // biome-ignore lint/correctness/noEmptyPattern: as above.
  storageState: async ({}, use) => use(storageAfterNews(process.env.APP_URL ?? '')),
  cachesApp: [false, { option: true }],
  context: async ({ context, cachesApp, localCloud: { url, mediaUrl } }, use) => {
    const [name = '', value = ''] = cachePageOnlyCookie.split('=')
    if (!cachesApp) await context.addCookies([{ name, value, url: process.env.APP_URL }])
    await context.addInitScript(cloud => Object.assign(globalThis, { localCloudOfPage: cloud }), { url, mediaUrl })
    await use(context)
  },
  expectedErrors: [[], { option: true }],
  page: async ({ page, expectedErrors }, use) => {
    await cloud.reset()
    const errors = preparePage(page)
    await use(page)
    expect(errors.filter(error => !expectedErrors.some(pattern => pattern.test(error)))).toEqual([])
  },
})

export async function openApp(page: Page): Promise<void> {
  await page.goto('/')
  await page.locator('#launch').waitFor({ state: 'detached' })
}

/** Opens the app and signs in. Resolves when the home page is visible. */
export async function signIn(page: Page, account: { readonly email: string }): Promise<void> {
  await openApp(page)
  await signInHere(page, account)
}

/** Like `signIn`, but without "Remember me". */
export async function signInAsGuest(page: Page, account: { readonly email: string }): Promise<void> {
  await openApp(page)
  await signInHere(page, account, { isGuest: true })
}

/** Signs in from the launch page, which must be open. */
export async function signInHere(
  page: Page,
  { email }: { readonly email: string },
  { isGuest = false } = {},
): Promise<void> {
  await page.getByTestId('login-button').click()
  if (isGuest) await page.getByRole('checkbox', { name: 'Remember me' }).click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByTestId('loginPageForm-login-button').click()
  await page.getByTestId('home_tab').waitFor()
}

/** Simulates that the user opens another app for a moment. */
export const leaveAndReturn = (page: Page) =>
  page.evaluate(() => {
    for (const state of ['hidden', 'visible']) {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
      document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
    }
  })

export async function signOut(page: Page): Promise<void> {
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('accountLogOut').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
  await page.getByTestId('login-button').waitFor()
  // After a sign-out, the launch page shows a progress bar and can't be used until the phone has forgotten the session.
  await expect(page.getByRole('progressbar')).toHaveCount(0)
}

/**
 * Opens a page with samples of shared controls, to test states that are hard to reach in the app. The kit is the
 * collection of these pages.
 */
export async function openKit(page: Page, family: string): Promise<void> {
  await page.goto(`${process.env.KIT_URL}?family=${family}`)
  await page.getByRole('heading', { level: 2 }).first().waitFor()
}

export { accounts, expect, password }
