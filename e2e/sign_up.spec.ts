/*
 * Covers creating an account and the app lock that is offered after a login with a password or a
 * sign-up. `fillForm` enters a valid new user, and tests then change single fields to provoke a
 * message. `addScreenLock` gives the browser a virtual authenticator that a test can switch
 * between refusing and allowing; it has to be added before the app offers the lock. Reloading the
 * page plays a restart, after which the app is locked.
 */
import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, password, signIn, signOut, test } from './app'
import { findUserData, readStores } from './browser_storage'
import { sendFromNativeApp, simulateNativeApp, tapNotification } from './native_app'

const newUserEmail = 'anna.mueller@example.com'

/**
 * Fills in each text field but leaves the consent boxes alone, which the test in Europe checks
 * itself. `fill` replaces the old content, so calling this again resets fields that a test has
 * changed.
 */
async function fillForm(page: Page): Promise<void> {
  await page.getByLabel('First name').fill('Anna')
  await page.getByLabel('Last name').fill('Müller')
  await page.getByLabel('Email', { exact: true }).fill(newUserEmail)
  await page.getByLabel('Email again').fill(newUserEmail)
  await page.getByLabel('Phone number').fill('4155552671')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('Password again').fill(password)
}

test('signs up a new user despite invalid input and a lost response', async ({ page }) => {
  // Makes the weather announcement available again, to test that the new user doesn't see it. Instead, a hint shows
  // users without cameras where to add one.
  await page.addInitScript(() => localStorage.removeItem('weather_banner'))
  await cloud.setFlag('onboarding_coach_marks', true)
  await openApp(page)
  await page.getByTestId('login-signUp').tap()
  const signUp = page.getByTestId('signUp-actionSignUp')
  // Tapping the disabled button shows what is missing.
  await expect(signUp).toBeDisabled()
  // Playwright would wait until the button is enabled, so `force` skips that check. The tap has to
  // reach the page although the button is disabled.
  await signUp.tap({ force: true })
  await expect(page.getByLabel('First name')).toBeFocused()
  await expect(page.getByText('Fill this in.')).toHaveCount(4)
  await expect(page.getByText('Enter your phone number.')).toBeVisible()

  await page.getByLabel('First name').fill('A')
  await page.getByLabel('First name').press('Enter')
  await expect(page.getByLabel('Last name')).toBeFocused()
  await fillForm(page)
  // The form keeps its content when the user leaves and reopens it, except for the passwords.
  await page.goBack()
  await page.getByTestId('login-signUp').tap()
  await expect(page.getByLabel('Last name')).toHaveValue('Müller')
  await expect(page.getByLabel('Phone number')).toHaveValue('(415) 555-2671')
  await expect(page.getByLabel('Password', { exact: true })).toHaveValue('')
  await fillForm(page)
  // Changes one of the two addresses, so they differ until the second one follows. The address
  // belongs to an existing account, which the server reports after the tap.
  await page.getByLabel('Email', { exact: true }).fill(accounts.ranch.email)
  await expect(page.getByText('The two addresses don’t match.')).toBeVisible()
  await page.getByLabel('Email again').fill(accounts.ranch.email)
  await page.getByLabel('Password', { exact: true }).fill('Another#1')
  await page.getByLabel('Password again').fill('Another#1')
  await signUp.tap()
  await expect(page.getByText('There’s already an account with this address.')).toBeVisible()

  await fillForm(page)
  // The answer to one sign-up request gets lost, and later requests are answered. The button is
  // tapped just once, so the app has to find out by itself that it can go on, without claiming
  // that the address is taken.
  await cloud.break({ match: 'location-lookup/sign-up', line: 'lost', times: 1 })
  await signUp.tap()
  await expect(page.getByRole('heading', { name: 'Welcome!' })).toBeVisible()
  await page.getByRole('button', { name: 'Next' }).tap()
  await page.getByRole('dialog', { name: 'Start here' }).getByRole('button').tap()
  await page.getByTestId('profile_tab').click()
  await expect(page.getByTestId('account_personal_info')).toContainText('Anna Müller')
})

test.describe('in Europe', () => {
  // The time zone is the sole setting that tells the app about Europe here. It decides about the
  // consent boxes and about the country of a phone number without a prefix.
  test.use({ timezoneId: 'Europe/Berlin' })

  test('asks for consent to the terms, accepts a German phone number, and turns on the app lock', async ({ page }) => {
    await addScreenLock(page)
    await openApp(page)
    await page.getByTestId('login-signUp').tap()
    await fillForm(page)
    await page.getByLabel('Phone number').fill('1512 3456789')
    const signUp = page.getByTestId('signUp-actionSignUp')
    await signUp.tap({ force: true })
    await expect(page.getByText('Check both boxes to sign up.')).toBeVisible()
    // `all` doesn't wait for elements, but the message about the boxes is already visible, so the
    // form is there.
    for (const box of await page.getByRole('checkbox').all()) await box.check()
    await signUp.tap()
    await page.getByRole('button', { name: 'Turn on' }).tap()
    await expect(page.getByRole('heading', { name: 'Welcome!' })).toBeVisible()
    // Arrives while the welcome page is open. The app must not leave the sign-up for the link, but
    // explain why it doesn't open it.
    await tapNotification(page, 'com.quarrow.cam://home')
    await expect(page.getByText('Finish signing up to open the link.')).toBeVisible()
    await page.getByRole('button', { name: 'Next' }).tap()
    await page.getByTestId('profile_tab').click()
    await page.getByTestId('account_personal_info').tap()
    await expect(page.getByRole('button', { name: 'Country: Germany' })).toBeVisible()
    // The setting has to survive a restart, so it is read after a reload instead of from the
    // running page.
    await page.reload()
    await page.getByTestId('profile_tab').click()
    await page.getByTestId('account_app_settings').tap()
    await expect(page.getByTestId('app_settings_biometry')).toBeChecked()
  })
})

