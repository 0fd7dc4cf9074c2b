import { accounts, expect, signIn, test } from './app'

test('scrolls to the top on a second tap on a tab, and doesn’t recreate the map', async ({ page }) => {
  await signIn(page, accounts.ranch)
  const list = page.getByTestId('camerasPage-list-container')
  await list
    .getByTestId(/^deviceList_device_card/)
    .first()
    .waitFor()
  await list.evaluate(each => each.scrollTo({ top: 5000 }))
  await page.getByTestId('home_tab').tap()
  await expect.poll(() => list.evaluate(({ scrollTop }) => scrollTop)).toBe(0)

  await page.getByTestId('camera_map_tab').tap()
  const map = page.locator('canvas').first()
  await map.waitFor()
  await map.evaluate(each => each.setAttribute('data-seen', ''))
  await page.getByTestId('camera_map_tab').tap()
  await page.waitForTimeout(500)
  await expect(map).toHaveAttribute('data-seen')

  // All tabs are fully visible in landscape orientation, too.
  await page.setViewportSize({ width: 844, height: 390 })
  for (const tab of ['gallery_tab', 'profile_tab', 'home_tab']) {
    await expect(page.getByTestId(tab)).toBeInViewport({ ratio: 1 })
    await page.getByTestId(tab).tap()
    await expect(page.getByTestId(tab)).toHaveAttribute('aria-current', 'page')
  }
})
