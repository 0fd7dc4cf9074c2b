import { Wind } from 'lucide-react'
import { useEffect } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { marked } from '../../../kernel/labels'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import type { MapController } from '../../../map_sdk/map_controller'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { IconButton } from '../../../widgets/touch/button'
import { CameraMapBloc, canUseMapObjects } from '../camera_map_bloc'
import type { MapMode } from '../map_part'
import { mapWeatherTexts as texts } from './map_weather_texts'
import { MapWindBloc } from './map_wind_bloc'
import { WindRose } from './wind_rose'
import { WindSheet } from './wind_sheet'

interface WindOverMapProps {
  readonly map: MapController
  readonly onClose: () => void
}

/** The rose over the middle of the map, which can be moved below it, and the hours at its foot. */
function WindOverMap({ map, onClose }: WindOverMapProps) {
  const bloc = useInstance(MapWindBloc)
  useEffect(() => {
    const following = bloc.follow(map.view.cameraState)
    return () => following.dispose()
  }, [bloc, map])
  return (
    <>
      <WindRose map={map} />
      <WindSheet onClose={onClose} />
    </>
  )
}

const windMode: MapMode = {
  Content: WindOverMap,
  onTap: ({ view }, point) => view.moveCamera({ point, isAnimated: true }),
}

/** Lays the wind over the map, with one tap. */
export function WindButton() {
  const bloc = useInstance(CameraMapBloc)
  const feedback = useInstance(Feedback)
  const isOn = useValue(bloc.state, ({ mode }) => mode === windMode)
  const toggle = () => {
    const { cameras } = bloc.state.value
    if (isOn) bloc.setMode(undefined)
    else if (canUseMapObjects(cameras)) bloc.setMode(windMode)
    else {
      const hasOwn = cameras.some(({ model, isForeign }) => deviceTypeOf(model) === 'camera' && !isForeign)
      feedback.showMessage(hasOwn ? texts.noActivePlan : texts.noCamera, { type: 'error', staticText: true })
    }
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
