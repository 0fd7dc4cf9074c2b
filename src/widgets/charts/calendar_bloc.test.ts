import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { BoundedDateRange } from '../../utils/calendar_periods'
import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import { CalendarBloc } from './calendar_bloc'

const day = (text: string) => Temporal.PlainDate.from(text)

beforeEach(() => {
  vi.useFakeTimers()
  vi.setSystemTime(new Date(2024, 5, 14, 12))
})
afterEach(() => void vi.useRealTimers())

function setUp(type: TrackerType, first = '2024-01-01', last?: string) {
  const requested: string[] = []
  const fetch = vi.fn(async (range: BoundedDateRange, _type: TrackerType, _signal: AbortSignal) => {
    requested.push(range.start.toString())
    return range.key
  })
  const bloc = new CalendarBloc(fetch, day(first), type, { last: last ? day(last) : undefined })
  return { bloc, fetch, load: () => void bloc.load(), requested: () => requested }
}

it('aborts requests when the type of period changes, and shows the period of a chosen day', async () => {
  const { bloc, fetch, load, requested } = setUp('month', '2024-05-10')
  load()
  bloc.changeType('week')
  expect(fetch.mock.calls[0]?.[2].aborted).toBe(true)
  load()
  bloc.selectDate(day('2024-05-28'))
  expect(bloc.pager.page).toBe(2)
  load()
  expect(requested()).toEqual(['2024-06-01', '2024-06-08', '2024-05-28'])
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

it('keeps only the pages since the first day once that is known', () => {
  const { bloc, load, requested } = setUp('week', '2015-01-01')
  bloc.pager.jumpTo(400)
  bloc.setFirstDay(day('2024-06-12'))
  expect([bloc.pages.value.lastPage, bloc.pager.page]).toEqual([0, 0])
  load()
  expect(requested()).toEqual(['2024-06-12'])
})

it('adds a page for a new day, and keeps showing the same days unless the latest ones were shown', () => {
  const { bloc } = setUp('day', '2024-06-01')
  bloc.pager.jumpTo(3)
  for (const [today, page, shown] of [
    ['2024-06-14', 3, '2024-06-11'],
    ['2024-06-16', 5, '2024-06-11'],
  ] as const) {
    vi.setSystemTime(new Date(`${today}T12:00`))
    bloc.extendTo(day(today))
    expect([bloc.pager.page, `${bloc.pages.value.range(page).start}`]).toEqual([page, shown])
  }
  bloc.pager.jumpTo(0)
  vi.setSystemTime(new Date('2024-06-17T12:00'))
  bloc.extendTo(day('2024-06-17'))
  expect([bloc.pager.page, `${bloc.pages.value.range(0).start}`]).toEqual([0, '2024-06-17'])
})
