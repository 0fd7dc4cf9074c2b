import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CameraListTouchMonitor } from '../../../domain/home/camera_list_touch_monitor'
import { AppOpenedByLinkFlag } from '../../../domain/home/deep_link_handler'
import { type StartupPrompt, startupPromptOrder } from '../../../domain/home/startup_prompt'
import { DependencyScope } from '../../../kernel/scope'
import { createInMemoryPreferenceStore } from '../../../storage/in_memory_preference_store'
import { PreferenceStore } from '../../../storage/preference_store'
import { loadStartupPrompts } from './load_startup_prompts'
import { StartupPromptSequence } from './startup_prompt_sequence'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const list = [{ path: '/home' }, { path: '/home/cameras' }]

/**
 * Creates prompts that open simulated pages. The functions in `closes` close these pages again, as if the user had
 * tapped a button.
 */
function open() {
  const pages = new BehaviorSubject<readonly { path: string }[]>(list)
  const overlays = new BehaviorSubject<readonly unknown[]>([])
  const touches = new BehaviorSubject(false)
  const quiet = new CameraListTouchMonitor(
    { pages } as never,
    { overlays, progress: new BehaviorSubject([]) } as never,
    touches,
  )
  const opened: string[] = []
  const closes: (() => void)[] = []
  const find = (name: string, afterMs: number) => async () => {
    await new Promise(resolve => setTimeout(resolve, afterMs))
    return () => {
      opened.push(name)
      pages.next([...list, { path: name }])
      return new Promise<void>(resolve =>
        closes.push(() => {
          pages.next(list)
          resolve()
        }),
      )
    }
  }
  const prompt = (name: string, afterMs = 0, place: StartupPrompt['place'] = 'owed') => ({
    place,
    find: find(name, afterMs),
  })
  const preferences = createInMemoryPreferenceStore()
  const home = new DependencyScope('home', new DependencyScope('app'), 'home')
    .bind(CameraListTouchMonitor, () => quiet)
    .bind(PreferenceStore, () => preferences)
  const begin = (...prompts: StartupPrompt[]) => {
    const sequence = new StartupPromptSequence(home.get, async () => prompts)
    void sequence.begin()
    return sequence
  }
  return { pages, overlays, touches, quiet, opened, closes, prompt, begin, home }
}

it('opens pages one by one in their order, and skips prompts that find nothing, fail or take too long', async () => {
  const { opened, closes, prompt, begin } = open()
  const silent: StartupPrompt = { place: 'owed', find: async () => undefined }
  const fails: StartupPrompt = { place: 'owed', find: () => Promise.reject(new Error('on purpose')) }
  const sequence = begin(prompt('a', 2000), prompt('b'), silent, fails, prompt('late', 11_000), prompt('c'))
  await vi.advanceTimersByTimeAsync(3000)
  expect(opened).toEqual(['a'])
  closes[0]?.()
  // The second page opens immediately after the first one has closed, without showing the list in between.
  await vi.advanceTimersByTimeAsync(10)
  expect(opened).toEqual(['a', 'b'])
  closes[1]?.()
  await vi.advanceTimersByTimeAsync(8000)
  expect(opened).toEqual(['a', 'b', 'c'])
  expect(sequence.isOver.value).toBe(false)
  closes[2]?.()
  await vi.advanceTimersByTimeAsync(10)
  expect(sequence.isOver.value).toBe(true)
  await sequence.begin()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(opened).toHaveLength(3)
})

it('loads the prompts of all features in their common order', async () => {
  const places = (await loadStartupPrompts()).map(({ place }) => startupPromptOrder.indexOf(place))
  expect(places.length).toBeGreaterThan(3)
  expect(places).toEqual(places.toSorted((a, b) => a - b))
})

it('shows news or a question at most once a day', async () => {
  const { opened, closes, prompt, begin } = open()
  const prompts = [prompt('card is full'), prompt('news', 0, 'news'), prompt('question', 0, 'question')]
  const openAll = async () => {
    begin(...prompts)
    for (const _ of prompts) {
      await vi.advanceTimersByTimeAsync(1000)
      closes.pop()?.()
    }
    return opened.splice(0)
  }
  vi.setSystemTime('2026-05-01T08:00')
  expect(await openAll()).toEqual(['card is full', 'news'])
  expect(await openAll()).toEqual(['card is full'])
  vi.setSystemTime('2026-05-02T00:10')
  prompts.splice(1, 1)
  expect(await openAll()).toEqual(['card is full', 'question'])
})

it('waits until the list is visible and hasn’t been touched for a moment', async () => {
  const { pages, overlays, touches, opened, prompt, begin } = open()
  pages.next([...list, { path: '/home/media_details' }])
  begin(prompt('a'))
  await vi.advanceTimersByTimeAsync(60_000)
  overlays.next(['a menu'])
  pages.next(list)
  await vi.advanceTimersByTimeAsync(5000)
  overlays.next([])
  for (let times = 0; times < 5; times++) {
    await vi.advanceTimersByTimeAsync(500)
    touches.next(false)
  }
  touches.next(true)
  await vi.advanceTimersByTimeAsync(5000)
  touches.next(false)
  expect(opened).toEqual([])
  await vi.advanceTimersByTimeAsync(800)
  expect(opened).toEqual(['a'])
})

it('opens nothing if the app was opened by a link, and is over when the user returns to the list', async () => {
  const { pages, opened, prompt, begin, home } = open()
  const sequence = begin(prompt('a', 50))
  const link = home.get(AppOpenedByLinkFlag)
  link.hasOpenedApp = true
  link.whenTargetOpened = new Promise(resolve => setTimeout(resolve, 5000))
  await vi.advanceTimersByTimeAsync(4000)
  expect(sequence.isOver.value).toBe(false)
  pages.next([...list, { path: '/home/media_details' }])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sequence.isOver.value).toBe(false)
  pages.next(list)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sequence.isOver.value).toBe(true)
  expect(opened).toEqual([])
})

it('opens nothing after the home has been closed', async () => {
  const { pages, quiet, opened, prompt, begin } = open()
  pages.next([{ path: '/launch' }])
  begin(prompt('a'))
  await vi.advanceTimersByTimeAsync(100)
  quiet.dispose()
  pages.next(list)
  await vi.advanceTimersByTimeAsync(5000)
  expect([opened, await quiet.whenIdle()]).toEqual([[], false])
})
