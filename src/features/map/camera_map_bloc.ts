import { BehaviorSubject, combineLatest, distinctUntilChanged, filter, firstValueFrom, map, merge } from 'rxjs'
import { sortCamerasByGroup } from '../../domain/devices/cameras_and_selected_groups'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import type { MapViewport } from '../../map_sdk/map_view'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { maySeeLocation } from '../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { hasRunningPlan } from '../../models/camera/running_plan'
import type { FilterModel } from '../../models/gallery/filter_model'
import {
  defaultDeviceCoordinates,
  isSameAs,
  isValidCoordinatePair,
  type LocationCoordinates,
} from '../../models/location_coordinates'
import { isRoughLocation, type PhoneLocation } from '../../platform/phone_location_sensor'
import { camerasViewMode } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import type { MapInteractionMode } from './map_page_button_or_overlay'

/**
 * `currentLocation`: the map is centered on the user. `compass`: the map is centered on the user and also rotates with
 * the phone.
 */
export type CompassState = 'none' | 'currentLocation' | 'compass'

/** Determines what is on the map, what handles taps and which controls are shown. */
export interface CameraMapState {
  /** The devices on the map, in the order of their cards. */
  readonly cameras: readonly AppCameraModel[]
  /** The device whose card is open. */
  readonly selectedId: string | undefined
  /** The tool that the user has opened on the map, such as the wind. Undefined while no tool is open. */
  readonly mode: MapInteractionMode | undefined
  readonly compass: CompassState
  readonly hasRuler: boolean
  readonly isLocating: boolean
}

interface HeatMapPlace extends LocationCoordinates {
  readonly id: string
}

const nothingOpen = {
  selectedId: undefined,
  mode: undefined,
  compass: 'none',
  hasRuler: false,
  isLocating: false,
} as const

/** Manages the state of the map page, from which the map and its controls are updated. */
export class CameraMapBloc {
  static readonly provided = provideWhileSignedIn(
    get => new CameraMapBloc(get(LocalCamerasUseCase), get(LocationUseCase), get(PreferenceStore)),
  )

  #lastView: MapViewport | undefined
  /** The cameras that were in the heat map when the map closed, with their locations at that time. */
  #lastHeatMapPlaces: readonly HeatMapPlace[] = []
  /**
   * The heat map's filter, if the heat map was on when the user left the tab. If the filter has no dates, the heat map
   * was showing the current day.
   */
  lastHeatMap: FilterModel | undefined
  readonly #state = new BehaviorSubject<CameraMapState>({ ...nothingOpen, cameras: [] })
  readonly state: ObservableValue<CameraMapState> = this.#state
  readonly #disposables = new DisposableResources()
  /** The user's position on which the map was last centered, to notice when the map is moved away from it. */
  #userPosition: LocationCoordinates | undefined
  /** Whether the map was centered on the user while GPS wasn't ready or had no signal, so they may be elsewhere. */
  #isCenteredRoughly = false

  constructor(
    { cameras, groups }: Pick<LocalCamerasUseCase, 'cameras' | 'groups'>,
    private readonly location: Pick<LocationUseCase, 'getCurrentLocation' | 'location' | 'status'>,
    preferences: Pick<PreferenceStore, 'of'>,
  ) {
    const ownDevices = combineLatest([
      cameras.records.pipe(),
      groups.records.pipe(),
      preferences.of(camerasViewMode).pipe(),
    ]).pipe(
      map(([all = [], groups = [], mode]) => {
        const own = all.filter(isOnMap)
        return mode === 'listByGroup' || mode === 'itemByGroup' ? sortCamerasByGroup(own, groups) : own
      }),
      distinctUntilChanged((a, b) => a.length === b.length && a.every((camera, at) => camera === b[at])),
    )
    this.#disposables.add(ownDevices.subscribe(cameras => this.#update({ cameras })))
  }

  /** Call this before the map closes. It closes when the user leaves the tab or opens another page. */
  saveView(view: MapViewport, heatMapPlaces: readonly HeatMapPlace[] = []): void {
    this.#lastView = view
    this.#lastHeatMapPlaces = heatMapPlaces
  }

  /**
   * The part of the map to show when it opens again. Usually the one that was visible last. If the heat map showed a
   * single camera that has moved since, the view follows it. If it showed several and all have moved, there is nothing
   * left to return to.
   */
  get viewToRestore(): MapViewport | undefined {
    const { cameras } = this.#state.value
    const places = this.#lastHeatMapPlaces
    const moved = places.flatMap(place => {
      const camera = cameras.find(({ id }) => id === place.id)
      const current = camera && getDeviceLocationOrDefault(camera)
      return current && !isSameAs(current, place, 6) ? [current] : []
    })
    const [center] = moved
    if (!center || moved.length < places.length) return this.#lastView
    return places.length === 1 ? this.#lastView && { ...this.#lastView, center } : undefined
  }