/**
 * Simulates a phone with a screen lock that can provide keys. The simulation ends when the page is closed, so tests
 * reload the page to simulate a restart of the app.
 */
async function addScreenLock(page: Page) {
  const browser = await page.context().newCDPSession(page)
  await browser.send('WebAuthn.enable')
  // "internal" stands for an authenticator built into the device, and `hasPrf` lets it derive the
  // keys. With a verified user and automatic presence, it answers each request without any input.
  const { authenticatorId } = await browser.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      ctap2Version: 'ctap2_1',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      hasPrf: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  })
  return {
    /** Makes unlocking fail, after a short timeout. */
    refuse: async () => {
      // Without presence, a request isn't refused but stays open until it times out. The timeout
      // is therefore cut to 1000 ms, so that the test doesn't have to wait for the app's own
      // limit.
      await browser.send('WebAuthn.setAutomaticPresenceSimulation', { authenticatorId, enabled: false })
      // Init scripts run when a document loads, so this takes effect with the next reload, and
      // tests call `refuse` before it. `allow` doesn't undo the short timeout, which doesn't
      // matter once requests are answered immediately.
      await page.addInitScript(() => {
        // `get` needs `navigator.credentials` as its `this`; called without the binding, it would
        // throw.
        const get = navigator.credentials.get.bind(navigator.credentials)
        navigator.credentials.get = options => {
          if (options?.publicKey) options.publicKey.timeout = 1000
          return get(options)
        }
      })
    },
    allow: () => browser.send('WebAuthn.setAutomaticPresenceSimulation', { authenticatorId, enabled: true }),
  }
}

test('unlocks the app only with the phone’s screen lock, and offers the password otherwise', async ({ page }) => {
  const screenLock = await addScreenLock(page)
  await signIn(page, accounts.cabin)
  // The app offers to use the screen lock right after a sign-in with a password.
  await page.getByRole('button', { name: 'Turn on' }).tap()
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  const stored = await readStores(page)
  // Exactly one entry belongs to the app lock, so turning it on has really stored something.
  expect(Object.keys(stored).filter(place => place.endsWith('.biometry'))).toHaveLength(1)

  const before = (await cloud.requests()).length
  await page.reload()
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  // The restart must get by with the screen lock: a login request would mean that the password had
  // been used.
  expect((await cloud.requests()).slice(before).filter(request => request.includes('login'))).toEqual([])
  await expect(page.getByTestId('deviceList_logo')).toHaveCSS('outline-style', 'none')

  await screenLock.refuse()
  await page.reload()
  await expect(page.getByText('That didn’t unlock the app.')).toBeVisible()
  await expect(page.getByLabel('Email')).toHaveValue(accounts.cabin.email)
  await screenLock.allow()
  // A failed unlock isn't final. The login page offers it again, next to the form for the
  // password.
  await page.getByTestId('login_unlock').tap()
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  await signOut(page)
  // The entry of the app lock must be gone with the sign-out, while these two are kept for the
  // next login.
  const surviving = ['secure/texts/user.biometryRequestedKey', 'secure/texts/user.email']
  await expect.poll(() => findUserData(page)).toEqual(surviving)
})

test('ends the previous user’s notifications if somebody else logs in on the page of the app lock', async ({
  page,
}) => {
  const screenLock = await addScreenLock(page)
  await simulateNativeApp(page)
  await signIn(page, accounts.cabin)
  // Expects a user who has just logged in with a password, as the app then offers the lock. It
  // ends with such a login, so it can be called twice in a row.
  const logInOnLockedPage = async ({ email }: { readonly email: string }) => {
    await page.getByRole('button', { name: 'Turn on' }).tap()
    await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
    await screenLock.refuse()
    await page.reload()
    await expect(page.getByText('That didn’t unlock the app.')).toBeVisible()
    // Arrives while the app is locked, when it isn't yet clear who will log in. Whether it is
    // shown depends on that user.
    await sendFromNativeApp(page, 'inAppMessage', 'The gate is open')
    await page.getByLabel('Email').fill(email)
    await page.getByLabel('Password', { exact: true }).fill(password)
    await page.getByTestId('loginPageForm-login-button').click()
    // The lock works again before the next call, which has to turn it on for the new login.
    await screenLock.allow()
  }
  const removedChannels = async () =>
    (await cloud.requests()).filter(request => request.startsWith('DELETE /push/channels/'))
  // The same user comes back: the message appears, and their push channel stays.
  await logInOnLockedPage(accounts.cabin)
  await expect(page.getByText('The gate is open')).toBeVisible()
  expect(await removedChannels()).toEqual([])
  // Somebody else logs in: the channel of the previous user is removed once, and the message meant
  // for them isn't shown. The home page has to be open before that, since the login page wouldn't
  // show it either.
  await logInOnLockedPage(accounts.europe)
  await page.getByTestId('home_tab').waitFor()
  await expect.poll(removedChannels).toHaveLength(1)
  await expect(page.getByText('The gate is open')).toHaveCount(0)
})
