import { getRwsStatusHistory } from '../../cloud/api_calls/remote_weather_station'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import { getCurrentDeviceTime } from '../../domain/devices/device_clock'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { earliestPossibleDeviceSetupDate, getDeviceSetupDate } from '../../models/camera/device_setup_date'
import type { BoundedDateRange } from '../../utils/calendar_periods'
import { treatLocalTimeAsUtc } from '../../utils/camera_time'
import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import { trackerTypeForClock } from '../../utils/tracker_and_calendar_periods'
import { CalendarBloc } from '../../widgets/charts/calendar_bloc'
import { createWeatherStationChartData, type WeatherStationChartData } from './weather_station_chart_data'

const granularities = {
  day: 'Minutes',
  day24h: 'Minutes',
  week: 'Hourly',
  month: 'Daily',
  quarter: 'Weekly',
} as const satisfies Readonly<Record<TrackerType, string>>

/** Loads the readings of a weather station for a period, such as a day or a week. */
export class WeatherStationBloc extends CalendarBloc<WeatherStationChartData> {
  constructor(
    cloud: Pick<CloudProvider, 'send'>,
    cameras: Pick<CamerasUseCase, 'loadOnboardingDate'>,
    station: AppCameraModel,
  ) {
    const load = async ({ start, startsAt, endsAt }: BoundedDateRange, type: TrackerType, signal: AbortSignal) => {
      // For a week, also load the day before and the day after, since the chart's lines continue into these days.
      const margin = type === 'week' ? { days: 1 } : { days: 0 }
      const request = getRwsStatusHistory({
        stationId: station.id,
        start: treatLocalTimeAsUtc(startsAt.subtract(margin)),
        end: treatLocalTimeAsUtc(endsAt.add(margin)),
        granularity: granularities[type],
      })
      return createWeatherStationChartData(await cloud.send(request, { signal }), type, start)
    }
    super(load, getDeviceSetupDate(station) ?? earliestPossibleDeviceSetupDate, trackerTypeForClock(), {
      today: () => getCurrentDeviceTime(station).toPlainDate(),
    })
    if (!getDeviceSetupDate(station)) void this.#loadFirstDay(cameras.loadOnboardingDate(station))
  }

  async #loadFirstDay(onboardingDate: Promise<string | undefined>): Promise<void> {
    const first = getDeviceSetupDate({ onboardingDate: await onboardingDate })
    if (first) this.setFirstDay(first)
  }
}
