import { useEffect, useState } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { useInstance } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { Scope } from '../../kernel/scope'
import { loading, useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { useChoice } from '../../storage/choices'
import { measurementUnit } from '../../storage/view_choices'
import { PageController } from '../../widgets/drawn/page_controller'
import { Pages } from '../../widgets/drawn/pages'
import { ModeBanner } from '../../widgets/frames/mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { LoadableView } from '../../widgets/states/loadable_view'
import { ThreeBlockLoadingWidget } from '../../widgets/states/skeletons'
import { RwsWeatherInfoWidget } from '../../widgets/weather/rws_weather_info_widget'
import styles from './rws_details_page.module.css'
import { RwsDiagramDataHeader } from './rws_diagram_data_header'
import { RwsDiagrams } from './rws_diagrams'
import { WeatherStationBloc } from './weather_station_bloc'
import { weatherStationTexts as texts } from './weather_station_texts'

export function binds(scope: Scope, station: AppCameraModel): void {
  scope.bind(WeatherStationBloc, get => new WeatherStationBloc(get(CloudProvider), station))
}

/** What a weather station measures: now, and in any period since it stands there. */
export default function RwsDetailsPage({ argument }: PageProps<AppCameraModel>) {
  const bloc = useInstance(WeatherStationBloc)
  const local = useInstance(LocalCamerasUseCase)
  const station = useValue(local.cameras.records, all => all?.find(({ id }) => id === argument.id)) ?? argument
  const [controller] = useState(() => new PageController())
  const pages = useValue(bloc.pages)
  useEffect(() => {
    const turning = controller.position.subscribe(position => bloc.onScroll(position))
    return () => turning.unsubscribe()
  }, [bloc, controller])
  return (
    <PageFrame title={station.name} isName hasBack banner={<ModeBanner />}>
      <RwsWeatherInfoWidget station={station} />
      <RwsDiagramDataHeader controller={controller} />
      <Pages controller={controller} count={pages.lastPage + 1} next="left">
        {page => <Period page={page} />}
      </Pages>
    </PageFrame>
  )
}

function Period({ page }: { readonly page: number }) {
  const bloc = useInstance(WeatherStationBloc)
  const [unit] = useChoice(measurementUnit)
  const { key } = useValue(bloc.pages).range(page)
  const readings = useValue(bloc.results, results => results.get(key)) ?? loading()
  return (
    <div className={styles.charts}>
      <LoadableView
        value={readings}
        skeleton={<ThreeBlockLoadingWidget />}
        failed={texts.historyError}
        onRetry={() => void bloc.load(page)}
      >
        {series => <RwsDiagrams series={series} unit={unit} />}
      </LoadableView>
    </div>
  )
}
