import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { BoundedDateRange, TrackerType } from '../../utils/periods'
import { CalendarBloc } from './calendar_bloc'

const day = (text: string) => Temporal.PlainDate.from(text)
const settled = () => vi.advanceTimersByTimeAsync(1)

beforeEach(() => {
  vi.useFakeTimers()
  vi.setSystemTime(new Date(2024, 5, 14, 12))
})
afterEach(() => void vi.useRealTimers())

function setUp(type: TrackerType, first = '2024-01-01', last?: string) {
  const asked: string[] = []
  const fetch = vi.fn(async (range: BoundedDateRange, _type: TrackerType, _signal: AbortSignal) => {
    asked.push(range.start.toString())
    await new Promise(resolve => setTimeout(resolve))
    return range.key
  })
  const bloc = new CalendarBloc(fetch, day(first), type, { last: last ? day(last) : undefined })
  return { bloc, fetch, asked: () => asked.splice(0) }
}

it('asks once for a page, and after a failure only when someone wants to see it', async () => {
  const { bloc, fetch } = setUp('day', '2024-06-14')
  fetch.mockImplementationOnce(() => {
    throw new Error('no signal')
  })
  expect(await bloc.load(0)).toBeUndefined()
  const { key } = bloc.pages.value.range(0)
  expect(bloc.results.value.get(key)?.status).toBe('failed')
  bloc.onScroll(0)
  expect(fetch).toHaveBeenCalledOnce()
  const both = Promise.all([bloc.load(0), bloc.load(0)])
  await settled()
  expect(await both).toEqual([key, key])
  expect(await bloc.load(0)).toBe(key)
  expect(fetch).toHaveBeenCalledTimes(2)
})

it('loads both pages of a swipe, and drops the answers to a former question', async () => {
  const { bloc, fetch, asked } = setUp('month', '2024-05-10')
  bloc.onScroll(0.2)
  bloc.onScroll(0.6)
  bloc.onScroll(1.1)
  expect(asked()).toEqual(['2024-06-01', '2024-05-01'])
  bloc.changeType('week')
  expect(fetch.mock.calls[0]?.[2].aborted).toBe(true)
  await settled()
  expect([...bloc.results.value.keys()][0]).toBe('2024-06-08-2024-06-14')
  expect(bloc.selectDate(day('2024-05-28'))).toBe(2)
  expect(asked()).toEqual(['2024-06-08', '2024-06-01', '2024-05-28'])
})

it('asks for the neighbours of a page once it is there, not while it is on its way', async () => {
  const { bloc, asked } = setUp('month')
  bloc.selectDate(day('2024-03-05'))
  expect(asked()).toEqual(['2024-03-01'])
  await settled()
  expect(asked()).toEqual(['2024-02-01', '2024-04-01'])
  await settled()
  bloc.onScroll(3.6)
  await settled()
  expect(asked()).toEqual(['2024-01-01'])
})

it('ends with its last day, whatever is chosen', async () => {
  const { bloc } = setUp('day', '2024-01-01', '2024-03-15')
  const latest = () => bloc.pages.value.range(0).end.toString()
  expect(latest()).toBe('2024-03-15')
  bloc.changeType('week')
  bloc.selectDate(day('2024-03-12'))
  bloc.changeType('day')
  expect(latest()).toBe('2024-03-15')
  bloc.changeDays(day('2024-02-01'))
  expect(latest()).toBe('2024-06-14')
})

it('keeps to the pages that are left when the first day becomes known', async () => {
  const { bloc, asked } = setUp('week', '2015-01-01')
  void bloc.load(0)
  await settled()
  asked()
  bloc.setFirstDay(day('2024-06-12'))
  expect(asked()).toEqual(['2024-06-12'])
  expect(bloc.pages.value.lastPage).toBe(0)
})

it('knows a new day when the user comes back, and renews what it loaded long ago while that stays in sight', async () => {
  const { bloc, asked } = setUp('day', '2024-06-01')
  void bloc.load(0)
  await settled()
  const { key } = bloc.pages.value.range(0)
  expect(bloc.renew(0)).toBe(0)
  await settled()
  expect(asked()).toEqual(['2024-06-14', '2024-06-13'])

  vi.setSystemTime(new Date(2024, 5, 14, 18))
  bloc.renew(0)
  expect(bloc.results.value.get(key)).toEqual({ status: 'loading', data: key })
  expect(asked()).toEqual(['2024-06-14'])

  vi.setSystemTime(new Date(2024, 5, 16, 5))
  expect(bloc.renew(3)).toBe(5)
  expect(bloc.pages.value.range(5).start.toString()).toBe('2024-06-11')
  vi.setSystemTime(new Date(2024, 5, 17, 5))
  expect(bloc.renew(0)).toBe(0)
  expect(bloc.pages.value.range(0).start.toString()).toBe('2024-06-17')
})
