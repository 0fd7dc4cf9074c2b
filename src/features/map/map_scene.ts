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
  skip,
  startWith,
  switchMap,
  take,
} from 'rxjs'
import type { LocationUseCase } from '../../domain/location/location_use_case'
import { Disposables } from '../../kernel/disposables'
import { isShallowEqual, type Value } from '../../kernel/state'
import { CameraFactory, type CameraModel } from '../../map_sdk/factories/camera_factory'
import { CommonOverlaysFactory } from '../../map_sdk/factories/common_overlays_factory'
import { HeatMapFactory } from '../../map_sdk/factories/heat_map_factory'
import { LocationFactory } from '../../map_sdk/factories/location_factory'
import { MonthlySatelliteOverlayFactory } from '../../map_sdk/factories/monthly_satellite_overlay_factory'
import { WeatherOverlayFactory } from '../../map_sdk/factories/weather_overlay_factory'
import type { MapController } from '../../map_sdk/map_controller'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { isSameAs, metersBetween } from '../../models/location_coordinates'
import type { MeasurementUnit } from '../../models/view_choices'
import { type CameraMapBloc, type CompassState, isPlaced, placeOf } from './camera_map_bloc'
import { belowObjectButtons, cardHeight } from './card_height'
import type { HeatMapBloc } from './heat_map_bloc'
import { type MapLayers, weatherTypes } from './map_layers'

const closeZoom = 15
/** Leaves the outermost whole, and clear of what lies over the map. */
export const aroundPx = 72
/** Here one sees which way a camera looks. */
export const closestZoom = 20
/** In compass mode the user stands this far above the foot of the map, over the dial. */
const walkerPx = 354

/** Some 200 miles. */
const weatherWidthM = 322_000
/** Why the app takes the map elsewhere. */
const cardReason = 'card of a device'
const weatherReason = 'weather over the map'
const hourRestMs = 1000
/** Then the weather over the map is another one. */
const weatherAgesMs = 10 * 60_000

/** Devices further from the first than this don't belong to the same piece of land. */
const landMeters = 5000

/** Draws on an open map what the state of its page says. Nobody else touches the map, so the two can't disagree. */
export class MapScene {
  readonly #opened = new Disposables()
  #isDrawn = false

  constructor(
    private readonly map: MapController,
    private readonly bloc: CameraMapBloc,
    private readonly location: Pick<LocationUseCase, 'location' | 'follow'>,
    heatMap: Pick<HeatMapBloc, 'state'>,
    unit: Value<MeasurementUnit>,
  ) {
    const { state } = bloc
    if (bloc.lastView) map.view.moveCamera({ point: bloc.lastView.center, zoom: bloc.lastView.zoom })
    else this.#opened.add(this.#arrive())
    // One of the two: until there is something to count, the pins stay.
    const counted = part(heatMap.state, 'data')
    this.#follow(counted, data => map.getFeature(HeatMapFactory)?.setHeatMaps(data ?? []))
    this.#follow(combineLatest([part(state, 'cameras'), counted]), ([cameras, data]) =>
      this.#showCameras(data ? [] : cameras),
    )
    this.#follow(part(state, 'selectedId').pipe(startWith(undefined), pairwise()), ([former, id]) =>
      this.#select(id, former),
    )
    this.#follow(part(state, 'compass').pipe(startWith('none' as const), pairwise()), ([former, compass]) =>
      this.#stand(former, compass),
    )
    this.#follow(location.location, position => {
      map.getFeature(LocationFactory)?.setLocation(position)
      // Also on a phone whose compass doesn't turn the map.
      if (position && state.value.compass === 'compass') map.view.moveCamera({ point: position })
    })
    const precision = part(state, 'compass').pipe(
      mapTo(compass => (compass === 'compass' ? 'exact' : 'nearby')),
      distinctUntilChanged(),
    )
    this.#follow(precision.pipe(switchMap(precision => location.follow(precision))), () => {})
    const ornaments = combineLatest([state.pipe(), unit.pipe(), part(heatMap.state, 'isOn')])
    this.#follow(ornaments, ([{ compass, hasRuler, mode, selectedId }, unit, isCounting]) => {
      const isTurning = compass === 'compass'
      const top = isCounting ? 16 : belowObjectButtons({ mode, selectedId }, map.view.size)
      map.ornaments.next({
        compass: isTurning && hasRuler ? undefined : { top, right: 16 },
        scaleBar: isTurning ? undefined : unit,
        hasCenterTarget: mode?.hasCenterTarget ?? false,
      })
    })
    this.#follow(map.view.cameraState, camera => bloc.moved(camera))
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
    this.#follow(part(state, 'mode').pipe(skip(1)), mode => {
      if (mode?.isAlone) return
      // A card that takes its place needs the same room.
      const isCovered = mode !== undefined || state.value.selectedId !== undefined
      map.view.moveCamera({ bottomPadding: isCovered ? cardHeight() : 0, isAnimated: true })
    })
    this.#isDrawn = true
  }

  #follow<T>(source: Pick<Observable<T>, 'subscribe'>, draw: (value: T) => void): void {
    this.#opened.add(source.subscribe(draw))
  }

  /** The first look is at the user's own land, unless they have gone elsewhere before anything was known of it. */
  #arrive() {
    const { view } = this.map
    const start = view.cameraState.value.center
    const devices = part(this.bloc.state, 'cameras').pipe(mapTo(cameras => cameras.map(placeOf).filter(isPlaced)))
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
        const near = places.filter(place => metersBetween(home, place) < landMeters)
        view.fitToPoints(near, aroundPx)
        view.moveCamera({ zoom: Math.min(closeZoom, view.cameraState.value.zoom) })
      })
  }

  #showCameras(cameras: readonly AppCameraModel[]): void {
    const pins = this.map.getFeature(CameraFactory)
    const former = pins?.selected
    pins?.setCameras(cameras.map(toMapCamera))
    const present = pins?.selected
    if (former && present && !isSameAs(former, present, 6)) this.#select(present.id, undefined)
  }

  #select(id: string | undefined, former: string | undefined): void {
    const { view } = this.map
    const pins = this.map.getFeature(CameraFactory)
    pins?.select(id)
    const point = pins?.selected
    if (point) {
      const zoom = Math.max(view.cameraState.value.zoom, closeZoom)
      const move = { point, zoom, bottomPadding: cardHeight() }
      // What the map opens with is where it begins.
      if (this.#isDrawn) view.visit(cardReason, move)
      else view.moveCamera({ ...move, isAnimated: true })
    } else if (former !== undefined) {
      // What takes the card's place is about the same piece of land.
      if (this.bloc.state.value.mode) view.stay(cardReason)
      else if (!view.comeBack(cardReason, { bottomPadding: 0 })) uncover(view)
    }
  }

  #stand(former: CompassState, present: CompassState): void {
    const { view, compassFollow } = this.map
    const point = this.location.location.value
    if (former === 'none' && present === 'currentLocation' && point) view.moveCamera({ point, zoom: closeZoom })
    const isTurning = present === 'compass'
    if (isTurning === (former === 'compass')) return
    view.setGestures({ rotate: !isTurning, scroll: !isTurning, tilt: !isTurning })
    if (isTurning) {
      const currentPosition = point ?? view.cameraState.value.center
      view.moveCamera({ point: currentPosition, topPadding: Math.max(0, view.size.height - walkerPx) })
      compassFollow.start({ currentPosition, getCurrentPosition: async () => this.location.location.value })
    } else {
      compassFollow.stop()
      view.moveCamera({ topPadding: 0, bearing: 0 })
    }
  }

  dispose(): void {
    this.bloc.lastView = this.map.view.destination
    this.#opened.dispose()
  }
}

