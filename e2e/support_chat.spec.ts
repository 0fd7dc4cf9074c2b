import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, signInHere, signOut, test } from './app'

const messages = (page: Page) => page.getByTestId('supportChat_messages')
const field = (page: Page) => page.getByTestId('supportChat_input')

async function openChat(page: Page) {
  await page.getByTestId('deviceList_support_chat').tap()
  await expect(messages(page)).toBeVisible()
}

async function ask(page: Page, text: string) {
  await field(page).fill(text)
  await field(page).press('Enter')
}

test('a question takes one tap, and the conversation is there again after the app was closed', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openChat(page)
  await page.getByRole('button', { name: 'My camera is offline' }).tap()
  const lastWords = messages(page).getByText('It shows up in the app within ten minutes.')
  await expect(lastWords).toBeVisible()
  const thumb = page.getByRole('button', { name: 'This helped' }).last()
  await thumb.tap()
  await expect(thumb).toHaveAttribute('aria-pressed', 'true')

  // What the phone knows needs no line.
  await cloud.break({ match: '/support/', status: 503 })
  await page.reload()
  await openChat(page)
  await expect(lastWords).toBeVisible()
  await ask(page, 'buttons')
  await expect(messages(page).getByText('Waiting to be sent')).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).tap()
  await cloud.mend()
  await openChat(page)
  await page.getByRole('button', { name: 'Yes', exact: true }).tap()
  await expect(messages(page).getByText('yes please', { exact: true })).toBeVisible()

  await page.getByRole('button', { name: 'Back' }).tap()
  await signOut(page)
  await signInHere(page, accounts.ranch)
  await openChat(page)
  await expect(page.getByRole('button', { name: 'My camera is offline' })).toBeVisible()
  await expect(lastWords).toHaveCount(0)
})
