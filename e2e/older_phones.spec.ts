import type { Page } from '@playwright/test'
import { accounts, expect, signIn, test } from './app'

// Phones whose browser was last renewed some years ago.

const takeAway = (page: Page, names: readonly string[]) =>
  page.addInitScript(names => {
    for (const name of names) {
      const [ability = '', ...owners] = name.split('.').reverse()
      const owner = owners.reduceRight<object>((object, key) => Reflect.get(object, key), globalThis)
      Reflect.deleteProperty(owner, ability)
    }
  }, names)

test('cameras, gallery and a photo open without what came in the last years', async ({ page }) => {
  await takeAway(page, [
    'URL.canParse',
    'AbortSignal.any',
    'AbortSignal.timeout',
    'Array.prototype.toReversed',
    'Array.prototype.toSorted',
    'Array.prototype.toSpliced',
    'Array.prototype.with',
    'Screen.prototype.orientation',
    'HTMLElement.prototype.onscrollend',
  ])
  await signIn(page, accounts.cabin)
  await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
  await page.getByTestId('gallery_tab').tap()
  const photos = page.getByTestId(/^gallery_page_media_item\|/).getByRole('button')
  await photos.first().tap()
  await expect(page.getByTestId('mediaDetails_more')).toBeVisible()
})

test('a browser that is older still is told so', async ({ page }) => {
  await takeAway(page, ['AbortSignal.prototype.throwIfAborted'])
  await page.goto('/')
  await expect(page.locator('body')).toHaveText(/browser is too old/)
  await expect(page.locator('#launch, #app')).toHaveCount(0)
})