  /** Where the map starts: at its last position, else at the user, else at the first device with a location. */
  get startPoint(): LocationCoordinates {
    const { cameras } = this.#state.value
    return (
      this.viewToRestore?.center ??
      this.location.location.value ??
      cameras.map(getDeviceLocationOrDefault).find(isDeviceLocationSet) ??
      defaultDeviceCoordinates
    )
  }

  /**
   * Opens a device's card, or closes the open one. Opening a card ends the user's current activity on the map, such as
   * viewing the wind, unless the activity has `staysBehindCards`. It also ends the search for the user's location, which
   * would close the card.
   */
  select(selectedId: string | undefined): void {
    const isOpened = selectedId !== undefined
    const isOver = isOpened && !this.#state.value.mode?.staysBehindCards
    this.#update({ selectedId, ...(isOpened && { isLocating: false }), ...(isOver && { mode: undefined }) })
  }

  setMode(mode: MapInteractionMode | undefined): void {
    this.#update({ mode, selectedId: undefined })
  }

  /** Opens a device's card, or closes it if it is open. */
  toggle(id: string): void {
    this.select(this.#state.value.selectedId === id ? undefined : id)
  }

  toggleRuler(): boolean {
    const hasRuler = !this.#state.value.hasRuler
    this.#update({ hasRuler })
    return hasRuler
  }

  /**
   * Centers the map on the user. Resolves to undefined if their location can't be determined, and to `ended` if a
   * device's card was opened before it was found.
   */
  async locate(): Promise<LocationCoordinates | 'ended' | undefined> {
    if (this.#state.value.isLocating) return undefined
    this.#update({ isLocating: true })
    const end = this.#state.pipe(
      filter(({ isLocating }) => !isLocating),
      map(() => 'ended' as const),
    )
    const current = await firstValueFrom(merge(this.location.getCurrentLocation(), end))
    if (current === 'ended') return current
    // Without a GPS signal, the map may show the last exact position instead of the one that was just found.
    const found = current && this.location.location.value
    this.#userPosition = found
    this.#isCenteredRoughly = current !== undefined && isRoughLocation(current)
    this.#update({ isLocating: false, ...(found && { compass: 'currentLocation', selectedId: undefined }) })
    return found
  }

  /**
   * Call this when the user's position has changed. Returns whether the map has to move there: always in compass mode,
   * otherwise only from a rough position to the first exact one, unless the user has moved the map or opened a tool.
   */
  followsUserTo(position: PhoneLocation): boolean {
    const { compass, mode } = this.#state.value
    const isCorrection = this.#isCenteredRoughly && !isRoughLocation(position) && position !== this.#userPosition
    if (isCorrection) this.#isCenteredRoughly = false
    if (compass === 'compass') return true
    if (!isCorrection || compass === 'none' || mode) return false
    this.#userPosition = position
    return true
  }

  startCompassMode(): void {
    this.#update({ compass: 'compass', hasRuler: true, selectedId: undefined, mode: undefined })
  }

  /** Ends compass mode. The map stays centered on the user. */
  endCompassMode(): void {
    this.#update({ compass: 'currentLocation' })
  }

  /**
   * Call this when the map has moved. If the map is no longer centered on the user, the location button offers to
   * center it again.
   */
  onMapMoved({ center }: MapViewport): void {
    const { compass } = this.#state.value
    if (compass === 'compass') this.#userPosition = center
    if (compass === 'currentLocation' && this.#userPosition && !isSameAs(center, this.#userPosition, 5))
      this.#update({ compass: 'none' })
  }

  #update(change: Partial<CameraMapState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}

/** Devices that the user may only view aren't on the map. */
export const isOnMap = (camera: AppCameraModel): boolean => maySeeLocation(camera)

/**
 * Whether the user can add objects to the map. At least one camera must be the user's own, and at least one must have a
 * plan; this may be a shared camera. Cameras whose plan isn't loaded yet count as having one.
 */
export function canUseMapObjects(cameras: readonly AppCameraModel[]): boolean {
  const trailCameras = cameras.filter(({ model }) => deviceTypeOf(model) === 'camera')
  return trailCameras.some(hasRunningPlan) && trailCameras.some(({ isForeign }) => !isForeign)
}

/** Returns a device's location. All devices without one are shown at the same default place. */
export function getDeviceLocationOrDefault({
  lat = defaultDeviceCoordinates.lat,
  lon = defaultDeviceCoordinates.lon,
}: AppCameraModel): LocationCoordinates {
  return isValidCoordinatePair({ lat, lon }) ? { lat, lon } : defaultDeviceCoordinates
}

export const isDeviceLocationSet = (place: LocationCoordinates) => !isSameAs(place, defaultDeviceCoordinates, 6)
