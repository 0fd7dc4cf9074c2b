/*
 * Checks what is left in the browser's storage after its processes have been killed. Both tests
 * wait until the user's data is really stored, kill the browser, start it again with the same
 * folder and open the app. Then they poll the storage until nothing but the permitted entries is
 * left.
 */
import type { Page } from '@playwright/test'
import { accounts, expect, openApp, signIn, signInAsGuest, signOut } from './app'
import { findUserData, waitUntilStored } from './browser_storage'
import { test } from './killable_browser'

/**
 * Without this wait, the browser could be killed before anything was stored, and the tests would
 * pass without any deletion.
 */
async function waitForUserData(page: Page): Promise<void> {
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  await waitUntilStored(page, 'CamerasDB')
  await expect.poll(async () => (await findUserData(page)).some(place => place.startsWith('user.'))).toBe(true)
}

test('leaves no data of a guest on the phone if the app is killed', async ({ browserOnDisk }) => {
  const page = await browserOnDisk.start()
  await signInAsGuest(page, accounts.cabin)
  await waitForUserData(page)
  await browserOnDisk.kill()

  const next = await browserOnDisk.start()
  await openApp(next)
  await next.getByTestId('login-button').click()
  await expect(next.getByLabel('Email')).toHaveValue('')
  await expect.poll(() => findUserData(next)).toEqual([])
})

test('leaves only the email address on the phone if the app is killed after a sign-out', async ({ browserOnDisk }) => {
  const page = await browserOnDisk.start()
  await signIn(page, accounts.cabin)
  await waitForUserData(page)
  // Closing the browser writes all data to the disk. The sign-out then has to delete it from there.
  await page.context().close()
  const later = await browserOnDisk.start()
  await openApp(later)
  await waitForUserData(later)
  await signOut(later)
  await browserOnDisk.kill()

  const next = await browserOnDisk.start()
  await openApp(next)
  await next.getByTestId('login-button').waitFor()
  // The stored email address survives the sign-out. After the guest's session above, not even that
  // may be left.
  await expect.poll(() => findUserData(next)).toEqual(['secure/texts/user.email'])
})
