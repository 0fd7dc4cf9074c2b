import { expect, it, vi } from 'vitest'
import type { Operation } from '../../../cloud/operation'
import { AppFailure } from '../../../kernel/failure'
import { RateAppBloc } from './rate_app_bloc'

vi.mock('../../../platform/links', () => ({ openLink: vi.fn() }))

/** The cloud answers with the events of the user's devices, and with `refusal` to what the user says. */
function open(events: readonly string[], answer?: string, pageResult?: string, refusal?: AppFailure) {
  const told: unknown[] = []
  const send = async ({ method, body }: Operation<unknown>) => {
    if (method === 'GET') return [{ events: [] }, { events }]
    told.push(body)
    if (refusal) throw refusal
  }
  const showMessage = vi.fn()
  const feedback = { dialog: async () => answer, showMessage }
  const router = { push: async () => pageResult }
  return { bloc: new RateAppBloc({ send } as never, router as never, feedback as never), told, showMessage }
}

it('tells the cloud how the user answered, and nothing more when they have written', async () => {
  const cases = [
    ['rate', undefined, ['LeaveInStore']],
    ['feedback', undefined, ['Postpone']],
    ['feedback', 'success', []],
    [undefined, undefined, ['Postpone']],
  ] as const
  for (const [answer, pageResult, actions] of cases) {
    // Whether the cloud hears of it is nothing to the user.
    const { bloc, told, showMessage } = open(
      ['feedbackRequired'],
      answer,
      pageResult,
      new AppFailure('refused', 'on purpose'),
    )
    const ask = await bloc.whenDue()
    await ask?.()
    expect(told).toEqual(actions.map(action => ({ text: null, action })))
    expect(showMessage).toHaveBeenCalledTimes(pageResult ? 1 : 0)
  }
  expect(await open(['lowBattery']).bloc.whenDue()).toBeUndefined()
})

it('takes words that the cloud no longer waits for as given, and fails when they got lost', async () => {
  const late = new AppFailure('refused', 'on purpose', { code: 'UserFeedbackNotExpected' })
  await open([], undefined, undefined, late).bloc.leaveFeedback('Good app')
  const lost = new AppFailure('refused', 'on purpose')
  await expect(open([], undefined, undefined, lost).bloc.leaveFeedback('Good app')).rejects.toBe(lost)
})
