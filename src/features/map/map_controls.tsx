/*
 * Draws the buttons, chips and dials over an open map and turns taps into calls to the blocs,
 * whose observable state then decides what is drawn. The `compass` value is central: it switches
 * between the normal controls and compass mode, and the location button acts according to it.
 * Subfolders contribute their own buttons and overlays through an exported list, collected when
 * the module loads. Actions that wait for a position or a permission first remember the place, so
 * that a late answer doesn't disturb a user who has left the map.
 */
import { Layers } from 'lucide-react'
import { useEffect, useState } from 'react'
import { take } from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { Feedback } from '../../kernel/feedback'
import { createLazyComponent } from '../../kernel/lazy_component'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { compassSensor } from '../../map_sdk/compass_sensor'
import type { MapController } from '../../map_sdk/map_controller'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import {
  LocationCompassIcon,
  LocationDisabledIcon,
  LocationEnabledIcon,
  RulerIcon,
} from '../../widgets/icons/assets/map'
import { IconButton } from '../../widgets/touch/button'
import { Spinner } from '../../widgets/touch/spinner'
import { CameraMapBloc } from './camera_map_bloc'
import { hasRoomForButtonColumn, unscaledMapDeviceCardHeightPx } from './card_height'
import { HeatMapBloc } from './heat_map_bloc'
import { HeatMapButtons, HeatMapFilterBar } from './heat_map_controls'
import { BottomCompassWidget } from './instruments/bottom_compass_widget'
import { RulerWidget } from './instruments/ruler_widget'
import { LocationPermissionHelpDialog } from './location_permission_help_dialog'
import styles from './map_controls.module.css'
import type { MapStyle } from './map_layers'
import type { MapPageButtonOrOverlay } from './map_page_button_or_overlay'
import { mapStyleAnalyticsNames } from './map_style_analytics'
import { MapStyleBloc } from './map_style_bloc'
import { mapTexts as texts } from './map_texts'
import { requestPhoneCompassAccess } from './phone_compass'
import { useMapExitDetector } from './use_map_exit_detector'

/**
 * Vite resolves the pattern at build time, so it must stay a literal string. A direct subfolder
 * joins in by having a file of this name with this export; no import has to be added here. Eager
 * loading makes the list complete before the first render.
 */
const files = import.meta.glob<readonly MapPageButtonOrOverlay[]>('./*/map_page_buttons_and_overlays.tsx', {
  eager: true,
  import: 'mapPageButtonsAndOverlays',
})
const mapPageButtonsAndOverlays = Object.values(files).flat()
/**
 * In compass mode, `isTurning` drops the additions that don't declare `staysInCompassMode`. React
 * tells the additions of a place apart by `key`, so keys must be unique among them.
 */
const additionsAt = (place: MapPageButtonOrOverlay['place'], map: MapController, isTurning = false) =>
  mapPageButtonsAndOverlays
    .filter(addition => addition.place === place && (!isTurning || addition.staysInCompassMode))
    .map(({ key, Content }) => <Content key={key} map={map} />)

/**
 * Its code is loaded separately from the map page, as most visits can do without the drawer.
 */
const CameraMapDrawer = createLazyComponent(() => import('./camera_map_drawer'))

/**
 * One icon for each value of `compass`. A tap in these states locates the user, starts compass
 * mode or ends it, in this order.
 */
const locationIcons = {
  none: LocationDisabledIcon,
  currentLocation: LocationEnabledIcon,
  compass: LocationCompassIcon,
} as const

interface MapControlsProps {
  readonly map: MapController
}

/** The controls over the map. */
export function MapControls({ map }: MapControlsProps) {
  // Undefined if there is no mode, which leaves the controls visible.
  const hidesControls = useObservableValue(useDependency(CameraMapBloc).state, ({ mode }) => mode?.hidesControls)
  return (
    <>
      {additionsAt('always', map)}
      {!hidesControls && <Controls map={map} />}
    </>
  )
}

/** The buttons and chips over the map, depending on the state of the page. */
function Controls({ map }: MapControlsProps) {
  const bloc = useDependency(CameraMapBloc)
  const { compass, mode, selectedId, isLocating } = useObservableValue(bloc.state)
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const styleBloc = useDependency(MapStyleBloc)
  // Marks the layers button as on. The map style doesn't count, only contour lines and weather.
  const hasOverlays = useObservableValue(
    styleBloc.layers,
    ({ hasContours, weather }) => hasContours || weather.length > 0,
  )
  const hasHeatMap = useObservableValue(useDependency(HeatMapBloc).state, ({ isOn }) => isOn)
  const changeLocation = useLocationButton()
  // A selected device and a mode both bring a card, for which the button column must leave room.
  const hasCard = selectedId !== undefined || mode !== undefined

  const openLayers = async () => {
    analytics.track('Map Layers')
    const onStyleChosen = (style: MapStyle) =>
      analytics.track('Map Layers_Base_Change', { Base: mapStyleAnalyticsNames[style] })
    // This `hasOverlays` is a fixed option of the drawer, not the constant of the same name above.
    // The close event is tracked once the sheet's promise has resolved.
    await feedback.sheet(CameraMapDrawer, { bloc: styleBloc, hasOverlays: true, onStyleChosen })
    analytics.track('Map Layers_Close')
  }
  // Additions at the foot appear only if neither a mode nor a selected device takes that place.
  // `--card` is in rem, so the reserved height grows with the root font size: a card of 160 px
  // gives 10rem, which is 320 px if the root size is doubled from 16 to 32 px. `data-row` is set
  // if there is a card and the column lacks room, calculated with 7 while the heat map is on and
  // with 5 otherwise.
  return (
    <>
      {compass === 'compass' ? <CompassMode map={map} /> : <HeatMapFilterBar />}
      {compass !== 'compass' && (
        <>
          {additionsAt('over', map)}
          {mode ? (
            <mode.Content map={map} onClose={() => bloc.setMode(undefined)} />
          ) : (
            selectedId === undefined && additionsAt('foot', map)
          )}
        </>
      )}
      <div
        className={styles.column}
        style={{ '--card': hasCard ? `${unscaledMapDeviceCardHeightPx / 16}rem` : undefined }}
        data-row={hasCard && !hasRoomForButtonColumn(hasHeatMap ? 7 : 5, map.view.size)}
      >
        {compass !== 'compass' && <HeatMapButtons />}
        {additionsAt('button', map, compass === 'compass')}
        {compass !== 'compass' && (
          <IconButton
            icon={Layers}
            aria-label={texts.layers}
            data-on={hasOverlays}
            onClick={() => void openLayers()}
            {...getTestIdAttributes('cameraMap_layers_btn')}
          />
        )}
        <span className={styles.location}>
          <IconButton
            icon={locationIcons[compass]}
            aria-label={isLocating ? texts.locating : texts.location[compass]}
            aria-busy={isLocating}
            onClick={() => void changeLocation()}
            {...getTestIdAttributes('cameraMap_location_btn')}
          />
          {isLocating && <Spinner />}
        </span>
      </div>
    </>
  )
}

