/*
 * Lets the user place a device by moving the map under a fixed pin and then, for some devices and
 * modes, turn a dial to its direction. `EditLocationBloc` owns the step and the heading, while the
 * center of the map is the location, so nothing works until `EditorMap` has handed its map to the
 * page. Confirming sends the center or heading through the bloc to the function from `useSave`,
 * and the page closes only when the bloc returns a result. The direction step stays on the same
 * page and map, and the back button returns from it to the location.
 */
import { Compass, Hand, Layers, Locate } from 'lucide-react'
import { useEffect, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { DeviceChangeQueue } from '../../domain/devices/settings/device_change_queue'
import { DeviceDetailsChangeQueue } from '../../domain/devices/settings/device_details_change_queue'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useClosePageWithDevice } from '../../domain/devices/use_device'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { createLazyComponent } from '../../kernel/lazy_component'
import { useDependency, useDisposable, useOnPageOpen, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { compassSensor } from '../../map_sdk/compass_sensor'
import type { MapController } from '../../map_sdk/map_controller'
import { MapWidget } from '../../map_sdk/map_widget'
import { deviceKindName, deviceTypeOf } from '../../models/camera/device_kind'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import {
  defaultDeviceCoordinates,
  hasValidLocation,
  type LocationCoordinates,
  moveAwayFromDefaultLocation,
} from '../../models/location_coordinates'
import type { PhoneLocation } from '../../platform/phone_location_sensor'
import { measurementUnit } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { PageFrame } from '../../widgets/frames/page_frame'
import { StepperWidget } from '../../widgets/frames/stepper_widget'
import { CameraInCircle, WeatherStationInCircle } from '../../widgets/icons/assets/common'
import { Button, IconButton } from '../../widgets/touch/button'
import { Spinner } from '../../widgets/touch/spinner'
import { EditLocationAnalytics, getCompassUsageAnalyticsProperty } from './edit_location_analytics'
import { EditLocationBloc } from './edit_location_bloc'
import styles from './edit_location_page.module.css'
import { CompassWidget, normalizeCompassDegrees } from './instruments/compass_widget'
import { syncMapWithSelectedLayers } from './map_and_page_state_synchronizer'
import { MapCenterDevicePin } from './map_center_device_pin'
import { MapConfiguratorUseCase } from './map_configurator_use_case'
import controls from './map_controls.module.css'
import type { MapStyle } from './map_layers'
import type { EditLocationArgumentsModel, EditLocationResultModel } from './map_routes'
import { MapStyleBloc } from './map_style_bloc'
import { mapTexts as texts } from './map_texts'
import { requestPhoneCompassAccess } from './phone_compass'
import { PlaceSearch } from './place_search'
import { useCenterMapOnPhone } from './use_center_map_on_phone'
import { useMapExitDetector } from './use_map_exit_detector'
import { useRequestUserLocation } from './use_request_user_location'

const CameraMapDrawer = createLazyComponent(() => import('./camera_map_drawer'))

/**
 * Some browsers have no `vibrate`, so the call is optional. The vibration lasts 10 ms.
 */
const tick = () => void navigator.vibrate?.(10)

/**
 * Edits a device's location and then its direction. The user moves the map under a fixed pin, and then turns a dial.
 */
export default function EditLocationPage({
  argument,
  close,
}: PageProps<EditLocationArgumentsModel, EditLocationResultModel>) {
  const { deviceModel, mode, flowProgress } = argument
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  // The initializer runs once, so the same instance reports all steps while the page is open.
  const [reports] = useState(() => new EditLocationAnalytics(analytics, argument))
  const devices = useDependency(LocalCamerasUseCase)
  // Looked up once when the page opens, and undefined if the list has no such device. `useSave`
  // doesn't use this value but searches the list again for each save.
  const [device] = useState(() => devices.cameras.find(argument.cameraId))
  useClosePageWithDevice(device)
  const save = useSave(argument)
  // The bloc holds on to the `save` it is created with. That works for later saves too, because
  // the function reads the device list and the state of the queue only when it is called.
  const bloc = useDisposable(() => new EditLocationBloc(argument, { save, headings: compassSensor.headings, tick }))
  const styleBloc = useDisposable(
    get => new MapStyleBloc(get(PreferenceStore), get(LocalCamerasUseCase), get(Gatekeeper), 'hybrid'),
  )
  const step = useObservableValue(bloc.step)
  const [map, setMap] = useState<MapController>()
  const [isSaving, setIsSaving] = useState(false)
  const [isSearching, setIsSearching] = useState(false)
  const isPlacing = step === 'editLocation'
  const { currentPosition } = argument
  // An invalid position counts as none, so the map then opens at the phone's location or a default
  // one instead.
  const saved = currentPosition && hasValidLocation(currentPosition) ? currentPosition : undefined
  // Gets the map only during the location step. In the direction step the center is the chosen
  // location and must not move to the phone.
  const { centerOnPhone, isLocating, isCenterGuessed } = useCenterMapOnPhone(isPlacing ? map : undefined, saved)
  const type = deviceTypeOf(deviceModel)
  const isStation = type === 'weatherStation'

  const isNewFlow = useFeatureFlag('newOnboardingFlow')
  // Even with the flag on, `opened` sends its event only in the mode that edits nothing but the
  // location.
  useOnPageOpen(() => {
    if (isNewFlow) reports.opened()
  })
  usePageLeaveGuard(() => {
    reports.trackStep('back')
    // Has to run before `bloc.back()`, which changes the step. From the direction step this
    // reports "directionBack", and a second press reports "locationBack".
    reports.trackSetupStep(bloc.step.value === 'editLocation' ? 'locationBack' : 'directionBack')
    // False keeps the page open, because the bloc has gone back to the location step.
    if (bloc.back()) return false
    // Tells users who leave without setting the direction that the location is saved nevertheless.
    if (bloc.hasSavedLocation) feedback.showMessage(texts.placeSaved, { type: 'successful' })
    return true
  })

  /** Saves the location or direction. Closes the page, unless saving fails or another step follows. */
  const confirm = async () => {
    // As long as the center is only a guess, confirming shows the hint again and saves nothing, so
    // a place that the user hasn't chosen doesn't become the device's location.
    if (isCenterGuessed()) {
      feedback.clearMessage()
      feedback.showMessage(texts.mapEditLocationHint, { staticText: true })
      return
    }
    // Ignores a tap before the map is ready or while a save is still running.
    if (!map || isSaving) return
    feedback.clearMessage()
    setIsSaving(true)
    try {
      // Read once, so that the saved coordinates and the page's result are the same. In the
      // direction step the map still has the chosen center, because the dial covers it.
      const center = moveAwayFromDefaultLocation(map.view.cameraState.value.center)
      if (isPlacing) {
        reports.trackSetupStep('locationConfirmed')
        reports.trackStep('next')
      }
      const result = await (isPlacing ? bloc.confirmLocation(center) : bloc.confirmDirection(center))
      // `step` still has the value from the render in which the user tapped. The bloc may already
      // be at the direction step, but the event has to describe the step that was confirmed.
      reports.saved(true, step)
      // No result means that the direction step follows, so the page stays open.
      if (result) close(result)
    } catch (error) {
      // After a failure the bloc keeps its step, so the user can simply confirm again.
      reports.saved(false, step)
      feedback.showFailure(error, texts.placeNotSaved)
    }
    // Reached after success and failure alike, since the error is caught above. The direction step
    // needs this too, or its button would stay blocked.
    setIsSaving(false)
  }
  const openLayers = async () => {
    reports.trackStep('openLayers')
    // Belongs to this one opening of the drawer. The promise of `sheet` resolves when the drawer
    // is closed, and only then is it clear whether the user left without choosing a style.
    let hasChosen = false
    const onStyleChosen = (style: MapStyle) => {
      hasChosen = true
      reports.styleChosen(style)
    }
    await feedback.sheet(CameraMapDrawer, { bloc: styleBloc, hasOverlays: false, onStyleChosen })
    reports.trackStep('closeLayers')
    if (!hasChosen) reports.trackSetupStep('layersLeft')
  }
  const skipDirection = async () => {
    // For a weather station, skipping always needs a confirmation. For other devices it is only
    // needed if the dial differs from the direction at the start, because that change would be
    // lost.
    if (isStation || bloc.hasChangedDirection) {
      const action = isStation ? 'directionSkip' : 'directionDiscard'
      reports.trackSetupStep(action)
      const isSure = await feedback.dialog(
        ConfirmationDialog,
        isStation ? texts.skipOrientation : texts.discardDirection,
      )
      // Builds the step's name from the action: a confirmed skip gives "directionSkipAgreed", a
      // cancelled discard "directionDiscardCancelled".
      reports.trackSetupStep(isSure ? `${action}Agreed` : `${action}Cancelled`)
      if (!isSure) return
    }
    if (!isStation) reports.trackSetupStep('directionLeftOut', getCompassUsageAnalyticsProperty(step))
    // Saves nothing here, because the location was already saved on the way to this step. The
    // result has no angle, which tells the opener that no direction was set.
    close({ coordinates: map?.view.cameraState.value.center })
  }

  // While a save is running, `inert` blocks the map, the dial and the controls, so the place on
  // the screen can't differ from the one being saved. The cancel button closes the page without a
  // result.
  return (
    <PageFrame
      title={isPlacing ? texts.mapEditLocationTitle : isStation ? texts.stationTitle : texts.mapEditDirectionTitle}
      banner={
        flowProgress && (
          <StepperWidget
            title={flowProgress.title}
            progress={isPlacing ? flowProgress.atLocation : flowProgress.atDirection}
          />
        )
      }
      content="fills"
      bottom={
        <>
          <Button
            look="filled"
            disabled={!map}
            isWorking={isSaving}
            onClick={() => void confirm()}
            {...getTestIdAttributes('editLocationConfirmButton')}
          >
            {isPlacing && bloc.hasDirection ? texts.next : texts.savePlace}
          </Button>
          {mode === 'editLocation' || mode === 'editDirection' ? (
            <Button disabled={isSaving} onClick={() => close()}>
              {commonTexts.actionCancel}
            </Button>
          ) : (
            !isPlacing && (
              <Button disabled={isSaving} onClick={() => void skipDirection()}>
                {isStation ? texts.skipOrientation.action : texts.mapConfirmWithoutAngle}
              </Button>
            )
          )}
        </>
      }
    >
      <p className={`${styles.hint} ${text.bodyMedium}`}>
        {isPlacing ? texts.mapEditLocationHint : (isStation ? texts.stationHints : texts.cameraHints)[step]}
      </p>
      <div className={styles.area} data-searching={isSearching} inert={isSaving}>
        <EditorMap start={saved} styleBloc={styleBloc} onMap={setMap} />
        {isPlacing ? (
          <MapCenterDevicePin type={type} />
        ) : (
          <Dial bloc={bloc} map={map} icon={isStation ? WeatherStationInCircle : CameraInCircle} />
        )}
        {isPlacing && map && <PlaceSearch map={map} reports={reports} onSearching={setIsSearching} />}
        {isPlacing && map && (
          <div className={controls.column}>
            <IconButton icon={Layers} aria-label={texts.layers} onClick={() => void openLayers()} />
            <LocateButton
              isLocating={isLocating}
              onTap={locate => {
                // Tracks the tap itself, before it is known whether the phone can be located.
                reports.trackStep('locate')
                void centerOnPhone(locate)
              }}
              onDismissed={() => reports.trackSetupStep('permissionLeft')}
            />
          </div>
        )}
      </div>
      {!isPlacing && (
        <DialMode
          bloc={bloc}
          map={map}
          onSwitched={isLive => reports.trackSetupStep(isLive ? 'compassLive' : 'compassManual')}
        />
      )}
    </PageFrame>
  )
}

/**
 * Returns the function that saves a location. Without a connection, the change is sent later and the user can go on.
 */
function useSave({ cameraId, deviceModel }: EditLocationArgumentsModel) {
  const changes = useDependency(DeviceDetailsChangeQueue)
  const { isStored } = useDependency(DeviceChangeQueue)
  const devices = useDependency(LocalCamerasUseCase)
  const feedback = useDependency(Feedback)
  return async (place: EditLocationResultModel) => {
    // Stands in for the device if the list doesn't contain it, so that the queue still knows the
    // id and model it saves for.
    const deviceData = { id: cameraId, name: deviceKindName(deviceModel), model: deviceModel, firmware: undefined }
    const result = await changes.save(devices.cameras.find(cameraId) ?? deviceData, place)
    // The wording depends on whether the queue is stored on the phone. If it isn't, the waiting
    // change needs the app to stay open.
    const waitingMessage = isStored.value ? texts.placeWaiting : texts.placeWaitingKeepOpen
    if (result.isWaiting) feedback.showMessage(waitingMessage, { force: true })
    // The bloc needs `isWaiting` as well: it counts the location as saved only if nothing is
    // waiting.
    return result
  }
}

interface EditorMapProps {
  /** The device's saved location. If it has none, the map opens at the last known location of the phone. */
  readonly start: LocationCoordinates | undefined
  readonly styleBloc: MapStyleBloc
  readonly onMap: (map: MapController | undefined) => void
}

function EditorMap({ start, styleBloc, onMap }: EditorMapProps) {
  const preferences = useDependency(PreferenceStore)
  const location = useDependency(LocationUseCase)
  const configurator = useDependency(MapConfiguratorUseCase)
  // Fixed at the first render, so a later location of the phone doesn't move the map away from the
  // user's choice. A new style reaches the map through the layer sync in `open` instead.
  const [configuration] = useState(() => ({
    ...configurator.mapConfig,
    point: start ?? location.location.value ?? defaultDeviceCoordinates,
    style: styleBloc.layers.value.style,
  }))
  const open = (map: MapController) => {
    const unit = preferences.of(measurementUnit)
    const drawnLayers = syncMapWithSelectedLayers(map, styleBloc.layers, unit)
    map.ornaments.next({ scaleBar: unit.value })
    // The user can't rotate the map, so its bearing changes only through code such as `Dial`.
    map.view.setGestures({ rotate: false })
    // Comes last, so the page gets a map that is already set up. This also enables the confirm
    // button.
    onMap(map)
    // Runs when the map goes away. Stops the layer sync and takes the map from the page, so that
    // nobody moves or reads a closed map.
    return () => {
      drawnLayers.dispose()
      onMap(undefined)
    }
  }
  return <MapWidget configuration={configuration} onMapReady={open} />
}

interface LocateButtonProps {
  readonly isLocating: boolean
  readonly onTap: (locate: () => Promise<PhoneLocation | undefined>) => void
  /** Called if location access is off and the user closes the dialog that explains it. */
  readonly onDismissed: () => void
}

/**
 * Doesn't locate the user itself. It hands the locating function to the page, which tracks the
 * tap, centers the map and reports the progress back through `isLocating`.
 */
function LocateButton({ isLocating, onTap, onDismissed }: LocateButtonProps) {
  const findUser = useRequestUserLocation(onDismissed)
  return (
    <span className={controls.location}>
      <IconButton
        icon={Locate}
        aria-label={isLocating ? texts.locating : texts.location.none}
        aria-busy={isLocating}
        onClick={() => onTap(findUser)}
      />
      {isLocating && <Spinner />}
    </span>
  )
}

interface DialProps {
  readonly bloc: EditLocationBloc
  readonly map: MapController | undefined
  readonly icon: typeof CameraInCircle
}

/**
 * Compass dial to set the device's direction. It covers the whole map, so that the user can't move the map. While the
 * dial follows the phone's compass, the map rotates with the phone.
 */
function Dial({ bloc, map, icon }: DialProps) {
  const heading = useObservableValue(bloc.heading)
  const isLive = useObservableValue(bloc.step) === 'editDirectionMagnetometer'
  // In compass mode the map's bearing follows the heading: at 90, east is at the top. By hand,
  // only the dial turns and the map stays north up.
  useEffect(() => map?.view.moveCamera({ bearing: isLive ? heading : 0 }), [map, isLive, heading])
  // A separate effect, because its cleanup should run only when the dial disappears or the map
  // changes. In the effect above, it would turn the map back to north at each new heading.
  useEffect(() => () => map?.view.moveCamera({ bearing: 0 }), [map])
  return (
    <div className={styles.dial}>
      <CompassWidget
        direction={heading}
        mode={isLive ? 'magnetometer' : 'manual'}
        onChange={direction => bloc.turnTo(direction)}
        icon={icon}
      />
    </div>
  )
}

interface DialModeProps extends Pick<DialProps, 'bloc' | 'map'> {
  readonly onSwitched: (isLive: boolean) => void
}

/**
 * Lets the user choose how to set the device's direction: by turning the compass dial by hand, or with the phone's
 * compass. Shown below the map, so that it doesn't hide the device's location or any labels.
 */
function DialMode({ bloc, map, onSwitched }: DialModeProps) {
  const feedback = useDependency(Feedback)
  // Uses the rounded heading, so the text stays the same between 12.2 and 12.4 degrees.
  const degrees = useObservableValue(bloc.heading, normalizeCompassDegrees)
  const isLive = useObservableValue(bloc.step) === 'editDirectionMagnetometer'
  const rememberPlace = useMapExitDetector()
  const toggle = async () => {
    // Has to be called before the wait. The request for compass access can take a while, and if
    // the user has left by then, the check below stops the switch.
    const isStillHere = rememberPlace()
    // Switching the compass off needs no access, so the request is made only when switching it on.
    const canTurn = isLive || (await requestPhoneCompassAccess())
    if (!isStillHere()) return
    if (!canTurn) {
      feedback.showMessage(texts.editDirectionCompassUnavailableMessage, { type: 'error', staticText: true })
      return
    }
    // The user is standing at the device, which is in the center of the map.
    if (map) compassSensor.setPlace(map.view.cameraState.value.center)
    // Comes after the place is set, because switching to compass mode subscribes to the headings
    // at once.
    bloc.setCompassMode(!isLive)
    onSwitched(!isLive)
  }
  // An `output` element is announced on each change by default. With `aria-live` off, a screen
  // reader doesn't read out each new heading while the phone turns.
  return (
    <div className={styles.mode}>
      {isLive && (
        <output className={`${styles.heading} ${text.titleMedium}`} aria-live="off">
          {texts.heading(degrees)} <span>{compassDirectionTexts[windDirectionFromDegrees(degrees)].short}</span>
        </output>
      )}
      <Button icon={isLive ? Hand : Compass} onClick={() => void toggle()}>
        {isLive ? texts.editDirectionUseManualCompass : texts.editDirectionUseActiveCompass}
      </Button>
    </div>
  )
}
