import { BehaviorSubject, combineLatest, distinctUntilChanged, map } from 'rxjs'
import { inOrderOfGroups } from '../../domain/devices/group_container'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { Disposables } from '../../kernel/disposables'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { CameraStateModel } from '../../map_sdk/map_view'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { FilterModel } from '../../models/gallery/filter_model'
import { defaultPlace, isOnEarth, isSameAs, type LocationCoordinates } from '../../models/location_coordinates'
import { Choices } from '../../storage/choices'
import { camerasViewMode } from '../../storage/view_choices'
import type { MapMode } from './map_part'

/** Whether the map stands where the user is, or also turns with the phone. */
export type CompassState = 'none' | 'currentLocation' | 'compass'

/** All that decides what stands on the map, what takes taps and which controls there are. */
export interface CameraMapState {
  /** In the order of the cards. */
  readonly cameras: readonly AppCameraModel[]
  /** The one whose card is open. */
  readonly selectedId: string | undefined
  /** What the user does beside looking at them. */
  readonly mode: MapMode | undefined
  readonly compass: CompassState
  readonly hasRuler: boolean
  readonly isLocating: boolean
}

const nothingOpen = {
  selectedId: undefined,
  mode: undefined,
  compass: 'none',
  hasRuler: false,
  isLocating: false,
} as const

/** The state of the map's page. What the user does changes it, and the map and its controls follow. */
export class CameraMapBloc {
  static readonly provided = inHome(
    get => new CameraMapBloc(get(LocalCamerasUseCase), get(LocationUseCase), get(Choices)),
  )

  /** Where the map was left: the page isn't kept while another tab shows. */
  lastView: CameraStateModel | undefined
  /** What the heat map counted there, when it was on. Without dates it was the present day. */
  lastHeatMap: FilterModel | undefined
  readonly #state = new BehaviorSubject<CameraMapState>({ ...nothingOpen, cameras: [] })
  readonly state: Value<CameraMapState> = this.#state
  readonly #opened = new Disposables()
  /** Where the user stood when the map was moved there. */
  #located: LocationCoordinates | undefined

  constructor(
    { cameras, groups }: Pick<LocalCamerasUseCase, 'cameras' | 'groups'>,
    private readonly location: Pick<LocationUseCase, 'getCurrentLocation' | 'location' | 'status'>,
    choices: Pick<Choices, 'of'>,
  ) {
    const mine = combineLatest([
      cameras.records.pipe(),
      groups.records.pipe(),
      choices.of(camerasViewMode).pipe(),
    ]).pipe(
      map(([all = [], groups = [], mode]) => {
        const own = all.filter(camera => hasPermission(camera, 'changeSettings'))
        return mode === 'listByGroup' || mode === 'itemByGroup' ? inOrderOfGroups(own, groups) : own
      }),
      distinctUntilChanged((a, b) => a.length === b.length && a.every((camera, at) => camera === b[at])),
    )
    this.#opened.add(mine.subscribe(cameras => this.#change({ cameras })))
  }

  /** The place to begin with: the user's own, or else that of their first placed device. */
  get startPoint(): LocationCoordinates {
    const { cameras } = this.#state.value
    return this.lastView?.center ?? this.location.location.value ?? cameras.map(placeOf).find(isPlaced) ?? defaultPlace
  }

  /** What the user is making waits behind the device's card. */
  select(selectedId: string | undefined): void {
    const isOver = selectedId !== undefined && !this.#state.value.mode?.waits
    this.#change({ selectedId, ...(isOver && { mode: undefined }) })
  }

  setMode(mode: MapMode | undefined): void {
    this.#change({ mode, selectedId: undefined })
  }

  /** A tap on the device whose card is open closes it. */
  toggle(id: string): void {
    this.select(this.#state.value.selectedId === id ? undefined : id)
  }

  toggleRuler(): boolean {
    const hasRuler = !this.#state.value.hasRuler
    this.#change({ hasRuler })
    return hasRuler
  }

  /** Takes the map to the user. Answers undefined when the phone doesn't tell where that is. */
  async locate(): Promise<LocationCoordinates | undefined> {
    if (this.#state.value.isLocating) return undefined
    this.#change({ isLocating: true })
    const found = await this.location.getCurrentLocation()
    this.#located = found
    this.#change({ isLocating: false, ...(found && { compass: 'currentLocation', selectedId: undefined }) })
    return found
  }

  turnWithPhone(): void {
    this.#change({ compass: 'compass', hasRuler: true, selectedId: undefined, mode: undefined })
  }

  /** North is up again, and the user still in the middle. */
  stopTurning(): void {
    this.#change({ compass: 'currentLocation' })
  }

  /** The map has moved. Once the user isn't in its middle any more, the button offers to take it back there. */
  moved({ center }: CameraStateModel): void {
    const { compass } = this.#state.value
    if (compass === 'compass') this.#located = center
    if (compass === 'currentLocation' && this.#located && !isSameAs(center, this.#located, 5))
      this.#change({ compass: 'none' })
  }

  #change(change: Partial<CameraMapState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }

  dispose(): void {
    this.#opened.dispose()
  }
}

/** What lies over the land is for who has a camera of their own, and a plan for one, as far as plans are known yet. */
export function canUseMapObjects(cameras: readonly AppCameraModel[]): boolean {
  const real = cameras.filter(({ model }) => deviceTypeOf(model) === 'camera')
  return (
    real.some(({ hasSubscription, isPlanKnown }) => hasSubscription || !isPlanKnown) &&
    real.some(({ isForeign }) => !isForeign)
  )
}

/** Devices that nobody has placed stand together at one far place, where the user can pick them up. */
export function placeOf({ lat = defaultPlace.lat, lon = defaultPlace.lon }: AppCameraModel): LocationCoordinates {
  return isOnEarth({ lat, lon }) ? { lat, lon } : defaultPlace
}

export const isPlaced = (place: LocationCoordinates) => !isSameAs(place, defaultPlace, 6)
