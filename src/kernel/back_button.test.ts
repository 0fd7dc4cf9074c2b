import { NEVER } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BackButtonHandlerStack } from './back_button'
import { Feedback } from './feedback'
import { defineRoute } from './route'
import { Router } from './router'
import { DependencyScope } from './scope'

/** Simulates the browser's history for the back button: steps take effect with a delay. */
function makeWindow(states: unknown[] = [null], stepMs = 0) {
  const page = new EventTarget()
  const entries = states.map(state => ({ state }))
  let at = entries.length - 1
  const push = (entry: { state: unknown }) => void entries.splice(++at, entries.length, entry)
  const step = (steps: number) => {
    const previousEntry = entries[at]
    at += steps
    const entry = entries[at]
    if (!entry) throw new Error('The app was left')
    // Going back within an iframe doesn't change the state of the app's history entry, so the app gets no event.
    if (previousEntry !== entry) page.dispatchEvent(Object.assign(new Event('popstate'), { state: entry.state }))
  }
  const history = {
    get state() {
      return entries[at]?.state
    },
    get length() {
      return entries.length
    },
    pushState: vi.fn((state: unknown) => push({ state })),
    go: (steps: number) => setTimeout(() => step(steps), stepMs),
  }
  const document = new EventTarget()
  /** Simulates an iframe in the page that loads this many pages, one after the other. */
  const showInFrame = (pages: number) => {
    const frame = { tagName: 'IFRAME' }
    for (let shown = 0; shown < pages; shown++) {
      document.dispatchEvent(Object.defineProperty(new Event('load'), 'target', { value: frame }))
      const currentEntry = entries[at]
      if (shown > 0 && currentEntry) push(currentEntry)
    }
  }
  const window = Object.assign(page, { history, document })
  return { window: window as typeof window & Window, showInFrame, pressBack: () => step(-1) }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const waitUntilSettled = () => vi.advanceTimersByTimeAsync(10)
/** Simulates a user who looks at the page for a moment before the next tap. */
const waitUntilNextTap = () => vi.advanceTimersByTimeAsync(1500)

/** Adds a callback to the handler, and expects that pressing the back button once calls it once. */
async function expectOnePress(button: BackButtonHandlerStack, pressBack: () => void): Promise<void> {
  const pressed = vi.fn()
  button.add(pressed)
  await waitUntilSettled()
  pressBack()
  await waitUntilSettled()
  expect(pressed).toHaveBeenCalledOnce()
}

function open(button: BackButtonHandlerStack): void {
  const close = button.add(() => close())
}

it('prepares a history entry for each step back, since browsers skip entries that are added between two steps', async () => {
  const button = new BackButtonHandlerStack()
  const { window, pressBack } = makeWindow()
  button.connect(window)
  for (let count = 0; count < 3; count++) open(button)
  await waitUntilSettled()
  expect(window.history.state).toBe(3)
  window.history.pushState.mockClear()
  for (const remainingEntries of [2, 1, null]) {
    pressBack()
    await waitUntilSettled()
    expect(window.history.state).toBe(remainingEntries)
  }
  expect(window.history.pushState).not.toHaveBeenCalled()
})

it('removes its history entries when the app closes something itself, and those from before a reload', async () => {
  const button = new BackButtonHandlerStack()
  const { window } = makeWindow([null, 1, 2])
  button.connect(window)
  await waitUntilSettled()
  expect(window.history.state).toBeNull()
  const pressed = vi.fn()
  const remove = button.add(pressed)
  await waitUntilSettled()
  expect(window.history.state).toBe(1)
  remove()
  await waitUntilNextTap()
  expect([window.history.state, pressed.mock.calls]).toEqual([null, []])
})

it('keeps a history entry for an item that refuses to close', async () => {
  const button = new BackButtonHandlerStack()
  const { window, pressBack } = makeWindow()
  button.connect(window)
  await expectOnePress(button, pressBack)
  expect(window.history.state).toBe(1)
})

it('also removes the history entries of pages in a frame', async () => {
  const button = new BackButtonHandlerStack()
  const { window, showInFrame, pressBack } = makeWindow()
  button.connect(window)
  const closeForm = button.add(() => {})
  await waitUntilSettled()
  showInFrame(3)
  const closeDialog = button.add(() => {})
  await waitUntilSettled()
  closeDialog()
  await waitUntilSettled()
  expect(window.history.state).toBe(1)
  closeForm()
  await waitUntilSettled()
  expect(window.history.state).toBeNull()
  await expectOnePress(button, pressBack)
})

it('handles a press once if it happens while the app is removing entries', async () => {
  const button = new BackButtonHandlerStack()
  const { window, pressBack } = makeWindow([null], 3000)
  button.connect(window)
  const pressed = vi.fn()
  button.add(pressed)
  const closings = [button.add(() => {}), button.add(() => {})]
  await waitUntilSettled()
  for (const close of closings) close()
  await waitUntilNextTap()
  pressBack()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(pressed).toHaveBeenCalledOnce()
  expect(window.history.state).toBe(1)
})

it('doesn’t change the history while the page is reloading', async () => {
  const button = new BackButtonHandlerStack()
  const { window } = makeWindow()
  button.connect(window)
  const close = button.add(() => {})
  await waitUntilSettled()
  close()
  await waitUntilSettled()
  window.dispatchEvent(new Event('beforeunload'))
  await waitUntilNextTap()
  expect(window.history.state).toBe(1)
})

it('adds a history entry for an item that opens right after another one has closed, even in a slow browser', async () => {
  const button = new BackButtonHandlerStack()
  const { window, pressBack } = makeWindow([null], 3000)
  button.connect(window)
  const closeMenu = button.add(() => {})
  await waitUntilSettled()
  closeMenu()
  await vi.advanceTimersByTimeAsync(500)
  await expectOnePress(button, pressBack)
})

const Nothing = () => null
const page = (path: string) => defineRoute(path, async () => ({ default: Nothing }))
const [launch, logIn, home, camera, settings] = ['/launch', '/login', '/home', '/camera', '/settings'].map(page)
type Opened = { readonly router: Router; readonly feedback: Feedback }

/** Ways in which the app closes something by itself, and the page that is visible afterwards. */
const closings: Readonly<Record<string, readonly [(opened: Opened) => unknown, string]>> = {
  'a page': [({ router }) => router.pop(), '/home'],
  'a replaced page': [({ router }) => router.replace(settings as never), '/settings'],
  'a dialog': [({ feedback }) => feedback.overlays.value[0]?.close(), '/camera'],
  'a sheet and its page': [({ router }) => router.pop(), '/home'],
  'all pages': [({ router }) => router.navigate(launch as never), '/launch'],
}
const cases = Object.keys(closings).flatMap(what => [50, 700, 3000].map(ms => [what, ms] as const))

it.each(cases)('closes only %s if the browser takes %d ms for a step', async (what, stepMs) => {
  const button = new BackButtonHandlerStack()
  const { window, pressBack } = makeWindow([null], stepMs)
  button.connect(window)
  const router = new Router(new DependencyScope('root'), button)
  const feedback = new Feedback(button, router, () => 'usual', NEVER)
  router.navigate(launch as never)
  void router.push(logIn as never)
  await waitUntilSettled()
  router.navigate(home as never)
  await vi.advanceTimersByTimeAsync(10_000)
  void router.push(camera as never)
  await waitUntilSettled()
  if (what === 'a dialog') void feedback.dialog(Nothing, undefined)
  if (what === 'a sheet and its page') void feedback.sheet(Nothing, undefined)
  await waitUntilSettled()

  const [close, place] = closings[what] ?? []
  close?.({ router, feedback })
  await vi.advanceTimersByTimeAsync(10_000)
  expect([router.currentRoutePath, feedback.overlays.value]).toEqual([place, []])
  // The next press of the back button works as usual.
  void router.push(logIn as never)
  await waitUntilSettled()
  pressBack()
  await waitUntilSettled()
  expect(router.currentRoutePath).toBe(place)
})
