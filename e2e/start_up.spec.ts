import { cloud, expect, openApp, test } from './app'

test('the app opens on its first page', async ({ page }) => {
  await openApp(page)
  await expect(page.getByTestId('initialScreen_logo')).toBeVisible()
})

test.describe('with the phone’s storage refused and the flag service down', () => {
  test.use({ expectedErrors: [/./] })

  test('the app still opens, and the log says why', async ({ page }) => {
    await cloud.break({ match: '/flags/', status: 500 })
    const log: string[] = []
    page.on('console', message => log.push(message.text()))
    await page.addInitScript(() => {
      indexedDB.open = () => {
        throw new DOMException('storage is refused', 'SecurityError')
      }
    })
    await openApp(page)
    await expect(page.getByTestId('initialScreen_logo')).toBeVisible()
    expect(log.join('\n')).toContain('Failed to open the local database. SecurityError: storage is refused')
  })
})
