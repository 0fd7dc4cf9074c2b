import { expect, it, vi } from 'vitest'
import { BackButton } from './back_button'
import { commonTexts } from './common_texts'
import { AppFailure } from './failure'
import { Feedback, type MessageOptions } from './feedback'
import { route } from './route'
import { Router } from './router'
import { Scope } from './scope'

type Situation = ReturnType<ConstructorParameters<typeof Feedback>[2]>

const Nothing = () => null
const listRoute = route('/list', async () => ({ default: Nothing }))
const itemRoute = route('/item', async () => ({ default: Nothing }))

function make(situation: Situation = 'usual') {
  const back = new BackButton()
  const router = new Router(new Scope('root'), back)
  router.navigate(listRoute)
  return { back, router, feedback: new Feedback(back, router, () => situation) }
}

it('unblocks the screen when the work fails, and passes the failure on', async () => {
  const { feedback } = make()
  const other = feedback.showProgress()
  await expect(feedback.whileLoading(Promise.reject(new Error('no')))).rejects.toThrow('no')
  expect(feedback.progress.value).toHaveLength(1)
  other()
  expect(feedback.progress.value).toHaveLength(0)
})

it('lets the user go on after a while, and then nothing comes of the work', async () => {
  vi.useFakeTimers()
  const { back, feedback } = make()
  const waiting = expect(feedback.whileLoading(new Promise(() => {}))).rejects.toMatchObject({ kind: 'cancelled' })
  back.press()
  expect(feedback.progress.value).toHaveLength(1)
  vi.advanceTimersByTime(15_000)
  back.press()
  await waiting
  expect(feedback.progress.value).toHaveLength(0)
  vi.useRealTimers()
})

it.each([
  ['refused', 'It kept its name.', 'It kept its name.'],
  ['refused', commonTexts.somethingWentWrongError, 'Something went wrong. This didn’t happen: It is called Ridge.'],
  ['unclear', 'It kept its name.', 'No clear answer came. Check whether this happened: It is called Ridge.'],
] as const)(
  'names what it is about to whom has stopped waiting, also without a signal: %s, %s',
  async (kind, failed, said) => {
    vi.useFakeTimers()
    const { back, feedback } = make('offline')
    let fail = (_: unknown) => {}
    const work = new Promise((_, reject) => {
      fail = reject
    })
    const changed = feedback.change(work, { done: 'It is called Ridge.', failed })
    vi.advanceTimersByTime(15_000)
    back.press()
    expect([await changed, feedback.message.value]).toEqual([false, undefined])
    fail(new AppFailure(kind, 'on purpose'))
    await vi.advanceTimersByTimeAsync(0)
    expect(feedback.message.value?.text).toBe(said)
    vi.useRealTimers()
  },
)

it('closes a dialog with the page that it belongs to, and no other', async () => {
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
])('closes a question without a result when the work it is about %s', async (_, work) => {
  const { feedback } = make()
  const answer = feedback.dialog<string, string>(() => null, 'Stop?', { until: work() })
  expect(feedback.overlays.value).toHaveLength(1)
  expect(await answer).toBeUndefined()
  expect(feedback.overlays.value).toHaveLength(0)
})

it('takes a message along with its page, but not what was said while closing it', () => {
  vi.useFakeTimers()
  const { router, feedback } = make()
  void router.push(itemRoute)
  feedback.showMessage('Saved')
  router.pop()
  expect(feedback.message.value?.text).toBe('Saved')
  vi.advanceTimersByTime(1000)
  void router.push(itemRoute)
  expect(feedback.message.value).toBeUndefined()
  vi.useRealTimers()
})

it('lets back close a dialog but not a progress', async () => {
  const { back, feedback } = make()
  const answer = feedback.dialog<string, string>(() => null, 'question')
  const hide = feedback.showProgress()
  back.press()
  expect([feedback.overlays.value.length, feedback.progress.value.length]).toEqual([1, 1])
  hide()
  back.press()
  expect(await answer).toBeUndefined()
})

it.each<[Situation, MessageOptions, string]>([
  ['usual', {}, 'Saved'],
  ['offline', {}, commonTexts.noInternetConnectionError],
  ['offline', { force: true }, 'Saved'],
  ['offline', { type: 'successful' }, 'Saved'],
  ['demo', { force: true }, commonTexts.notSupportedInDemoModeError],
  ['demo', { staticText: true }, 'Saved'],
  ['demo', { type: 'successful' }, 'Saved'],
])('while %s with %o says the right thing', (situation, options, expected) => {
  const { feedback } = make(situation)
  feedback.showMessage('Saved', options)
  expect(feedback.message.value?.text).toBe(expected)
})

it('says the same thing once within three seconds, whatever led to it', () => {
  vi.useFakeTimers()
  const { feedback } = make('offline')
  feedback.showMessage('This failed')
  const first = feedback.message.value
  feedback.showMessage('That failed')
  expect(feedback.message.value).toBe(first)
  vi.advanceTimersByTime(3000)
  feedback.showMessage('That failed')
  expect(feedback.message.value).not.toBe(first)
  vi.useRealTimers()
})

it('takes a message back when the user tries again, and says it anew when that fails alike', async () => {
  const { feedback } = make()
  feedback.showMessage('This failed')
  await feedback.whileLoading(Promise.resolve())
  expect(feedback.message.value).toBeUndefined()
  feedback.showMessage('This failed')
  expect(feedback.message.value?.text).toBe('This failed')
})
