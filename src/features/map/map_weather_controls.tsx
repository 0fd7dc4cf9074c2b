import { Wind } from 'lucide-react'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { MapController } from '../../map_sdk/map_controller'
import { IconButton } from '../../widgets/touch/button'
import { CameraMapBloc, canUseMapObjects } from './camera_map_bloc'
import { mapWeatherTexts as texts } from './map_weather_texts'
import { MonthlySatelliteChipWidget } from './monthly_satellite_chip_widget'
import { MapPickerWidget, WeatherTimeSheet } from './weather_time'
import { WindMode } from './wind_mode'

/** Lays the wind over the map, with one tap. */
export function WindButton() {
  const bloc = useInstance(CameraMapBloc)
  const feedback = useInstance(Feedback)
  const isOn = useValue(bloc.state, ({ mode }) => mode === 'windDirection')
  const toggle = () => {
    if (isOn) bloc.setMode('none')
    else if (canUseMapObjects(bloc.state.value.cameras)) bloc.setMode('windDirection')
    else feedback.showMessage(texts.noActivePlan, { type: 'error', staticText: true })
  }
  return (
    <IconButton
      icon={Wind}
      aria-label={isOn ? texts.hideWind : texts.showWind}
      aria-pressed={isOn}
      onClick={toggle}
      {...marked('cameraMap_wind_direction_btn')}
    />
  )
}

/** What tells of the weather at the foot of the map, one thing at a time. */
export function MapWeatherControls({ map }: { readonly map: MapController }) {
  const bloc = useInstance(CameraMapBloc)
  const { mode, selectedId } = useValue(bloc.state)
  const close = () => bloc.setMode('none')
  if (mode === 'windDirection') return <WindMode map={map} onClose={close} />
  if (mode === 'weatherTime') return <WeatherTimeSheet map={map} onClose={close} />
  if (selectedId !== undefined) return null
  return (
    <>
      <MapPickerWidget map={map} />
      <MonthlySatelliteChipWidget />
    </>
  )
}
