import { expect, it, vi } from 'vitest'
import { BackButton } from './back_button'
import { commonTexts } from './common_texts'
import { Feedback } from './feedback'

type Situation = ReturnType<ConstructorParameters<typeof Feedback>[1]>

function make(situation: Situation = 'usual') {
  const back = new BackButton()
  return { back, feedback: new Feedback(back, () => situation) }
}

it('unblocks the screen when the work fails, and passes the failure on', async () => {
  const { feedback } = make()
  const other = feedback.showProgress()
  await expect(feedback.whileLoading(Promise.reject(new Error('no')))).rejects.toThrow('no')
  expect(feedback.overlays.value).toHaveLength(1)
  other()
  expect(feedback.overlays.value).toHaveLength(0)
})

it('lets back close a dialog but not a progress', async () => {
  const { back, feedback } = make()
  const answer = feedback.dialog<string, string>(() => null, 'question')
  const hide = feedback.showProgress()
  back.press()
  expect(feedback.overlays.value).toHaveLength(2)
  hide()
  back.press()
  expect(await answer).toBeUndefined()
})

it.each<[Situation, { force?: boolean; staticText?: boolean }, string]>([
  ['usual', {}, 'Saved'],
  ['offline', {}, commonTexts.noInternetConnectionError],
  ['offline', { force: true }, 'Saved'],
  ['demo', { force: true }, commonTexts.notSupportedInDemoModeError],
  ['demo', { staticText: true }, 'Saved'],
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
