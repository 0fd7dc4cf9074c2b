/*
 * Sets up the map tab and draws it. The page's dependencies are registered first; then the page
 * renders the map widget, and once the map is ready, `open` connects it to the blocs and makes the
 * controls appear. From then on, the synchronizers carry state between the map and the page until
 * the cleanup function disposes of them. A cover lies over the map when there is no device to
 * show.
 */
import { CameraOff } from 'lucide-react'
import { useState } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useDeviceList } from '../../domain/devices/use_device'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import type { MapController } from '../../map_sdk/map_controller'
import { MapWidget } from '../../map_sdk/map_widget'
import { initialForToday } from '../../models/gallery/heat_map_and_chart_filters'
import { measurementUnit } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import screenReader from '../../theme/screen_reader_only.module.css'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { createTryAgainAction, PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { useOpenAddDevicePage } from '../onboarding/onboarding_api'
import { CameraMapBloc, isOnMap } from './camera_map_bloc'
import { DeviceCardsSheet } from './device_cards_sheet'
import { HeatMapBloc } from './heat_map_bloc'
import { MapAndPageStateSynchronizer, syncMapWithSelectedLayers } from './map_and_page_state_synchronizer'
import { MapConfiguratorUseCase } from './map_configurator_use_case'
import { MapControls } from './map_controls'
import styles from './map_page.module.css'
import { MapStyleBloc } from './map_style_bloc'
import { mapTexts as texts } from './map_texts'
import { ScreenReaderDeviceList } from './screen_reader_device_list'
import { useHeatMapTaps } from './use_heat_map_taps'
import { useShowLandInfoOnTap } from './use_show_land_info_on_tap'

/**
 * Undefined if the page is opened without a particular camera.
 */
type Argument = { readonly cameraId: string } | undefined

/**
 * The camera is selected and the last heat map cleared before `HeatMapBloc` is bound. That bloc
 * receives the same `mapBloc`, so it starts from the state prepared here.
 */
export function registerPageDependencies(scope: DependencyScope, argument: Argument): void {
  const mapBloc = scope.get(CameraMapBloc)
  if (argument) {
    mapBloc.select(argument.cameraId)
    // Turn the heat map off, because it would hide the pin of this camera.
    mapBloc.lastHeatMap = undefined
  }
  // The heat map has its own filter, separate from the filter of the photo gallery.
  scope.bind(
    FilterBloc,
    FilterBloc.of(() => initialForToday()),
  )
  // Takes its filter from this scope, where the binding above supplies the heat map's own one.
  scope.bind(
    HeatMapBloc,
    get => new HeatMapBloc(get(CloudProvider), get(LocalCamerasUseCase), get(FilterBloc), get(Feedback), mapBloc),
  )
  // Not awaited, so a slow network doesn't delay the page. Ignoring the promise is fine because it
  // never rejects.
  void scope.get(MapConfiguratorUseCase).loadConfiguration()
}

/** The map tab, with the user's devices and everything else that is on the map. */
export default function MapPage(_: PageProps<Argument>) {
  const bloc = useDependency(CameraMapBloc)
  const styleBloc = useDependency(MapStyleBloc)
  const location = useDependency(LocationUseCase)
  const preferences = useDependency(PreferenceStore)
  const heatMap = useDependency(HeatMapBloc)
  const hasMode = useObservableValue(bloc.state, ({ mode }) => mode !== undefined && !mode.hidesControls)
  // `useState` calls the returned function only for the first render, so the configuration stays
  // the same object while the page is mounted, even if the server's answer arrives meanwhile.
  // Later changes of the style reach the map through `syncMapWithSelectedLayers`.
  const [configuration] = useState(useConfiguration(bloc, styleBloc))
  // Undefined until the map is ready and again after its cleanup. The controls and the device list
  // for screen readers exist only in between.
  const [map, setMap] = useState<MapController>()
  const isCovered = hasNothingToShow(useDeviceList())
  const handleLandTaps = useShowLandInfoOnTap()
  const handleHeatMapTaps = useHeatMapTaps()

  // Connects a ready map to the page and returns the function that ends the connection. All
  // disposables belong to this one map, so a map that is opened later gets new ones.
  const open = (opened: MapController) => {
    const disposables = new DisposableResources()
    const unit = preferences.of(measurementUnit)
    disposables.add(new MapAndPageStateSynchronizer(opened, bloc, location, heatMap, unit))
    disposables.add(syncMapWithSelectedLayers(opened, styleBloc.layers, unit))
    handleLandTaps(opened)
    disposables.add(handleHeatMapTaps(opened))
    setMap(opened)
    // Clearing the state removes the controls, so they don't keep using a map that is gone.
    return () => {
      disposables.dispose()
      setMap(undefined)
    }
  }
  useServerDataUpdates(useObservableValue(heatMap.counts))

  // The map stays mounted beneath the cover, so it doesn't have to be opened again when the first
  // device appears.
  return (
    <main className={styles.page}>
      <h1 className={screenReader.only}>{texts.map}</h1>
      <ModeBanner />
      <div className={styles.area} data-mode={hasMode}>
        {/* While the map is covered, keyboards and screen readers can't reach it either. */}
        <div className={styles.map} inert={isCovered}>
          {map && <ScreenReaderDeviceList map={map} />}
          <MapWidget configuration={configuration} onMapReady={open} />
          {map && <MapControls map={map} />}
          <DeviceCardsSheet />
        </div>
        {isCovered && <NoDevices />}
      </div>
    </main>
  )
}

/**
 * The hook itself runs at each render, as React requires, but the returned function reads the
 * configuration, start point and style only when it is called.
 */
function useConfiguration(bloc: CameraMapBloc, styleBloc: MapStyleBloc) {
  const configurator = useDependency(MapConfiguratorUseCase)
  return () => ({ ...configurator.mapConfig, point: bloc.startPoint, style: styleBloc.layers.value.style })
}

/**
 * Without data, only a failed load covers the map, so it stays visible during the first load. With
 * data, it is covered if no camera passes `isOnMap`: three cameras that all fail the check cover
 * it even during a reload.
 */
function hasNothingToShow({ status, data }: CamerasBloc['container']['value']): boolean {
  if (!data) return status === 'failed'
  // An empty list may be about to be replaced by the running load, so the cover waits for the
  // result instead of appearing briefly.
  const mayBeOutdated = data.cameras.length === 0 && status === 'loading'
  return !data.cameras.some(isOnMap) && !mayBeOutdated
}

/** Covers the map if there are no devices on it or they couldn't be loaded. */
function NoDevices() {
  const bloc = useDependency(CamerasBloc)
  const addDevice = useOpenAddDevicePage()
  const { data } = useObservableValue(bloc.container)
  // Tells a user whose devices just aren't on the map from one who has none. Both are offered to
  // add a device.
  const hasDevices = data !== undefined && data.cameras.length > 0
  // If there is no data here, loading has failed, as `hasNothingToShow` covers the map without
  // data only in that case. The second placeholder therefore offers to reload.
  return (
    <div className={styles.cover}>
      {data ? (
        <PlaceholderWidget
          image={CameraOff}
          title={hasDevices ? texts.onlyViewableDevicesTitle : texts.camerasEmptyTitle}
          message={hasDevices ? texts.onlyViewableDevicesMessage : texts.mapPlaceholderAddCameraMessage}
          action={{ label: texts.addDevice, onTap: addDevice }}
          ignoreConnectivity
        />
      ) : (
        <PlaceholderWidget
          image={CameraOff}
          title={texts.camerasLoadError}
          action={createTryAgainAction(() => void bloc.request.reload())}
        />
      )}
    </div>
  )
}
