import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, signIn, signInHere, signOut, test } from './app'
import { drag, middleOf, tapTwice } from './touch'

const messages = (page: Page) => page.getByTestId('supportChat_messages')
const field = (page: Page) => page.getByTestId('supportChat_input')

// The browser logs an error for each connection that a test interrupts.
test.use({ expectedErrors: [/WebSocket connection/] })

async function openChat(page: Page) {
  await page.getByTestId('deviceList_support_chat').tap()
  await expect(messages(page)).toBeVisible()
}

async function ask(page: Page, text: string) {
  await field(page).fill(text)
  await field(page).press('Enter')
}

test('answers a suggested question after one tap, and restores the conversation after a restart', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openChat(page)
  await page.getByRole('button', { name: 'My camera is offline' }).tap()
  const lastMessage = messages(page).getByText('It shows up in the app within ten minutes.')
  await expect(lastMessage).toBeVisible()
  // Rotating the phone changes all line breaks, but the last message stays visible.
  for (const size of [page.viewportSize(), { width: 844, height: 390 }, page.viewportSize()]) {
    if (size) await page.setViewportSize(size)
    await expect(lastMessage).toBeInViewport({ ratio: 1 })
  }
  // With large text, the send button stays visible above the keyboard, which leaves a page that is wider than high.
  const size = page.viewportSize()
  const largeText = await page.addStyleTag({ content: 'html { font-size: 150% }' })
  await page.setViewportSize({ width: 390, height: 380 })
  await expect(page.getByTestId('supportChat_send')).toBeInViewport({ ratio: 1 })
  await largeText.evaluate(style => (style as Element).remove())
  if (size) await page.setViewportSize(size)
  const thumb = page.getByRole('button', { name: 'This helped' }).last()
  await thumb.tap()
  await expect(thumb).toHaveAttribute('aria-pressed', 'true')
  await expectAccessible(page)

  // The stored conversation is available without a connection.
  await cloud.break({ match: '/support/', status: 503 })
  await page.reload()
  await openChat(page)
  await expect(lastMessage).toBeVisible()
  await ask(page, 'buttons')
  await expect(messages(page).getByText('Waiting to be sent').last()).toBeVisible()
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
  await expect(lastMessage).toHaveCount(0)
})

test.describe('with an unreliable connection', () => {
  // Any request that is interrupted logs an error.
  test.use({ expectedErrors: [/./] })

  test('delivers every message exactly once despite interruptions and a restart', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await openChat(page)
    await expect(page.getByRole('button', { name: 'Too many photos of nothing' })).toBeVisible()
    const answerTo = (question: string) => messages(page).getByText(`I’ll look into that: “${question}”`)
    await cloud.breakSupportChats('silent')
    await ask(page, 'Does it hear me?')
    await expect(answerTo('Does it hear me?')).toBeVisible()
    await cloud.breakSupportChats('cut')
    await ask(page, 'And now?')
    await expect(answerTo('And now?')).toBeVisible()

    await page.context().setOffline(true)
    await ask(page, 'I am at the creek')
    await expect(messages(page).getByText('Waiting to be sent').last()).toBeVisible()
    await page.context().setOffline(false)
    await page.reload()
    // The message is sent although the chat is closed.
    await expect.poll(async () => JSON.stringify(await cloud.supportChats())).toContain('“I am at the creek”')
    await openChat(page)
    await expect(answerTo('I am at the creek')).toBeVisible()
    for (const question of ['Does it hear me?', 'And now?', 'I am at the creek']) {
      await expect(messages(page).getByText(question, { exact: true })).toHaveCount(1)
    }
  })
})

test('keeps the keyboard open between messages on a small phone, and connects the user to an agent on request', async ({
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 640 })
  await signIn(page, accounts.cabin)
  await openChat(page)
  await cloud.setPace(20_000)
  const handoverButton = page.getByTestId('supportChat_handover')
  const searchingMessage = messages(page).getByText('Looking for someone')
  // The chat renews a token that expires while it's open.
  await expect(messages(page).getByText('What can I help you with?')).toBeVisible()
  await cloud.expire('access')
  await handoverButton.tap()
  await expect(searchingMessage).toBeVisible()
  await handoverButton.tap()
  await expect(handoverButton).toHaveText('Talk to a person')
  await expect(searchingMessage).toHaveCount(0)
  await cloud.setPace(300)
  // The second tap must not cancel the request.
  await tapTwice(page, handoverButton)
  await expect(messages(page).getByText('this is Dana')).toBeVisible()
  await field(page).tap()
  // Simulates an open on-screen keyboard: this is the height that remains above it.
  await page.setViewportSize({ width: 360, height: 340 })
  for (const text of ['one', 'two', 'three']) {
    await page.keyboard.type(text)
    await page.getByTestId('supportChat_send').tap()
    await expect(messages(page).getByText(`You wrote “${text}”`)).toBeInViewport({ ratio: 1 })
  }
  await expect(page.getByTestId('supportChat_send')).toBeInViewport({ ratio: 1 })
  await page.keyboard.type('thanks')
  await page.keyboard.press('Enter')
  await expect(messages(page).getByText('The assistant takes over')).toBeVisible()
  // Sending a message doesn't close the keyboard. Scrolling or tapping the conversation does, to make room for
  // reading.
  await expect(field(page)).toBeFocused()
  await drag(page, await middleOf(messages(page)), [0, 60])
  await expect(field(page)).not.toBeFocused()
  await field(page).tap()
  await messages(page).getByText('The assistant takes over').tap()
  await expect(field(page)).not.toBeFocused()
})

test('shows the end of a growing conversation until the user scrolls up', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 500 })
  await signIn(page, accounts.cabin)
  await openChat(page)
  await page.getByRole('button', { name: 'My camera is offline' }).tap()
  const lastMessage = messages(page).getByText('It shows up in the app within ten minutes.')
  await expect(lastMessage).toBeInViewport({ ratio: 1 })
  const pxBelow = () => messages(page).evaluate(list => list.scrollHeight - list.clientHeight - list.scrollTop)
  // Adds a line. Right after that, the list is empty for a moment, as in Safari, so that the browser scrolls it up.
  const grow = () =>
    messages(page).evaluate(async list => {
      const content = list.firstElementChild as HTMLElement
      const line = document.createElement('p')
      line.textContent = 'more'
      content.append(line)
      for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
      content.style.display = 'none'
      list.getBoundingClientRect()
      content.style.display = ''
    })
  await grow()
  await expect.poll(pxBelow).toBeLessThan(1)
  await drag(page, await middleOf(messages(page)), [0, 150])
  await expect.poll(pxBelow).toBeGreaterThan(100)
  await messages(page).evaluate(list => list.firstElementChild?.append('more'))
  await page.waitForTimeout(200)
  expect(await pxBelow()).toBeGreaterThan(100)
})

test('continues the chat only in the window where it was opened last', async ({ page, context }) => {
  await signIn(page, accounts.cabin)
  await openChat(page)
  const other = await context.newPage()
  await other.goto('/')
  await openChat(other)
  const otherWindowMessage = /opened in another window/
  await expect(page.getByText(otherWindowMessage)).toBeVisible()
  await ask(other, 'Which window is it?')
  await expect(messages(other).getByText('“Which window is it?”')).toBeVisible()
  await page.getByTestId('supportChat_error').tap()
  await expect(messages(page).getByText('Which window is it?', { exact: true })).toHaveCount(1)
  await expect(other.getByText(otherWindowMessage)).toBeVisible()
})
