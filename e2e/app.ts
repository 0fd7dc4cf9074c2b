import { test as base, expect, type Locator, type Page } from '@playwright/test'
import { accounts, password } from '../local_cloud/accounts'
import type { FeederSwitches } from '../local_cloud/families/feeders'
import type { Fault } from '../local_cloud/faults'
import type { LiveSwitches, LiveViewAccount } from '../local_cloud/live/live_views'
import type { Letter, Notification } from '../local_cloud/push/inboxes'
import { type LocalCloud, startCloud } from '../local_cloud/start_cloud'
import type { LineFault } from '../local_cloud/support/listener'
import { keepsPage, knowingNews } from './chromium'

/** Of this worker. Its journeys run one after the other. */
let localCloud: LocalCloud | undefined

async function control(...wish: Parameters<LocalCloud['control']>): Promise<Response> {
  if (!localCloud) throw new Error('There is no local cloud yet')
  return localCloud.control(...wish)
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

/** The local cloud as a journey handles it. */
export const cloud = {
  reset: () => control('POST', 'reset'),
  break: (fault: Fault) => control('POST', 'faults', fault),
  mend: () => control('DELETE', 'faults'),
  setFlag: (key: string, isOn: boolean) => control('PUT', `flags/${key}`, isOn),
  /** Ends what was given out so far: `access`, `refresh` or `media` tokens, or signed `link`s. */
  expire: (kind: 'access' | 'refresh' | 'media' | 'link') => control('POST', `expire/${kind}`),
  /** Ends all sessions, as after a new password or for a stolen phone. */
  revoke: () => control('POST', 'revoke'),
  /** Milliseconds that a device takes for one step. */
  setPace: (paceMs: number) => control('PUT', 'pace', paceMs),
  /** Milliseconds that the bank takes for a charge. */
  setBankPace: (bankMs: number) => control('PUT', 'bank-pace', bankMs),
  /** What a device reports from now on, by the cloud's words. */
  letReport: (device: string, events: readonly string[]) =>
    control('PUT', `devices/${encodeURIComponent(device)}/reports`, events),
  /** Whether a device is just being set up. */
  setBeingActivated: (device: string, isOn: boolean) =>
    control('PUT', `devices/${encodeURIComponent(device)}/being-activated`, isOn),
  runOutOfPhotos: (device: string) => control('POST', `devices/${encodeURIComponent(device)}/low-photos`),
  /** How a feeder is from now on, and how what it does next ends. */
  setFeeder: (name: string, switches: FeederSwitches) =>
    control('PUT', `feeders/${encodeURIComponent(name)}`, switches),
  offer: (device: string, { email }: { readonly email: string }) =>
    control('POST', `devices/${encodeURIComponent(device)}/offer`, { email }),
  setOldestAppVersion: (version: string) => control('PUT', 'oldest-app-version', version),
  /** What can go wrong between viewers and cameras: see `LiveSwitches`. */
  setLiveView: (switches: Partial<LiveSwitches>) => control('PUT', 'live-view', switches),
  /** What the cameras that are watched tell the cloud. */
  reportOfCameras: (state: string, error: string) => control('POST', 'live-view/report', { state, error }),
  liveView: async () => (await (await control('GET', 'live-view')).json()) as LiveViewAccount,
  /** Devices that take no settings from now on, by their names. */
  refuseSettings: (names: readonly string[]) => control('PUT', 'refusing-devices', names),
  /** The user's cameras send photos now. Gives their guids. */
  takePhotos: async ({ email }: { readonly email: string }, count: number) =>
    (await (await control('POST', 'photos', { email, count })).json()) as string[],
  /** A message of the inbox: see `Letter`. */
  sendMessage: ({ email }: { readonly email: string }, letter: Letter) =>
    control('POST', 'messages', { email, ...letter }),
  notify: ({ email }: { readonly email: string }, notification: Notification) =>
    control('POST', 'notifications', { email, ...notification }),
  charges: async () => (await (await control('GET', 'charges')).json()) as { amount: number; what: string }[],
  /** A device brings free live minutes along. */
  giveLiveView: (device: string) => control('POST', `devices/${encodeURIComponent(device)}/gift`),
  /** What the cloud has of a device's plan. */
  plan: async (device: string) =>
    (await (await control('GET', `devices/${encodeURIComponent(device)}/plan`)).json()) as { hasLiveView: boolean },
  /** What all prices go up by. */
  raisePrices: (by: number) => control('PUT', 'mark-up', by),
  /** Cards by their last four digits, and what the user owes. */
  setWallet: ({ email }: { readonly email: string }, lastFour: readonly string[], arrears = 0) =>
    control('PUT', 'wallet', { email, arrears, cards: lastFour.map(cardWith) }),
  /** What happens now to the lines of all open chats. */
  spoilChatLines: (fault: LineFault) => control('POST', `support-chat/line/${fault}`),
  /** What the support has of all conversations. */
  supportChats: async () => (await control('GET', 'support-chat')).json(),
  useUpPlan: (device: string) => control('POST', `devices/${encodeURIComponent(device)}/used-up`),
  bugReports: async () => (await (await control('GET', 'bug-reports')).json()) as string[],
  /** What the cloud has accepted of devices that are set up. */
  onboarding: async () =>
    (await (await control('GET', 'onboarding')).json()) as Record<'activations' | 'starts', readonly unknown[]>,
  addMarkers: ({ email }: { readonly email: string }, count: number) => control('POST', 'markers', { email, count }),
  /** The names of the user's markers, lines and areas. */
  mapObjects: async ({ email }: { readonly email: string }) => {
    const objects = (await (await control('GET', `markers/${email}`)).json()) as { readonly name: string }[]
    return objects.map(({ name }) => name)
  },
  requests: async () => (await (await control('GET', 'requests')).json()) as string[],
}

/** For journeys that are about what a phone tells once: `test.use({ storageState: newPhone })` */
export const newPhone = { cookies: [], origins: [] }

const lookMs = 300

/** Whatever lies in a sheet that still rises is in another place when the finger comes down. */
async function hasArrived(element: Element): Promise<void> {
  const moving = document.getAnimations().filter(({ effect }) => {
    const isOver = effect instanceof KeyframeEffect && effect.target?.contains(element)
    return isOver && effect.getComputedTiming().iterations !== Number.POSITIVE_INFINITY
  })
  const arrived = Promise.allSettled(moving.map(({ finished }) => finished))
  await Promise.race([arrived, new Promise(resolve => setTimeout(resolve, 2000))])
}

/** A person looks at what a tap has done before the next one. To the app, two at once are a slip of the finger. */
function tapLikeAPerson(page: Page): void {
  const locators = Object.getPrototypeOf(page.locator('html')) as Locator & { isPatient?: true }
  if (locators.isPatient) return
  const { tap } = locators
  let last = 0
  locators.isPatient = true
  locators.tap = async function (this: Locator, options) {
    const early = last + lookMs - Date.now()
    if (early > 0) await this.page().waitForTimeout(early)
    await this.evaluate(hasArrived, undefined, { timeout: options?.timeout ?? 0 })
    await tap.call(this, options)
    last = Date.now()
  }
}

/**
 * A moment after something has closed, the app takes back its entry of the history, and that may fall on what a journey
 * asks of the browser: Playwright's own way back would lead to the same entry, and a reload be dropped.
 */
function keepStepsApart(page: Page): void {
  const reload = page.reload.bind(page)
  page.reload = options => reload(options).catch(() => reload(options))
  page.goBack = async () => {
    const step = page.evaluate(async () => {
      const isDone = new Promise(resolve => addEventListener('popstate', resolve, { once: true }))
      history.back()
      await isDone
    })
    // Out of the app nothing tells of it.
    await Promise.race([step.catch(() => {}), page.waitForTimeout(3000)])
    return null
  }
}

interface JourneyOptions {
  readonly expectedErrors: readonly RegExp[]
  /** Where the app opens without a network, or pages that weren't open before. */
  readonly keepsApp: boolean
}

/** Every journey starts with a fresh cloud, and fails when the page reports an error that it didn't expect. */
export const test = base.extend<JourneyOptions, { localCloud: LocalCloud }>({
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
  storageState: async ({}, use) => use(knowingNews(process.env.APP_URL ?? '')),
  keepsApp: [false, { option: true }],
  context: async ({ context, keepsApp, localCloud: { url, mediaUrl } }, use) => {
    const [name = '', value = ''] = keepsPage.split('=')
    if (!keepsApp) await context.addCookies([{ name, value, url: process.env.APP_URL }])
    await context.addInitScript(cloud => Object.assign(globalThis, { localCloudOfPage: cloud }), { url, mediaUrl })
    await use(context)
  },
  expectedErrors: [[], { option: true }],
  page: async ({ page, expectedErrors }, use) => {
    await cloud.reset()
    tapLikeAPerson(page)
    keepStepsApart(page)
    const errors: string[] = []
    page.on('pageerror', error => errors.push(String(error)))
    page.on('console', message => {
      // The browser notes every refused request itself; whether the app copes is what the journey shows.
      const isBrowsersNote = /^Failed to load resource|^WebSocket connection|when fetching the script/.test(
        message.text(),
      )
      if (message.type() === 'error' && !isBrowsersNote) errors.push(message.text())
    })
    await use(page)
    expect(errors.filter(error => !expectedErrors.some(pattern => pattern.test(error)))).toEqual([])
  },
})

export async function openApp(page: Page): Promise<void> {
  await page.goto('/')
  await page.locator('#launch').waitFor({ state: 'detached' })
}

/** Signs in by hand; ends when the home page is there. */
export async function signIn(page: Page, account: { readonly email: string }): Promise<void> {
  await openApp(page)
  await signInHere(page, account)
}

/** From the launch page, which is open. */
export async function signInHere(page: Page, { email }: { readonly email: string }): Promise<void> {
  await page.getByTestId('login-button').click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByTestId('loginPageForm-login-button').click()
  await page.getByTestId('home_tab').waitFor()
}

export async function signOut(page: Page): Promise<void> {
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('accountLogOut').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
  await page.getByTestId('login-button').waitFor()
  // The launch page is there before all is cleared, but can't be used yet.
  await expect(page.getByRole('progressbar')).toHaveCount(0)
}

/** Opens the kit's samples of one family: for what no journey through the app reaches in all its states. */
export async function openKit(page: Page, family: string): Promise<void> {
  await page.goto(`${process.env.KIT_URL}?family=${family}`)
  await page.getByRole('heading', { level: 2 }).first().waitFor()
}

export { accounts, expect, password }
