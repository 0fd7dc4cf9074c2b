import {
  combineLatest,
  debounceTime,
  distinctUntilChanged,
  filter,
  fromEvent,
  interval,
  map as mapTo,
  merge,
  type Observable,
  pairwise,
  skipWhile,
  startWith,
  take,
} from 'rxjs'
import type { LocationUseCase } from '../../domain/location/location_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { isShallowEqual, type ObservableValue } from '../../kernel/state'
import { CameraFactory, type MapDevicePin } from '../../map_sdk/drawing/camera_factory'
import { CommonOverlaysFactory } from '../../map_sdk/drawing/common_overlays_factory'
import { HeatMapFactory } from '../../map_sdk/drawing/heat_map_factory'
import { MonthlySatelliteOverlayFactory } from '../../map_sdk/drawing/monthly_satellite_overlay_factory'
import { LocationFactory } from '../../map_sdk/drawing/user_location_factory'
import { WeatherOverlayFactory } from '../../map_sdk/drawing/weather_overlay_factory'
import type { MapController } from '../../map_sdk/map_controller'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { MeasurementUnit } from '../../models/display_options'
import { getDistanceInMeters, isSameAs, type LocationCoordinates } from '../../models/location_coordinates'
import {
  type CameraMapBloc,
  type CompassState,
  getDeviceLocationOrDefault,
  isDeviceLocationSet,
} from './camera_map_bloc'
import { getMapCompassTopPx, getMapDeviceCardHeightPx } from './card_height'
import type { HeatMapBloc } from './heat_map_bloc'
import { type SelectedMapLayers, weatherOverlayIds } from './map_layers'

const closeZoom = 15
/** Margin around several devices, so that the outermost ones aren't cut off or covered by controls. */
export const mapBoundsPaddingPx = 72
/** Limit for zooming in on cameras. At this zoom, a camera's direction is clearly visible. */
export const maxAutoZoom = 20
/**
 * In compass mode, the user's location is in the middle of this lower part of the map. The compass dial is below it,
 * and the ruler begins there.
 */
const compassModeHeightPx = 354

/** When a weather overlay is switched on, the map shows an area of at least this width, about 200 miles. */
const weatherWidthM = 322_000
/** Reasons for moving the map temporarily. See `MapView.moveTemporarily`. */
const cardReason = 'card of a device'
const weatherReason = 'weather over the map'
const timeDebounceMs = 1000
const weatherUpdateMs = 10 * 60_000

/** When the map opens, it only shows devices that are at most this far from the first device. */
const nearbyMeters = 5000

/** Updates an open map when the state of its page changes: devices, selection, compass mode, heat map and controls. */
export class MapAndPageStateSynchronizer {
  readonly #disposables = new DisposableResources()
  #isInitialized = false

