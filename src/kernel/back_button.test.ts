import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BackButton } from './back_button'

/** The browser's history, as far as the button knows it: steps take effect a moment later. */
function makeWindow(states: unknown[] = [null]) {
  const page = new EventTarget()
  let at = states.length - 1
  const history = {
    get state() {
      return states[at]
    },
    pushState: vi.fn((state: unknown) => {
      states.splice(++at, states.length, state)
    }),
    go: (steps: number) =>
      setTimeout(() => {
        const former = states[at]
        at += steps
        // A step from one page of a frame to another.
        if (former === states[at]) return
        page.dispatchEvent(Object.assign(new Event('popstate'), { state: states[at] }))
      }),
  }
  return Object.assign(page, { history })
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const settled = () => vi.advanceTimersByTimeAsync(10)

function open(button: BackButton): void {
  const close = button.add(() => close())
}

it('has an entry ready for each step back, since browsers skip those that are made between two steps', async () => {
  const button = new BackButton()
  const window = makeWindow()
  button.connect(window as unknown as Window)
  for (let count = 0; count < 3; count++) open(button)
  await settled()
  expect(window.history.state).toBe(3)
  window.history.pushState.mockClear()
  for (const left of [2, 1, null]) {
    window.history.go(-1)
    await settled()
    expect(window.history.state).toBe(left)
  }
  expect(window.history.pushState).not.toHaveBeenCalled()
})

it('takes the entries back when the app closes things itself, and those from before a reload', async () => {
  const button = new BackButton()
  const window = makeWindow([null, 1, 2])
  button.connect(window as unknown as Window)
  await settled()
  expect(window.history.state).toBeNull()
  const pressed = vi.fn()
  const remove = button.add(pressed)
  await settled()
  expect(window.history.state).toBe(1)
  remove()
  await settled()
  expect([window.history.state, pressed.mock.calls]).toEqual([null, []])
})

it('keeps what refuses to close within reach of the next step', async () => {
  const button = new BackButton()
  const window = makeWindow()
  button.connect(window as unknown as Window)
  const refuse = vi.fn()
  button.add(refuse)
  await settled()
  window.history.go(-1)
  await settled()
  expect(refuse).toHaveBeenCalledOnce()
  expect(window.history.state).toBe(1)
})

it('gets over the steps that a form in a frame has left behind', async () => {
  const button = new BackButton()
  const states: unknown[] = [null]
  const window = makeWindow(states)
  button.connect(window as unknown as Window)
  const close = button.add(() => {})
  await settled()
  for (const _page of ['bank', 'done']) window.history.pushState(1)
  close()
  await vi.advanceTimersByTimeAsync(2000)
  expect(window.history.state).toBeNull()

  const pressed = vi.fn()
  button.add(pressed)
  await settled()
  window.history.go(-1)
  await settled()
  expect(pressed).toHaveBeenCalledOnce()
})
