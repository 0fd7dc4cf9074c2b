import type { CloudProvider } from '../../cloud/cloud_provider'
import { getRwsStatusHistory } from '../../cloud/operations/weather_station'
import { CalendarBloc } from '../../kernel/calendar_bloc'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { withoutZone } from '../../utils/camera_time'
import type { BoundedDateRange, TrackerType } from '../../utils/periods'
import { type StationSeries, stationSeries } from './station_series'

const granularities = {
  day: 'Minutes',
  day24h: 'Minutes',
  week: 'Hourly',
  month: 'Daily',
  quarter: 'Weekly',
} as const satisfies Readonly<Record<TrackerType, string>>

/** Nobody has had a station for longer. */
const oldest = Temporal.PlainDate.from('2015-01-01')

/** What a weather station has measured, period by period. */
export class WeatherStationBloc extends CalendarBloc<StationSeries> {
  constructor(cloud: Pick<CloudProvider, 'send'>, station: Pick<AppCameraModel, 'id' | 'onboardingDate'>) {
    const load = async ({ start, startsAt, endsAt }: BoundedDateRange, type: TrackerType, signal: AbortSignal) => {
      // The lines of a week run in from the day before and out to the day after.
      const more = type === 'week' ? { days: 1 } : { days: 0 }
      const question = getRwsStatusHistory({
        stationId: station.id,
        start: withoutZone(startsAt.subtract(more)),
        end: withoutZone(endsAt.add(more)),
        granularity: granularities[type],
      })
      return stationSeries(await cloud.send(question, { signal }), type, start)
    }
    super(load, firstDayOf(station.onboardingDate))
  }
}

function firstDayOf(onboardingDate: string | undefined): Temporal.PlainDate {
  const [date = ''] = onboardingDate?.split('T') ?? []
  return /^\d{4}-\d\d-\d\d$/.test(date) ? Temporal.PlainDate.from(date) : oldest
}
