import { Wind } from 'lucide-react'
import { useEffect } from 'react'
import { useServerDataUpdates } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { MapController } from '../../../map_sdk/map_controller'
import { IconButton } from '../../../widgets/touch/button'
import { CameraMapBloc, canUseMapObjects } from '../camera_map_bloc'
import type { MapInteractionMode } from '../map_page_button_or_overlay'
import { showPlanOrCameraNeededDialog } from '../objects/show_plan_or_camera_needed_dialog'
import { mapWeatherTexts as texts } from './map_weather_texts'
import { MapWindBloc } from './map_wind_bloc'
import { MapWindRose } from './map_wind_rose'
import { WindSheet } from './wind_sheet'

interface WindOverMapProps {
  readonly map: MapController
  readonly onClose: () => void
}

/** Shows the wind rose over the middle of the map, and a sheet where the user selects the hour. */
function WindOverMap({ map, onClose }: WindOverMapProps) {
  const bloc = useDependency(MapWindBloc)
  useEffect(() => {
    const subscription = bloc.follow(map.view.cameraState)
    return () => subscription.dispose()
  }, [bloc, map])
  useServerDataUpdates(useObservableValue(bloc.forecast))
  return (
    <>
      <MapWindRose map={map} />
      <WindSheet map={map} onClose={onClose} />
    </>
  )
}

const windMode: MapInteractionMode = {
  Content: WindOverMap,
  onTap: ({ view }, point) => view.moveCamera({ point, isAnimated: true }),
}

/** Button that shows and hides the wind on the map. */
export function WindButton() {
  const bloc = useDependency(CameraMapBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const isOn = useObservableValue(bloc.state, ({ mode }) => mode === windMode)
  const toggle = () => {
    const { cameras, compass } = bloc.state.value
    if (isOn) bloc.setMode(undefined)
    else if (canUseMapObjects(cameras)) {
      // In compass mode, the map stays centered on the user's position. End this mode, so that the user can move the
      // map to see the wind at other places.
      if (compass === 'compass') bloc.endCompassMode()
      bloc.setMode(windMode)
    } else void showPlanOrCameraNeededDialog(cameras, { feedback, analytics })
  }
  return (
    <IconButton
      icon={Wind}
      aria-label={texts.windAnalysis}
      aria-pressed={isOn}
      onClick={toggle}
      {...getTestIdAttributes('cameraMap_wind_direction_btn')}
    />
  )
}
