import type { CloudProvider } from '../../cloud/cloud_provider'
import { getRwsStatusHistory } from '../../cloud/operations/weather_station'
import type { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import { deviceTimeNow } from '../../domain/devices/device_clock'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { oldestOnboardingDay, onboardingDay } from '../../models/camera/onboarding_day'
import { asUtcTime } from '../../utils/camera_time'
import { trackerTypeForClock } from '../../utils/period_labels'
import type { BoundedDateRange, TrackerType } from '../../utils/periods'
import { CalendarBloc } from '../../widgets/charts/calendar_bloc'
import { type StationSeries, stationSeries } from './station_series'

const granularities = {
  day: 'Minutes',
  day24h: 'Minutes',
  week: 'Hourly',
  month: 'Daily',
  quarter: 'Weekly',
} as const satisfies Readonly<Record<TrackerType, string>>

/** Loads the readings of a weather station for a period, such as a day or a week. */
export class WeatherStationBloc extends CalendarBloc<StationSeries> {
  constructor(
    cloud: Pick<CloudProvider, 'send'>,
    cameras: Pick<CamerasUseCase, 'loadOnboardingDate'>,
    station: AppCameraModel,
  ) {
    const load = async ({ start, startsAt, endsAt }: BoundedDateRange, type: TrackerType, signal: AbortSignal) => {
      // For a week, also loads the day before and after, since the lines of its charts continue to them.
      const margin = type === 'week' ? { days: 1 } : { days: 0 }
      const request = getRwsStatusHistory({
        stationId: station.id,
        start: asUtcTime(startsAt.subtract(margin)),
        end: asUtcTime(endsAt.add(margin)),
        granularity: granularities[type],
      })
      return stationSeries(await cloud.send(request, { signal }), type, start)
    }
    super(load, onboardingDay(station) ?? oldestOnboardingDay, trackerTypeForClock(), {
      today: () => deviceTimeNow(station).toPlainDate(),
    })
    if (!onboardingDay(station)) void this.#loadFirstDay(cameras.loadOnboardingDate(station))
  }

  async #loadFirstDay(onboardingDate: Promise<string | undefined>): Promise<void> {
    const first = onboardingDay({ onboardingDate: await onboardingDate })
    if (first) this.setFirstDay(first)
  }
}
