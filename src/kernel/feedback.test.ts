import { Subject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { BackButtonHandlerStack } from './back_button'
import { commonTexts } from './common_texts'
import { AppFailure } from './failure'
import { Feedback, type ToastMessageOptions } from './feedback'
import { defineRoute } from './route'
import { Router } from './router'
import { DependencyScope } from './scope'

type Situation = ReturnType<ConstructorParameters<typeof Feedback>[2]>

const Nothing = () => null
const listRoute = defineRoute('/list', async () => ({ default: Nothing }))
const itemRoute = defineRoute('/item', async () => ({ default: Nothing }))

function make(situation: Situation = 'usual') {
  const back = new BackButtonHandlerStack()
  const router = new Router(new DependencyScope('root'), back)
  router.navigate(listRoute)
  const clicks = new Subject<void>()
  const feedback = new Feedback(back, router, () => situation, clicks)
  const texts = () => feedback.messages.value.map(({ text }) => text)
  return { back, router, feedback, texts, click: () => clicks.next() }
}

it('hides the progress when the work fails, and passes on the error', async () => {
  const { feedback } = make()
  const other = feedback.showProgress()
  await expect(feedback.whileLoading(Promise.reject(new Error('no')))).rejects.toThrow('no')
  expect(feedback.progress.value).toHaveLength(1)
  other()
  expect(feedback.progress.value).toHaveLength(0)
})

it('lets the user stop waiting after a while, and then aborts the work and ignores the result', async () => {
  vi.useFakeTimers()
  const { back, feedback } = make()
  const work = vi.fn((_: AbortSignal) => new Promise(() => {}))
  const waiting = expect(feedback.whileLoading(work)).rejects.toMatchObject({ kind: 'cancelled' })
  back.press()
  expect(feedback.progress.value).toHaveLength(1)
  vi.advanceTimersByTime(15_000)
  back.press()
  await waiting
  expect([feedback.progress.value.length, work.mock.lastCall?.[0].aborted]).toEqual([0, true])
  vi.useRealTimers()
})

it.each([
  ['refused', 'It kept its name.', 'It kept its name.'],
  ['refused', commonTexts.somethingWentWrongError, 'Something went wrong. This didn’t happen: It is called Ridge.'],
  ['unclear', 'It kept its name.', 'No clear answer came. Check whether this happened: It is called Ridge.'],
] as const)(
  'says which change has failed if the user has stopped waiting, also offline: %s, %s',
  async (kind, failed, message) => {
    vi.useFakeTimers()
    const { back, feedback, texts } = make('offline')
    let fail = (_: unknown) => {}
    const work = new Promise((_, reject) => {
      fail = reject
    })
    const changed = feedback.change(work, { done: 'It is called Ridge.', failed })
    vi.advanceTimersByTime(15_000)
    back.press()
    expect([await changed, texts()]).toEqual([false, []])
    fail(new AppFailure(kind, 'on purpose'))
    await vi.advanceTimersByTimeAsync(0)
    expect(texts()).toEqual([message])
    vi.useRealTimers()
  },
)

it('closes a dialog together with its page, but no other dialog', async () => {
  const { router, feedback } = make()
  const first = feedback.dialog<string, string>(() => null, 'on the list')
  void router.push(itemRoute)
  const second = feedback.sheet<string, string>(() => null, 'on the item')
  router.pop()
  expect(await second).toBeUndefined()
  expect(feedback.overlays.value.map(({ argument }) => argument)).toEqual(['on the list'])
  router.navigate(itemRoute)
  expect(await first).toBeUndefined()
})

it.each([
  ['is done', () => Promise.resolve('done')],
  ['fails', () => Promise.reject(new Error('no'))],
])('closes a dialog without a result when the work it refers to %s', async (_, work) => {
  const { feedback } = make()
  const answer = feedback.dialog<string, string>(() => null, 'Stop?', { until: work() })
  expect(feedback.overlays.value).toHaveLength(1)
  expect(await answer).toBeUndefined()
  expect(feedback.overlays.value).toHaveLength(0)
})

it('removes a message when the user goes on or back, unless it’s new or the app closes pages by itself', async () => {
  vi.useFakeTimers()
  const { back, router, feedback, texts, click } = make()
  void router.push(itemRoute)
  void router.push(itemRoute)
  click()
  feedback.showMessage('Ridge isn’t shared with you anymore.')
  router.pop()
  router.pop()
  expect(texts()).toEqual(['Ridge isn’t shared with you anymore.'])
  click()
  void router.push(itemRoute)
  expect(texts()).toEqual(['Ridge isn’t shared with you anymore.'])
  vi.advanceTimersByTime(1000)
  void router.push(itemRoute)
  expect(texts()).toEqual([])
  feedback.showMessage('The item couldn’t be loaded.')
  vi.advanceTimersByTime(1000)
  back.press()
  await vi.waitFor(() => expect(texts()).toEqual([]))
  vi.useRealTimers()
})

it('closes a dialog on a press of the back button, but not a progress', async () => {
  const { back, feedback } = make()
  const answer = feedback.dialog<string, string>(() => null, 'question')
  const hide = feedback.showProgress()
  back.press()
  expect([feedback.overlays.value.length, feedback.progress.value.length]).toEqual([1, 1])
  hide()
  back.press()
  expect(await answer).toBeUndefined()
})

it.each<[Situation, ToastMessageOptions, string]>([
  ['usual', {}, 'Saved'],
  ['offline', {}, commonTexts.noInternetConnectionError],
  ['offline', { force: true }, 'Saved'],
  ['offline', { type: 'successful' }, 'Saved'],
  ['demo', { force: true }, commonTexts.notSupportedInDemoModeError],
  ['demo', { staticText: true }, 'Saved'],
  ['demo', { type: 'successful' }, 'Saved'],
])('shows the right message if the state is %s and the options are %o', (situation, options, expected) => {
  const { feedback, texts } = make(situation)
  feedback.showMessage('Saved', options)
  expect(texts()).toEqual([expected])
})

it('shows the same message only once within three seconds, even for different errors', () => {
  vi.useFakeTimers()
  const { feedback } = make('offline')
  feedback.showMessage('This failed')
  const first = feedback.messages.value
  feedback.showMessage('That failed')
  expect(feedback.messages.value).toBe(first)
  vi.advanceTimersByTime(3000)
  feedback.showMessage('That failed')
  expect(feedback.messages.value).toHaveLength(1)
  expect(feedback.messages.value).not.toEqual(first)
  vi.useRealTimers()
})

it('shows the result of a payment for its full time, whatever happens meanwhile', async () => {
  const { router, feedback, texts, click } = make()
  const paid = { type: 'successful', staysForFullTime: true } as const
  feedback.showMessage('30 videos added.', paid)
  click()
  void router.push(itemRoute)
  await feedback.change(Promise.reject(new Error('no')), { done: 'Requested.', failed: 'Not requested.' })
  expect(texts()).toEqual(['30 videos added.', 'Not requested.'])
  await feedback.change(Promise.resolve(), { done: 'Requested.', failed: 'Not requested.' }, { showsSuccess: true })
  expect(texts()).toEqual(['30 videos added.', 'Requested.'])
  feedback.showMessage('30 videos added.', paid)
  expect(texts()).toEqual(['30 videos added.', 'Requested.'])
})

it('keeps a visible message when it announces something to screen readers', () => {
  const { feedback, texts } = make()
  feedback.showMessage('Not saved.', { type: 'error' })
  feedback.announce('Deleted')
  expect([texts(), feedback.announcement.value?.text]).toEqual([['Not saved.'], 'Deleted'])
})

it('removes a message when the user retries, and shows it again after another failure', async () => {
  const { feedback, texts } = make()
  feedback.showMessage('This failed')
  await feedback.whileLoading(Promise.resolve())
  expect(texts()).toEqual([])
  feedback.showMessage('This failed')
  expect(texts()).toEqual(['This failed'])
})