  constructor(
    private readonly map: MapController,
    private readonly bloc: CameraMapBloc,
    private readonly location: Pick<LocationUseCase, 'location' | 'watchPosition'>,
    private readonly heatMap: Pick<HeatMapBloc, 'state'>,
    unit: ObservableValue<MeasurementUnit>,
  ) {
    const { state } = bloc
    const { viewToRestore } = bloc
    if (viewToRestore) map.view.moveCamera({ point: viewToRestore.center, zoom: viewToRestore.zoom })
    else this.#disposables.add(this.#moveToStart())
    // Shows either the heat map or the pins. The pins stay until the heat map is loaded.
    const heatMapData = property(heatMap.state, 'data')
    this.#subscribe(heatMapData, data => map.getFeature(HeatMapFactory)?.setHeatMaps(data ?? []))
    this.#subscribe(combineLatest([property(state, 'cameras'), heatMapData]), ([cameras, data]) =>
      this.#showCameras(data ? [] : cameras),
    )
    this.#subscribe(property(state, 'selectedId').pipe(startWith(undefined), pairwise()), ([previousId, id]) =>
      this.#select(id, previousId),
    )
    this.#subscribe(
      property(state, 'compass').pipe(startWith('none' as const), pairwise()),
      ([previousCompass, compass]) => this.#applyCompassState(previousCompass, compass),
    )
    // When the user rotates the phone, the ruler still has to begin at their location.
    this.#subscribe(fromEvent(window, 'resize'), () => {
      if (state.value.compass === 'compass') this.#moveToCompassPosition(map.view.destination.center)
    })
    this.#subscribe(location.location, position => {
      map.getFeature(LocationFactory)?.setLocation(position)
      // In compass mode, this is needed on phones without a compass, where `compassFollow` never moves the map.
      if (position && bloc.followsUserTo(position)) map.view.moveCamera({ point: position })
    })
    this.#subscribe(location.watchPosition(), () => {})
    const ornaments = combineLatest([state.pipe(), unit.pipe(), property(heatMap.state, 'isOn')])
    this.#subscribe(ornaments, ([{ compass, hasRuler, mode, selectedId }, unit, isHeatMapOn]) => {
      const isTurning = compass === 'compass'
      const top = isHeatMapOn ? 16 : getMapCompassTopPx({ mode, selectedId }, map.view.size)
      map.ornaments.next({
        compass: isTurning && hasRuler ? undefined : { top, right: 16 },
        scaleBar: isTurning ? undefined : unit,
        hasCenterTarget: mode?.hasCenterTarget ?? false,
      })
    })
    this.#subscribe(map.view.cameraState, camera => bloc.onMapMoved(camera))
    const pins = map.getFeature(CameraFactory)
    if (pins) {
      pins.onCameraTap = camera => {
        const { mode } = state.value
        if (mode?.onTap) mode.onTap(map, camera)
        else if (state.value.compass !== 'compass') bloc.toggle(camera.id)
      }
    }
    map.onMapTap = point => {
      const { mode } = state.value
      if (mode?.onTap) mode.onTap(map, point)
      else if (mode) bloc.setMode(undefined)
      else bloc.select(undefined)
    }
    // When the user returns to the map, a mode such as the wind may still be open.
    this.#subscribe(property(state, 'mode').pipe(skipWhile(mode => mode === undefined)), mode => {
      if (mode?.hidesControls) return
      // Keep the bottom padding while a panel or a device card covers the bottom of the map.
      const isCovered = mode !== undefined || state.value.selectedId !== undefined
      const bottomPadding = isCovered ? getMapDeviceCardHeightPx() : 0
      map.view.moveCamera({ bottomPadding, isAnimated: this.#isInitialized })
    })
    this.#isInitialized = true
  }

  #subscribe<T>(source: Pick<Observable<T>, 'subscribe'>, draw: (value: T) => void): void {
    this.#disposables.add(source.subscribe(draw))
  }

  /** Moves the map to the user or their devices, whichever is known first, unless the user has moved the map before. */
  #moveToStart() {
    const { view } = this.map
    const start = view.cameraState.value.center
    const devices = property(this.bloc.state, 'cameras').pipe(
      mapTo(cameras => cameras.map(getDeviceLocationOrDefault).filter(isDeviceLocationSet)),
    )
    const user = this.location.location.pipe(mapTo(position => (position ? [position] : [])))
    return merge(user, devices)
      .pipe(
        filter(places => places.length > 0),
        take(1),
      )
      .subscribe(places => {
        const hasMoved = !isSameAs(view.cameraState.value.center, start, 5)
        const [home] = places
        if (hasMoved || !home || this.bloc.state.value.selectedId) return
        const near = places.filter(place => getDistanceInMeters(home, place) < nearbyMeters)
        view.fitToPoints(near, mapBoundsPaddingPx)
        view.moveCamera({ zoom: Math.min(closeZoom, view.cameraState.value.zoom) })
      })
  }

  #showCameras(cameras: readonly AppCameraModel[]): void {
    const pins = this.map.getFeature(CameraFactory)
    const previous = pins?.selected
    pins?.setCameras(cameras.map(toMapCamera))
    const current = pins?.selected
    if (previous && current && !isSameAs(previous, current, 6)) this.#select(current.id, undefined)
  }

  #select(id: string | undefined, previousId: string | undefined): void {
    const { view } = this.map
    const pins = this.map.getFeature(CameraFactory)
    pins?.select(id)
    const point = pins?.selected
    if (point) {
      const zoom = Math.max(view.cameraState.value.zoom, closeZoom)
      const move = { point, zoom, bottomPadding: getMapDeviceCardHeightPx() }
      // If a device was already selected when the map opened, there is no previous view to return to, so this isn't a
      // temporary move.
      if (this.#isInitialized) view.moveTemporarily(cardReason, move)
      else view.moveCamera({ ...move, isAnimated: true })
    } else if (previousId !== undefined) {
      // If a map tool, such as the wind, has replaced the device's card, keep the map at the device: the tool is
      // about the same place.
      if (this.bloc.state.value.mode) view.keepView(cardReason)
      else if (!view.moveBack(cardReason, { bottomPadding: 0 })) removeMapBottomPadding(view)
    }
  }

  #applyCompassState(previous: CompassState, current: CompassState): void {
    const { view, compassFollow } = this.map
    const point = this.location.location.value
    if (previous === 'none' && current === 'currentLocation' && point) view.moveCamera({ point, zoom: closeZoom })
    const isTurning = current === 'compass'
    if (isTurning === (previous === 'compass')) return
    view.setGestures({ rotate: !isTurning, scroll: !isTurning })
    if (isTurning) {
      const currentPosition = point ?? view.cameraState.value.center
      this.#moveToCompassPosition(currentPosition)
      compassFollow.start({ currentPosition, getCurrentPosition: () => this.location.location.value })
    } else {
      compassFollow.stop()
      view.moveCamera({ topPadding: 0, bearing: 0 })
    }
  }

  #moveToCompassPosition(point: LocationCoordinates): void {
    const { view } = this.map
    view.moveCamera({ point, topPadding: Math.max(0, view.size.height - compassModeHeightPx) })
  }

  dispose(): void {
    this.bloc.saveView(this.map.view.destination, this.heatMap.state.value.data)
    this.#disposables.dispose()
  }
}

