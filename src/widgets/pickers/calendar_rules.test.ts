import { describe, expect, it } from 'vitest'
import type { CalendarType } from '../../utils/tracker_and_calendar_periods'
import {
  getDaysOnMonthPage,
  getFirstDayOfTappedPeriod,
  getMonthsOnYearPage,
  getSelectedDateRange,
  selectionTypeOf,
} from './calendar_rules'

const date = (text: string) => Temporal.PlainDate.from(text)
const bounds = (first: string, last: string) => ({ first: date(first), last: date(last) })

describe('selecting a period', () => {
  it.each<{ name: string; type: CalendarType; from: string; to: string; tapped: string; picked: string }>([
    {
      name: 'seven days, starting with the tapped one',
      type: 'week',
      from: '2024-01-01',
      to: '2024-12-31',
      tapped: '05-03',
      picked: '2024-05-03',
    },
    {
      name: 'the last seven days of the calendar',
      type: 'week',
      from: '2024-01-01',
      to: '2024-05-05',
      tapped: '05-03',
      picked: '2024-04-29',
    },
    {
      name: 'fewer days than a week',
      type: 'week',
      from: '2024-05-02',
      to: '2024-05-05',
      tapped: '05-03',
      picked: '2024-05-02',
    },
    {
      name: 'a week in which clocks change',
      type: 'week',
      from: '2024-01-01',
      to: '2024-03-12',
      tapped: '03-12',
      picked: '2024-03-06',
    },
    {
      name: 'the last month',
      type: 'quarter',
      from: '2024-01-01',
      to: '2024-04-20',
      tapped: '04-01',
      picked: '2024-02-01',
    },
    {
      name: 'the month before the last',
      type: 'quarter',
      from: '2024-01-01',
      to: '2024-04-20',
      tapped: '03-01',
      picked: '2024-02-01',
    },
    {
      name: 'fewer months than a quarter',
      type: 'quarter',
      from: '2024-03-10',
      to: '2024-04-20',
      tapped: '04-01',
      picked: '2024-03-01',
    },
  ])('$type: $name', ({ type, from, to, tapped, picked }) => {
    expect(`${getFirstDayOfTappedPeriod(type, bounds(from, to), date(`2024-${tapped}`))}`).toBe(picked)
  })

  it('starts the last week on Monday if it may extend to Sunday', () => {
    const upToFriday = bounds('2024-01-01', '2024-05-03')
    expect(`${getFirstDayOfTappedPeriod('week', upToFriday, date('2024-05-02'), true)}`).toBe('2024-04-29')
    expect(`${getFirstDayOfTappedPeriod('week', upToFriday, date('2024-04-28'), true)}`).toBe('2024-04-27')
  })
})

describe('the calendar pages', () => {
  const count = (cells: readonly unknown[]) => [cells.length, cells.filter(cell => !cell).length]

  it('start with blanks for the days of the previous month', () => {
    expect(count(getDaysOnMonthPage(date('2024-04-01'), 1))).toEqual([30, 0])
    expect(count(getDaysOnMonthPage(date('2024-04-01'), 7))).toEqual([31, 1])
  })

  it.each([
    { name: 'within a year', selected: '2024-03-01', last: '2030-12-31', here: [12, 0], next: [12, 0] },
    { name: 'over New Year from November', selected: '2024-11-01', last: '2030-12-31', here: [13, 0], next: [15, 1] },
    { name: 'over New Year from December', selected: '2024-12-01', last: '2030-12-31', here: [14, 0], next: [15, 2] },
    { name: 'until the year ends', selected: '2024-11-01', last: '2024-12-31', here: [12, 0], next: [12, 0] },
  ])('show all of three selected months: $name', ({ selected, last, here, next }) => {
    const range = getSelectedDateRange('quarter', bounds('2000-01-01', last), date(selected))
    expect([count(getMonthsOnYearPage(2024, range)), count(getMonthsOnYearPage(2025, range))]).toEqual([here, next])
  })

  it('distinguish the ends of the selection from its middle', () => {
    const types = ['02', '03', '04', '05', '06'].map(month =>
      selectionTypeOf(`2024-${month}-01`, '2024-03-01', '2024-05-01'),
    )
    expect(types).toEqual(['none', 'first', 'selected', 'last', 'none'])
  })
})
