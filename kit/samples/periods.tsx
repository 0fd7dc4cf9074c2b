import { useState } from 'react'
import { CalendarPeriodPagination } from '../../src/utils/calendar_period_pagination'
import { getCurrentPhoneDate } from '../../src/utils/calendar_periods'
import { formatCalendarPeriodWithYear, periodLabel, selectionLabel } from '../../src/utils/chart_period_labels'
import { splitIntoPeriods } from '../../src/utils/chart_time_intervals'
import type { TrackerType } from '../../src/utils/tracker_and_calendar_periods'
import {
  DistanceMiAndKmFormatter,
  DistanceYdAndMetersFormatter,
  FeedFormatter,
  PressureFormatter,
  RainfallInchAndMmFormatter,
  TemperatureFormatter,
  WindFormatter,
} from '../../src/utils/units'
import { Button } from '../../src/widgets/touch/button'
import { State } from '../state'

export const title = 'Periods and units'

const types: readonly TrackerType[] = ['day', 'day24h', 'week', 'month', 'quarter']
const formatters = [
  TemperatureFormatter,
  WindFormatter,
  PressureFormatter,
  RainfallInchAndMmFormatter,
  DistanceYdAndMetersFormatter,
  DistanceMiAndKmFormatter,
  FeedFormatter,
]

/** The texts of a pager over the last hundred days. */
export default function Periods() {
  return (
    <>
      {types.map(type => (
        <State key={type} name={type}>
          <Pager type={type} />
        </State>
      ))}
      <State name="30 and 0.5 of each unit, imperial and metric">
        {formatters.map(Formatter => (
          <div key={Formatter.name}>
            {[new Formatter('imperial'), new Formatter('metric')]
              .map(each => `${each.format(30)}, ${each.format(0.5)}`)
              .join(' · ')}
          </div>
        ))}
      </State>
    </>
  )
}

function Pager({ type }: { readonly type: TrackerType }) {
  const [pages] = useState(() => CalendarPeriodPagination.latest(type, getCurrentPhoneDate().subtract({ days: 100 })))
  const [page, setPage] = useState(0)
  const range = pages.range(page)
  const rows = splitIntoPeriods(type, range.start, 'camera', { coarse: true })
  return (
    <>
      <div>
        <Button onClick={() => setPage(page + 1)} disabled={page === pages.lastPage}>
          Earlier
        </Button>
        <Button onClick={() => setPage(page - 1)} disabled={page === 0}>
          Later
        </Button>
        {page} of {pages.lastPage}
      </div>
      <strong>{formatCalendarPeriodWithYear(type, range)}</strong>
      <span>In a calendar: {selectionLabel(type, range)}</span>
      <span>In a table: {rows.map(row => periodLabel(row, type)).join(', ')}</span>
    </>
  )
}