/** Lets the map use its full height after a sheet at its bottom was closed. What the map shows stays in place. */
export function removeMapBottomPadding(view: MapController['view']): void {
  const { width, height } = view.size
  // Do nothing if the width is 0: then the map was closed together with the sheet.
  if (width > 0) view.moveCamera({ point: view.pointAt({ x: width / 2, y: height / 2 }), bottomPadding: 0 })
}

/** Updates the map's style and overlays when the user changes them in the drawer. */
export function syncMapWithSelectedLayers(
  map: MapController,
  layers: ObservableValue<SelectedMapLayers>,
  unit: ObservableValue<MeasurementUnit>,
): DisposableResources {
  const disposables = new DisposableResources()
  disposables.add(property(layers, 'style').subscribe(style => style !== map.style && void map.applyStyle(style)))
  const months = map.getFeature(MonthlySatelliteOverlayFactory)
  disposables.add(
    layers.subscribe(({ style, month }) => (style === 'monthlySatellite' ? months?.setMonth(month) : months?.hide())),
  )
  disposables.add(
    combineLatest([property(layers, 'hasContours'), unit.pipe()]).subscribe(([hasContours, unit]) => {
      for (const each of ['imperial', 'metric'])
        map.getFeature(CommonOverlaysFactory, each)?.setShown(hasContours && unit === each)
    }),
  )
  const weather = map.getFeature(WeatherOverlayFactory)
  // Waits until the user has stopped dragging the time: each change reloads the overlay.
  const time = property(layers, 'weatherTime').pipe(debounceTime(timeDebounceMs), startWith(layers.value.weatherTime))
  // The weather service calculates times relative to the request. Without regular updates, tiles that are loaded later
  // would show another hour than the rest.
  const updates = merge(interval(weatherUpdateMs), fromEvent(document, 'visibilitychange')).pipe(
    filter(() => !document.hidden),
    startWith(0),
  )
  disposables.add(
    combineLatest([property(layers, 'weather'), time.pipe(distinctUntilChanged()), updates]).subscribe(
      ([types, time]) => {
        const minutes = time === undefined ? 0 : Math.round((time - Date.now()) / 60_000)
        if (types.length === 0) weather?.hide()
        else
          weather?.setWeather(
            types.map(type => weatherOverlayIds[type]),
            minutes,
          )
      },
    ),
  )
  // At high zooms, the whole screen would have the same weather, so the map zooms out.
  disposables.add(
    property(layers, 'weather')
      .pipe(pairwise())
      .subscribe(([previousTypes, types]) => {
        const zoom = map.view.zoomForWidth(weatherWidthM)
        const isNear = zoom < map.view.cameraState.value.zoom
        if (types.length === 0) map.view.moveBack(weatherReason)
        else if (types.length > previousTypes.length && isNear) map.view.moveTemporarily(weatherReason, { zoom })
      }),
  )
  return disposables
}

const property = <T, K extends keyof T>(source: ObservableValue<T>, key: K): Observable<T[K]> =>
  source.pipe(
    mapTo(value => value[key]),
    distinctUntilChanged<T[K]>(isShallowEqual),
  )

function toMapCamera(camera: AppCameraModel): MapDevicePin {
  const type = deviceTypeOf(camera.model)
  return {
    id: camera.id,
    ...getDeviceLocationOrDefault(camera),
    deviceType: type === 'weatherStation' ? 'rws' : type,
    angle: type === 'camera' ? camera.rotateAngle : undefined,
  }
}
