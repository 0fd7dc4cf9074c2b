import { Layers } from 'lucide-react'
import { lazy } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { MapController } from '../../map_sdk/map_controller'
import { useChoice } from '../../storage/choices'
import { measurementUnit } from '../../storage/view_choices'
import { BottomCompassWidget } from '../../widgets/drawn/bottom_compass_widget'
import { RulerWidget } from '../../widgets/drawn/ruler_widget'
import {
  LocationCompassIcon,
  LocationDisabledIcon,
  LocationEnabledIcon,
  RulerIcon,
} from '../../widgets/icons/assets/map'
import { IconButton } from '../../widgets/touch/button'
import { Ring } from '../../widgets/touch/ring'
import { CameraMapBloc } from './camera_map_bloc'
import { cardHeightPx } from './card_height'
import { CurrentWeatherIconWidget } from './current_weather_icon_widget'
import { HeatMapBloc } from './heat_map_bloc'
import { HeatMapButtons, HeatMapChips } from './heat_map_controls'
import { LocationDialog } from './location_dialog'
import styles from './map_controls.module.css'
import type { MapStyle } from './map_layers'
import { MapStyleBloc } from './map_style_bloc'
import { mapTexts as texts } from './map_texts'
import { MapWeatherControls, WindButton } from './map_weather_controls'
import { hasCompass } from './phone_compass'
import { reportedStyles } from './reported_styles'

const CameraMapDrawer = lazy(() => import('./camera_map_drawer'))

const locationIcons = {
  none: LocationDisabledIcon,
  currentLocation: LocationEnabledIcon,
  compass: LocationCompassIcon,
} as const

/** The buttons over the map. Which there are follows from the state of the page. */
export function MapControls({ map }: { readonly map: MapController }) {
  const { compass, mode, selectedId, isLocating } = useValue(useInstance(CameraMapBloc).state)
  const analytics = useInstance(AnalyticsUseCase)
  const feedback = useInstance(Feedback)
  const styleBloc = useInstance(MapStyleBloc)
  const hasOverlays = useValue(styleBloc.layers, ({ hasContours, weather }) => hasContours || weather.length > 0)
  const changeLocation = useLocationButton()

  const openLayers = async () => {
    analytics.track('Map Layers')
    const onStyleChosen = (style: MapStyle) =>
      analytics.track('Map Layers_Base_Change', { Base: reportedStyles[style] })
    await feedback.sheet(CameraMapDrawer, { bloc: styleBloc, hasOverlays: true, onStyleChosen })
    analytics.track('Map Layers_Close')
  }
  // What is told or made there has controls of its own.
  if (mode === 'object' || mode === 'work' || mode === 'drawing') return null
  return (
    <>
      {compass === 'compass' ? <Walking map={map} /> : <HeatMapChips />}
      {compass !== 'compass' && (
        <>
          <CurrentWeatherIconWidget map={map} />
          <MapWeatherControls map={map} />
        </>
      )}
      <div
        className={styles.column}
        style={{ '--card': selectedId || mode !== 'none' ? `${cardHeightPx / 16}rem` : undefined }}
      >
        {compass !== 'compass' && <HeatMapButtons />}
        {compass !== 'compass' && <WindButton />}
        {compass !== 'compass' && (
          <IconButton
            icon={Layers}
            aria-label={texts.layers}
            data-on={hasOverlays}
            onClick={() => void openLayers()}
            {...marked('cameraMap_layers_btn')}
          />
        )}
        <span className={styles.location}>
          <IconButton
            icon={locationIcons[compass]}
            aria-label={isLocating ? texts.locating : texts.location[compass]}
            aria-busy={isLocating}
            onClick={() => void changeLocation()}
            {...marked('cameraMap_location_btn')}
          />
          {isLocating && <Ring />}
        </span>
      </div>
    </>
  )
}

/** From nowhere to the user's place, on to a map that turns with the phone, and back. */
function useLocationButton(): () => Promise<void> {
  const bloc = useInstance(CameraMapBloc)
  const location = useInstance(LocationUseCase)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const heatMap = useInstance(HeatMapBloc)
  const locate = async (): Promise<void> => {
    if (await bloc.locate()) return
    const status = location.status.value
    if (status === 'permissionDenied' || status === 'locationDisable') {
      // Where it tells what was seen, the map stays.
      if ((await feedback.dialog(LocationDialog, status)) && !heatMap.state.value.isOn) await locate()
    } else feedback.showMessage(texts.noPosition, { type: 'error', staticText: true })
  }
  return async () => {
    analytics.track('Map_gps')
    const { compass, isLocating } = bloc.state.value
    if (isLocating) return
    if (compass === 'compass') {
      bloc.stopTurning()
      analytics.track('Map_gps_Compass')
    } else if (compass === 'currentLocation') {
      const looking = hasCompass()
      bloc.turnWithPhone()
      if (!(await looking)) feedback.showMessage(texts.mapCompassIsNotSupport, { type: 'error', staticText: true })
    } else await locate()
  }
}

const yardsPerMeter = 1.09361

/** What helps someone who walks with the phone in their hand: where they head, and how far things are. */
function Walking({ map }: { readonly map: MapController }) {
  const bloc = useInstance(CameraMapBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const hasRuler = useValue(bloc.state, ({ hasRuler }) => hasRuler)
  const [unit] = useChoice(measurementUnit)
  const bearing = useValue(map.view.cameraState, ({ bearing }) => bearing)
  useValue(map.view.cameraState, ({ zoom }) => zoom)
  const toggle = () => analytics.track('Map_gps_Distance', { Action: bloc.toggleRuler() ? 'Enable' : 'Disable' })
  return (
    <>
      <div className={styles.dial}>
        <BottomCompassWidget bearing={bearing} />
      </div>
      {hasRuler && (
        <div className={styles.ruler}>
          <RulerWidget unit={unit} yardsPerPixel={map.view.metersPerPixel * yardsPerMeter} />
        </div>
      )}
      <div className={`${styles.column} ${styles.top}`}>
        <IconButton
          icon={RulerIcon}
          aria-label={hasRuler ? texts.hideRuler : texts.showRuler}
          aria-pressed={hasRuler}
          onClick={toggle}
        />
      </div>
    </>
  )
}