/**
 * Returns the action of the location button. Repeated taps center the map on the user, start compass mode and end it.
 */
function useLocationButton(): () => Promise<void> {
  const bloc = useDependency(CameraMapBloc)
  const location = useDependency(LocationUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const heatMap = useDependency(HeatMapBloc)
  const rememberPlace = useMapExitDetector()
  // Calls itself again when the help dialog returns a truthy answer, so the user needn't tap the
  // button a second time. Any other answer to the dialog ends the attempt without a message.
  const locate = async (): Promise<void> => {
    const isStillHere = rememberPlace()
    // The order matters: `isStillHere()` runs after the wait, so a failure that arrives once the
    // user has left the map opens no dialog and shows no message.
    if ((await bloc.locate()) || !isStillHere()) return
    const status = location.status.value
    if (status === 'permissionDenied' || status === 'locationDisable') {
      // Doesn't move the map if the user has switched on the heat map meanwhile.
      if ((await feedback.dialog(LocationPermissionHelpDialog, status)) && !heatMap.state.value.isOn) await locate()
    } else feedback.showMessage(texts.noPosition, { type: 'error', staticText: true })
  }
  return async () => {
    analytics.track('Map_gps')
    const { compass, isLocating } = bloc.state.value
    // Further taps during a search are tracked but don't start a second one.
    if (isLocating) return
    if (compass === 'compass') {
      bloc.endCompassMode()
      analytics.track('Map_gps_Compass')
    } else if (compass === 'currentLocation') {
      // Asks within the tap and before any waiting, because some browsers, such as Safari on iOS,
      // allow the prompt for motion sensors only during a user gesture. Compass mode starts
      // without waiting for the answer.
      const compassCheck = requestPhoneCompassAccess()
      bloc.startCompassMode()
      const isStillHere = rememberPlace()
      // A failed check only leads to a message; compass mode isn't ended here.
      if (!(await compassCheck) && isStillHere())
        feedback.showMessage(texts.mapCompassIsNotSupport, { type: 'error', staticText: true })
    } else await locate()
  }
}

/** Whether the compass has reported a direction. Without one, the dial would show a wrong north. */
function useHasHeading(): boolean {
  const [hasHeading, setHasHeading] = useState(false)
  useEffect(() => {
    // The first heading is enough, so `take(1)` ends the subscription by itself. The cleanup is
    // for a phone that hasn't reported any heading before compass mode ends.
    const subscription = compassSensor.headings.pipe(take(1)).subscribe(() => setHasHeading(true))
    return () => subscription.unsubscribe()
  }, [])
  return hasHeading
}

/**
 * Converts the map's scale for the ruler: 2 meters per pixel are about 2.187 yards per pixel.
 */
const yardsPerMeter = 1.09361

/** Compass dial and ruler for users who walk with the phone in their hand. */
function CompassMode({ map }: MapControlsProps) {
  const bloc = useDependency(CameraMapBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const hasRuler = useObservableValue(bloc.state, ({ hasRuler }) => hasRuler)
  const [unit] = useStoredPreference(measurementUnit)
  const hasHeading = useHasHeading()
  const bearing = useObservableValue(map.view.cameraState, ({ bearing }) => bearing)
  // The result is unused on purpose. The subscription renders the ruler again when the zoom
  // changes, because `metersPerPixel` is a plain property that is read during rendering.
  useObservableValue(map.view.cameraState, ({ zoom }) => zoom)
  // Treats the result of `toggleRuler` as the new state, so true is tracked as `Enable`.
  const toggle = () => analytics.track('Map_gps_Distance', { Action: bloc.toggleRuler() ? 'Enable' : 'Disable' })
  return (
    <>
      {hasHeading && (
        <div className={styles.dial}>
          <BottomCompassWidget bearing={bearing} />
        </div>
      )}
      {hasRuler && (
        <div className={styles.ruler}>
          <RulerWidget unit={unit} yardsPerPixel={map.view.metersPerPixel * yardsPerMeter} />
        </div>
      )}
      <div className={`${styles.column} ${styles.top}`}>
        <IconButton icon={RulerIcon} aria-label={texts.ruler} aria-pressed={hasRuler} onClick={toggle} />
      </div>
    </>
  )
}
