import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { BoundedDateRange } from '../../utils/calendar_periods'
import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import { CalendarBloc } from './calendar_bloc'

const day = (text: string) => Temporal.PlainDate.from(text)
const settled = () => vi.advanceTimersByTimeAsync(1)

beforeEach(() => {
  vi.useFakeTimers()
  vi.setSystemTime(new Date(2024, 5, 14, 12))
})
afterEach(() => void vi.useRealTimers())

function setUp(type: TrackerType, first = '2024-01-01', last?: string) {
  const requested: string[] = []
  const fetch = vi.fn(async (range: BoundedDateRange, _type: TrackerType, _signal: AbortSignal) => {
    requested.push(range.start.toString())
    await new Promise(resolve => setTimeout(resolve))
    return range.key
  })
  const bloc = new CalendarBloc(fetch, day(first), type, { last: last ? day(last) : undefined })
  const scrollTo = (position: number) => {
    bloc.pager.setPosition(position)
    bloc.onScroll()
  }
  return { bloc, fetch, scrollTo, requested: () => requested.splice(0) }
}

it('loads a page once, and retries a failed one only on an explicit load', async () => {
  const { bloc, fetch, scrollTo } = setUp('day', '2024-06-14')
  fetch.mockImplementationOnce(() => {
    throw new Error('no signal')
  })
  expect(await bloc.load()).toBeUndefined()
  const { key } = bloc.pages.value.range(0)
  expect(bloc.results.value.get(key)?.status).toBe('failed')
  scrollTo(0)
  expect(fetch).toHaveBeenCalledOnce()
  const both = Promise.all([bloc.load(), bloc.load()])
  await settled()
  expect(await both).toEqual([key, key])
  expect(await bloc.load()).toBe(key)
  expect(fetch).toHaveBeenCalledTimes(2)
})

it('loads both visible pages of a swipe, and aborts requests when the type of period changes', async () => {
  const { bloc, fetch, scrollTo, requested } = setUp('month', '2024-05-10')
  scrollTo(0.2)
  scrollTo(0.6)
  scrollTo(1.1)
  expect(requested()).toEqual(['2024-06-01', '2024-05-01'])
  bloc.changeType('week')
  expect(fetch.mock.calls[0]?.[2].aborted).toBe(true)
  await settled()
  expect([...bloc.results.value.keys()][0]).toBe('2024-06-08-2024-06-14')
  bloc.selectDate(day('2024-05-28'))
  expect(bloc.pager.page).toBe(2)
  expect(requested()).toEqual(['2024-06-08', '2024-06-01', '2024-05-28'])
})

it('loads adjacent pages only after the current page has loaded', async () => {
  const { bloc, scrollTo, requested } = setUp('month')
  bloc.selectDate(day('2024-03-05'))
  expect(requested()).toEqual(['2024-03-01'])
  await settled()
  expect(requested()).toEqual(['2024-02-01', '2024-04-01'])
  await settled()
  scrollTo(3.6)
  await settled()
  expect(requested()).toEqual(['2024-01-01'])
})

it('ends with the given last day, whichever day or type of period is selected', async () => {
  const { bloc } = setUp('day', '2024-01-01', '2024-03-15')
  const latest = () => bloc.pages.value.range(0).end.toString()
  expect(latest()).toBe('2024-03-15')
  bloc.changeType('week')
  bloc.selectDate(day('2024-03-12'))
  bloc.changeType('day')
  expect(latest()).toBe('2024-03-15')
  bloc.changeBounds(day('2024-02-01'))
  expect(latest()).toBe('2024-06-14')
})

it('keeps only the pages since the first day once that is known', async () => {
  const { bloc, requested } = setUp('week', '2015-01-01')
  void bloc.load()
  await settled()
  requested()
  bloc.pager.jumpTo(400)
  bloc.setFirstDay(day('2024-06-12'))
  expect(requested()).toEqual(['2024-06-12'])
  expect([bloc.pages.value.lastPage, bloc.pager.page]).toEqual([0, 0])
})

it('adds a page for a new day when the user returns, and shows old data while it is reloaded', async () => {
  const { bloc, requested } = setUp('day', '2024-06-01')
  void bloc.load()
  await settled()
  const { key } = bloc.pages.value.range(0)
  bloc.refresh()
  await settled()
  expect(requested()).toEqual(['2024-06-14', '2024-06-13'])

  vi.setSystemTime(new Date(2024, 5, 14, 18))
  bloc.refresh()
  expect(bloc.results.value.get(key)).toEqual({ status: 'loading', data: key })
  expect(requested()).toEqual(['2024-06-14'])

  vi.setSystemTime(new Date(2024, 5, 16, 5))
  bloc.pager.jumpTo(3)
  bloc.refresh()
  expect(bloc.pager.page).toBe(5)
  expect(bloc.pages.value.range(5).start.toString()).toBe('2024-06-11')
  vi.setSystemTime(new Date(2024, 5, 17, 5))
  bloc.pager.jumpTo(0)
  bloc.refresh()
  expect(bloc.pager.page).toBe(0)
  expect(bloc.pages.value.range(0).start.toString()).toBe('2024-06-17')
})