/** The sheet has gone: the map stays where it is, and what was under the sheet counts again. */
export function uncover(view: MapController['view']): void {
  const { width, height } = view.size
  // The map may have gone with it.
  if (width > 0) view.moveCamera({ point: view.pointAt({ x: width / 2, y: height / 2 }), bottomPadding: 0 })
}

/** Keeps what lies under everything else in step with what the drawer says. */
export function drawLayers(map: MapController, layers: Value<MapLayers>, unit: Value<MeasurementUnit>): Disposables {
  const opened = new Disposables()
  opened.add(part(layers, 'style').subscribe(style => style !== map.style && void map.applyStyle(style)))
  const months = map.getFeature(MonthlySatelliteOverlayFactory)
  opened.add(
    layers.subscribe(({ style, month }) => (style === 'monthlySatellite' ? months?.setMonth(month) : months?.hide())),
  )
  opened.add(
    combineLatest([part(layers, 'hasContours'), unit.pipe()]).subscribe(([hasContours, unit]) => {
      for (const each of ['imperial', 'metric'])
        map.getFeature(CommonOverlaysFactory, each)?.setShown(hasContours && unit === each)
    }),
  )
  const weather = map.getFeature(WeatherOverlayFactory)
  // The hours run by quickly under a finger.
  const time = part(layers, 'weatherTime').pipe(debounceTime(hourRestMs), startWith(layers.value.weatherTime))
  // Its service reckons each hour from the moment of the question: asked for later, the rest of the map would show
  // another one.
  const ages = merge(interval(weatherAgesMs), fromEvent(document, 'visibilitychange')).pipe(
    filter(() => !document.hidden),
    startWith(0),
  )
  opened.add(
    combineLatest([part(layers, 'weather'), time.pipe(distinctUntilChanged()), ages]).subscribe(([types, time]) => {
      const minutes = time === undefined ? 0 : Math.round((time - Date.now()) / 60_000)
      if (types.length === 0) weather?.hide()
      else
        weather?.setWeather(
          types.map(type => weatherTypes[type]),
          minutes,
        )
    }),
  )
  // At a stand the whole screen has the same weather.
  opened.add(
    part(layers, 'weather')
      .pipe(pairwise())
      .subscribe(([former, types]) => {
        const zoom = map.view.zoomAtWidth(weatherWidthM)
        const isNear = zoom < map.view.cameraState.value.zoom
        if (types.length === 0) map.view.comeBack(weatherReason)
        else if (types.length > former.length && isNear) map.view.visit(weatherReason, { zoom })
      }),
  )
  return opened
}

const part = <T, K extends keyof T>(source: Value<T>, key: K): Observable<T[K]> =>
  source.pipe(
    mapTo(value => value[key]),
    distinctUntilChanged<T[K]>(isShallowEqual),
  )

function toMapCamera(camera: AppCameraModel): CameraModel {
  const type = deviceTypeOf(camera.model)
  return {
    id: camera.id,
    ...placeOf(camera),
    deviceType: type === 'weatherStation' ? 'rws' : type,
    angle: type === 'camera' ? camera.rotateAngle : undefined,
  }
}
