import { useCallback } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import { useClosePageWithDevice, useUpToDateDevice } from '../../domain/devices/use_device'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import { ChartPager } from '../../widgets/charts/chart_pager'
import { ChartPeriodSelector } from '../../widgets/charts/chart_period_selector'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { weatherStationTexts as texts } from './remote_weather_station_texts'
import styles from './rws_details_page.module.css'
import { RwsDiagrams } from './rws_diagrams'
import { RwsWeatherInfoWidget } from './rws_weather_info_widget'
import { WeatherStationBloc } from './weather_station_bloc'
import type { WeatherStationChartData } from './weather_station_chart_data'

export function registerPageDependencies(scope: DependencyScope, station: AppCameraModel): void {
  scope.bind(WeatherStationBloc, get => new WeatherStationBloc(get(CloudProvider), get(CamerasUseCase), station))
}

const chartCount = 6

/** The latest readings of a weather station, and charts of all earlier ones. */
export default function RwsDetailsPage({ argument }: PageProps<AppCameraModel>) {
  const bloc = useDependency(WeatherStationBloc)
  const station = useUpToDateDevice(argument)
  useClosePageWithDevice(station)
  const cameras = useDependency(CamerasBloc)
  useServerDataUpdates(cameras.request)
  const [unit] = useStoredPreference(measurementUnit)
  const draw = useCallback((series: WeatherStationChartData) => <RwsDiagrams series={series} unit={unit} />, [unit])
  return (
    <PageFrame title={station.name} isName hasBack banner={<ModeBanner />}>
      <RwsWeatherInfoWidget station={station} />
      <div className={styles.header}>
        <ChartPeriodSelector bloc={bloc} />
      </div>
      <ChartPager bloc={bloc} charts={chartCount} failed={texts.historyError}>
        {draw}
      </ChartPager>
    </PageFrame>
  )
}
