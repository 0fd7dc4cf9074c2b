/*
 * Drives the app in a browser through the life of a session: signing in as a user or a guest,
 * restarts, outages, refusals by the server, and the ways a session ends. The tests steer the
 * server through `cloud`, act in the page, and then compare what the user sees, which requests
 * `cloud` has recorded, or what is left in the browser's storage and memory. Pages of one
 * `context` share their storage, so a second page can play another window or the next start of the
 * app. Several tests first make sure that data exists, since a check that it is gone would
 * otherwise prove nothing.
 */
import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, password, signIn, signInAsGuest, signInHere, signOut, test } from './app'
import { findUserData, waitUntilStored } from './browser_storage'
import { keepCuttingDatabases } from './lost_databases'
import { openLink, simulateNativeApp } from './native_app'

test('stays signed in after a restart, and removes all user data on sign-out', async ({ page }) => {
  await keepCuttingDatabases(page)
  await signIn(page, accounts.cabin)
  await expect(page.getByText('Back Porch').or(page.getByTestId(/deviceList_device_card/).first())).toBeVisible()
  await page.reload()
  await page.getByTestId('home_tab').waitFor()

  // Closes the app before its token expires, because an open app would renew the token by itself.
  await page.goto('about:blank')
  await cloud.expire('access')
  await openApp(page)
  await page.getByTestId('home_tab').waitFor()
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  // The log covers the whole test, including the reload with a valid token. One renewal is allowed
  // for the expired token, however many requests of the new start need it.
  expect((await cloud.requests()).filter(request => request.includes('refresh-token')).length).toBeLessThanOrEqual(1)
  // The flags without a user are only loaded before the sign-in: they would replace those of the user for a moment.
  expect((await cloud.requests()).filter(request => request.includes('/flags/api/v1/flags/'))).toHaveLength(1)
  // Remembers the first user's cards for the comparison at the end. `allTextContents` doesn't
  // wait, so the line above has to see a card first.
  const ownCards = await page.getByTestId(/deviceList_device_card/).allTextContents()

  await signOut(page)
  // The deletion may still be running when the login button shows, hence the poll. The email
  // address stays on purpose: the login form is filled with it below.
  await expect.poll(() => findUserData(page)).toEqual(['secure/texts/user.email'])

  await page.getByTestId('login-button').click()
  await expect(page.getByLabel('Email')).toHaveValue(accounts.cabin.email)
  await page.getByLabel('Email').fill(accounts.europe.email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByTestId('loginPageForm-login-button').click()
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  // Runs after a card of the second user is visible, because a count of 0 would also hold on a
  // page that is still empty.
  for (const card of ownCards) await expect(page.getByText(card, { exact: true })).toHaveCount(0)
})

/**
 * Each entry signs in and returns a second function that ends the session. The two steps are
 * separate so that the test can wait in between until there is data to delete.
 */
const endings = {
  'a sign-out': async (page: Page) => {
    await signIn(page, accounts.cabin)
    return async () => {
      await page.getByTestId('profile_tab').click()
      await page.getByTestId('accountLogOut').click()
      await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
    }
  },
  'the deletion of the account': async (page: Page) => {
    await signIn(page, accounts.cabin)
    return async () => {
      await page.getByTestId('profile_tab').click()
      await page.getByTestId('moreVertical').tap()
      await page.getByRole('menuitem', { name: 'Delete account' }).tap()
      await page.getByLabel('Password', { exact: true }).fill(password)
      // Starts listening before the tap, or a fast request could be missed. It resolves when the
      // request is sent, not when it is answered, so the page may be closed while the account is
      // still being deleted.
      const isAsked = page.waitForRequest(/passwordconfirmation/)
      await page.getByRole('button', { name: 'Delete account' }).tap()
      await isAsked
    }
  },
  'the revocation of the session': async (page: Page) => {
    await signIn(page, accounts.cabin)
    // Ends the session on the server alone. Nothing is tapped in the page, which is closed right
    // afterwards, so the next start may be the first to learn of it.
    return () => cloud.revoke()
  },
  'the session of a guest': async (page: Page) => {
    await signInAsGuest(page, accounts.cabin)
    // Nothing to do here: a guest's session ends with the window, which the test closes next.
    return async () => {}
  },
} as const

test.describe('leaves no user data on the phone, also if the app is closed immediately, after', () => {
  // Accepts errors that end in ": 401" or ": 403", as a server gives for an ended session. One
  // that ends in ": 500" would still count as unexpected.
  test.use({ expectedErrors: [/: 40[13]$/] })

  for (const [ending, begin] of Object.entries(endings))
    test(ending, async ({ page, context }) => {
      const end = await begin(page)
      await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
      // Waits for the cameras and then the pictures to be stored. If the session ended earlier,
      // the empty result at the end could come from data that was never written.
      await waitUntilStored(page, 'CamerasDB')
      await expect.poll(async () => (await findUserData(page)).some(place => place === 'user.pictures')).toBe(true)
      // If the phone ends the app while it deletes a folder, only these files may be left.
      await page.evaluate(async () => {
        const root = await navigator.storage.getDirectory()
        await root.getDirectoryHandle('user.former.picture_uses', { create: true })
      })
      await end()
      // Closes the page without waiting for the clean-up. What the old page didn't manage to
      // delete, the next start in the same context has to delete.
      await page.close()
      const next = await context.newPage()
      await openApp(next)
      await next.getByTestId('login-button').waitFor()
      // Two entries may outlive the session: the email address and the reason for its end. The
      // pattern is anchored on both sides, so "secure/texts/user.email" passes, but
      // "user.pictures" or a longer name such as "secure/texts/user.email_old" is reported.
      const survives = (place: string) => /^secure\/texts\/user\.(email|end_reason)$/.test(place)
      await expect.poll(async () => (await findUserData(next)).filter(place => !survives(place))).toEqual([])
    })
})

test('signs out in all windows', async ({ page, context }) => {
  await signIn(page, accounts.cabin)
  // A page of the same context shares the session, so it opens signed in without a login of its
  // own.
  const other = await context.newPage()
  await openApp(other)
  await expect(other.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  await page.bringToFront()
  await signOut(page)
  // Nobody touches this window after the sign-out in the first one, so it has to notice the change
  // by itself.
  await other.getByTestId('login-button').waitFor()
})

test('deletes a guest’s data when their window is closed, although another one is open', async ({ page, context }) => {
  await openApp(page)
  const guestPage = await context.newPage()
  await signInAsGuest(guestPage, accounts.cabin)
  await expect(guestPage.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  await guestPage.close()
  // The open window may reload during the clean-up, and reading its storage then fails. The
  // placeholder turns such a failure into a result that differs from the empty list, so the poll
  // tries again instead of ending the test.
  await expect.poll(() => findUserData(page).catch(() => ['reloading'])).toEqual([])
  await page.getByTestId('login-button').click()
  // After a user's sign-out, the form is filled with their address; a guest must not leave even
  // that.
  await expect(page.getByLabel('Email')).toHaveValue('')
})

test('keeps nothing of a guest in memory after the sign-out', async ({ page }) => {
  await signInAsGuest(page, accounts.cabin)
  await expect(page.getByText('Pine Hollow', { exact: true })).toBeVisible()
  await page.getByTestId('gallery_tab').tap()
  await expect(page.getByTestId(/^gallery_page_media_item/).first()).toBeVisible()
  // Proves that the search finds the texts while the guest is signed in. Without this, a broken
  // search would return an empty list and pass the check after the sign-out.
  expect(await findObjectsWith(page, ['Pine Hollow', accounts.cabin.email])).not.toEqual([])
  await signOut(page)
  // React keeps the previous state of a component until it renders again.
  await page.getByTestId('login-button').tap()
  await expect(page.getByLabel('Email')).toBeVisible()
  await expect.poll(() => findObjectsWith(page, ['Pine Hollow', accounts.cabin.email])).toEqual([])
})

/**
 * Returns the property names of all objects in the page's memory that contain one of the texts, except for analytics
 * events: in tests, they aren't sent, but stay in memory.
 */
async function findObjectsWith(page: Page, texts: readonly string[]): Promise<string[]> {
  // Searching the heap needs the DevTools protocol, which Playwright offers for Chromium only.
  const browser = await page.context().newCDPSession(page)
  const { result: prototype } = await browser.send('Runtime.evaluate', { expression: 'Object.prototype' })
  // Asks for all live objects that inherit from `Object.prototype`, which includes arrays and
  // class instances, but not objects made with `Object.create(null)`. The result is a handle to an
  // array that stays in the page.
  const { objects } = await browser.send('Runtime.queryObjects', { prototypeObjectId: prototype.objectId ?? '' })
  // This function is turned into source text below and runs in the page, so it can't use any
  // variable from outside its own body. That is why the texts come in as a parameter.
  const find = (all: readonly object[], wanted: readonly string[]) =>
    all.flatMap(each => {
      // Reads descriptors instead of values so that no getter of the app runs; for a getter,
      // `value` is undefined and is skipped. Nested objects need no recursion, since they are in
      // the list themselves.
      const properties = Object.entries(Object.getOwnPropertyDescriptors(each))
      const isFound = properties.some(
        ([, { value }]) => typeof value === 'string' && wanted.some(text => value.includes(text)),
      )
      // Joins the names to show in a failed test which kind of object was left: `{ id: 7, name:
      // 'Pine Hollow' }` gives "id,name". The analytics events are recognized by their property
      // names, too.
      const names = properties.map(([name]) => name).join()
      return isFound && !/Email Address|\$email/.test(names) ? [names] : []
    })
  // Calls the function with the array as `this`, so the objects stay in the page and just the list
  // of names is copied to the test.
  const { result: found } = await browser.send('Runtime.callFunctionOn', {
    objectId: objects.objectId ?? '',
    functionDeclaration: `function (texts) { return (${find})(this, texts) }`,
    arguments: [{ value: texts }],
    returnByValue: true,
  })
  // The handles of the session would keep the objects alive. As the caller polls, each search has
  // to let go of them before the next one.
  await browser.detach()
  return found.value
}

test('explains each sign-in error, and keeps the input', async ({ page, context }) => {
  await openApp(page)
  await page.getByTestId('login-button').click()
  // Fills in both fields each time and returns right after the click. The caller waits for the
  // message, whose text differs from one attempt to the next, so an old message can't pass for a
  // new one.
  const login = async (email: string, passwordInput: string) => {
    await page.getByLabel('Email').fill(email)
    await page.getByLabel('Password', { exact: true }).fill(passwordInput)
    await page.getByTestId('loginPageForm-login-button').click()
  }
  const message = page.getByRole('status')

  await login(accounts.cabin.email, 'wrong')
  await expect(page.getByText('Wrong email or password')).toBeVisible()
  await login(accounts.locked.email, password)
  await expect(message).toContainText('locked for a while')
  await login(accounts.lockedByAdmin.email, password)
  await expect(message).toContainText('Contact Support')
  await cloud.break({ match: 'location-lookup/login', status: 500 })
  await login(accounts.cabin.email, password)
  await expect(message).toContainText('didn’t work')
  // Removes the first fault before the next one is set, so that the cut connection isn't hidden
  // behind the status 500.
  await cloud.mend()
  await cloud.break({ match: 'location-lookup/login', line: 'cut' })
  await login(accounts.cabin.email, password)
  await expect(message).toContainText('No answer came')
  await context.setOffline(true)
  await login(accounts.cabin.email, password)
  await expect(message).toContainText('offline')

  // The last attempts used the right password, and all of them failed. Both fields must still hold
  // that input, so that the user can simply try again.
  await expect(page.getByLabel('Email')).toHaveValue(accounts.cabin.email)
  await expect(page.getByLabel('Password', { exact: true })).toHaveValue(password)
})

test.describe('an outage', () => {
  test.use({ expectedErrors: [/./] })

  test('at the start leaves the user signed in, with cached data', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await waitUntilStored(page, 'CamerasDB')
    // Set after the first sign-in and after the cameras are stored. With the expired token, the
    // renewal fails as well, but a 503 says nothing about the session, so the user must stay
    // signed in.
    await cloud.break({ match: '/api/', status: 503 })
    // Opens the app again a day later, when the access token has expired.
    await page.clock.install({ time: Date.now() + 24 * 60 * 60_000 })
    await page.reload()
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await expect(page.getByRole('status').getByText('couldn’t be refreshed')).toBeVisible()
    await cloud.mend()
    await page.reload()
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
  })
})

test('shows the launch page if the server ends the session while the home page is open', async ({ page }) => {
  await signIn(page, accounts.cabin)
  // Unlike the 503 of an outage, a 403 for the renewal ends the session. The delay of 3 seconds
  // lets the home page open from stored data first, so the answer arrives while the user is
  // looking at it.
  await cloud.break({ match: 'refresh-token', status: 403, delayMs: 3000 })
  await page.clock.install({ time: Date.now() + 24 * 60 * 60_000 })
  await page.reload()
  await page.getByTestId('home_tab').waitFor()
  await page.getByTestId('login-button').waitFor()
  await expect(page.getByRole('status')).toContainText('logged out')
})

test('opens the demo without requests to the server', async ({ page }) => {
  await openApp(page)
  // Remembers the length of the log, so that `slice(before)` leaves just the requests made since.
  // If 4 were recorded before the tap, the check starts with the fifth.
  const before = (await cloud.requests()).length
  await page.getByTestId('login-demo').click()
  await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(2)
  // Feature flags and the version check are left out, as they belong to the start of the app
  // rather than to the demo.
  const requests = (await cloud.requests()).slice(before).filter(request => !/flags|versions\/all/.test(request))
  expect(requests).toEqual([])
  await page.getByRole('button', { name: 'Leave demo' }).click()
  await page.getByTestId('login-button').waitFor()
})

test('doesn’t open the demo late if the user has stopped waiting for it and logged in', async ({ page }) => {
  let load = () => {}
  // Hands the promise's `resolve` to the test. The executor runs immediately, so `load` is the
  // real function before the route below can use it, and the script is held back until the test
  // calls it.
  const isLoaded = new Promise<void>(resolve => {
    load = resolve
  })
  await page.route(/demo_interceptor.*\.js$/, route => isLoaded.then(() => route.continue()))
  await openApp(page)
  await page.getByTestId('login-demo').click()
  await page.getByRole('button', { name: 'Stop waiting' }).click()
  await signInHere(page, accounts.cabin)
  // Listens before the script is released. Waiting for the end of the download then ensures that
  // the demo had its chance to open late.
  const demo = page.waitForResponse(/demo_interceptor.*\.js$/)
  load()
  await (await demo).finished()
  // In the demo, "Log out" would only leave the demo.
  await signOut(page)
  // A real sign-out outlasts a reload. If the demo had covered the session, leaving it would have
  // kept the user signed in, and the login button would be missing here.
  await page.reload()
  await expect(page.getByTestId('login-button')).toBeVisible()
})

test.describe('with a server that refuses this version', () => {
  // The server also refuses the request for the feature flags, which the app sends at the same time.
  test.use({ expectedErrors: [/401/] })

  test('asks the user to update an unsupported version', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await cloud.setOldestAppVersion('99.0.0')
    const before = (await cloud.requests()).length
    await page.reload()
    await expect(page.getByRole('button', { name: 'Update' })).toBeVisible()
    // Checked once the button is visible, when the app has already dealt with the refusal. An
    // unsupported version must not try to cure the 401 by renewing the token.
    expect((await cloud.requests()).slice(before).filter(request => request.includes('refresh-token'))).toEqual([])
  })

  test('keeps asking for the update if a linked photo arrives later', async ({ page }) => {
    await simulateNativeApp(page)
    await signIn(page, accounts.cabin)
    const [guid] = await cloud.takePhotos(accounts.cabin, 1)
    await cloud.setOldestAppVersion('99.0.0')
    // Holds back the answer about the version and slows down the photo. The order is then fixed:
    // the link opens, the photo is requested, the refusal arrives, and the photo comes last.
    await cloud.break({ match: 'versions/all', line: 'wait' })
    await cloud.break({ match: 'file-manager', delayMs: 3000 })
    await page.reload()
    await page.getByTestId('home_tab').waitFor()
    const photo = page.waitForResponse(response => response.url().includes(String(guid)))
    await openLink(page, `quarrowcam://media/1?imageGuid=${guid}`)
    // The app only learns that its version is no longer supported while the photo is loading.
    await expect.poll(async () => (await cloud.requests()).some(request => request.includes(String(guid)))).toBe(true)
    await cloud.mend()
    const update = page.getByRole('button', { name: 'Update' })
    await expect(update).toBeVisible()
    await photo
    // Gives the app a moment to react to the photo. Without the pause, the check could pass just
    // before the photo replaces the request to update.
    await page.waitForTimeout(300)
    await expect(update).toBeVisible()
  })

  test('opens the new version if it’s already on the phone', async ({ page }) => {
    await openApp(page)
    // The new version is opened from a cache, which needs a service worker in control of the page.
    // It takes control some time after the first load.
    await expect.poll(() => page.evaluate(() => navigator.serviceWorker.controller !== null)).toBe(true)
    await cloud.setOldestAppVersion('99.0.0')
    // Delays the refusal by 2 seconds, which leaves time to put the new version into the cache
    // after the reload.
    await cloud.break({ match: 'versions/all', delayMs: 2000 })
    await page.reload()
    await page.evaluate(async () => {
      const next = await caches.open('app-next')
      await next.put('/', new Response('<title>Next version</title>', { headers: { 'content-type': 'text/html' } }))
      // Stored last, because this entry marks the cache as complete; the page itself has to be
      // there by then.
      await next.put('/complete', new Response('99'))
    })
    await expect(page).toHaveTitle('Next version')
  })
})

test('sends a link to reset a forgotten password', async ({ page }) => {
  await openApp(page)
  await page.getByTestId('login-button').click()
  await page.getByLabel('Email').fill('nobody@example.com')
  await page.getByRole('button', { name: 'No account yet?' }).click()
  await expect(page.getByLabel('Email', { exact: true })).toHaveValue('nobody@example.com')
  await page.goBack()
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  // Selects the form by its button, so that the "Email" field of the login form can't be meant.
  const form = page.locator('form', { hasText: 'Send link' })
  await expect(form.getByLabel('Email')).toHaveValue('nobody@example.com')
  await form.getByRole('button', { name: 'Send link' }).click()
  // The wording is conditional, so the page doesn't reveal whether the address has an account.
  await expect(page.getByText('If nobody@example.com has an account')).toBeVisible()
  await page.getByRole('button', { name: 'Done' }).click()
  await expect(page.getByTestId('loginPageForm-login-button')).toBeVisible()
})

test('keeps the bottom of a page above an on-screen keyboard that covers the page, as on iPhones', async ({ page }) => {
  await openApp(page)
  const app = page.locator('#app')
  const press = (height: number, offsetTop: number) =>
    page.evaluate(
      values => {
        // A desktop browser has no on-screen keyboard, so the values are replaced on the viewport
        // object itself, where they hide the built-in getters. They must be configurable, or the
        // second call of `press` would throw.
        const view = window.visualViewport as VisualViewport
        for (const [name, value] of Object.entries(values)) {
          Object.defineProperty(view, name, { value, configurable: true })
        }
        // Changing the properties triggers nothing, so the event that a real keyboard causes has
        // to be sent by hand.
        view.dispatchEvent(new Event('resize'))
      },
      { height, offsetTop },
    )
  await press(480, 40)
  // The visible part starts 40 pixels down and is 480 high, and the app must fill exactly that.
  // The box is read once without a retry, so the layout has to follow the event immediately.
  expect(await app.boundingBox()).toMatchObject({ y: 40, height: 480 })
  await press(844, 0)
  expect(await app.boundingBox()).toMatchObject({ y: 0, height: 844 })
})
