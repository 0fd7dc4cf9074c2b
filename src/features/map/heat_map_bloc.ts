import { BehaviorSubject, combineLatest, distinctUntilChanged, EMPTY, map, switchMap } from 'rxjs'
import { getTrackerGroupsPerDevice } from '../../cloud/api_calls/heat_map_photo_counts'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { FilterBloc } from '../../domain/gallery/filter_bloc'
import { DisposableResources } from '../../kernel/disposables'
import type { Feedback } from '../../kernel/feedback'
import { ServerData } from '../../kernel/server_data'
import { isShallowEqual, type Loadable, type ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasPermission } from '../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { FilterModel } from '../../models/gallery/filter_model'
import { createGalleryFilterRequest } from '../../models/gallery/filter_request_model'
import { forHeatMap, getTodayDateFilter } from '../../models/gallery/heat_map_and_chart_filters'
import { getCurrentPhoneDate } from '../../utils/calendar_periods'
import type { CameraMapBloc } from './camera_map_bloc'
import { buildHeatMapData, type HeatMapDataModel, isDeviceInHeatMap } from './heat_map_data'
import { mapTexts as texts } from './map_texts'

interface HeatMapState {
  readonly isOn: boolean
  readonly isLoading: boolean
  /** Photo counts by camera. Undefined until the first response: until then, the map shows the pins of the devices. */
  readonly data: readonly HeatMapDataModel[] | undefined
}

type Counts = ServerData<readonly HeatMapDataModel[]>

const off: HeatMapState = { isOn: false, isLoading: false, data: undefined }

/**
 * Loads the heat map, which shows how many photos each camera has taken. Its filter selects which photos are counted.
 */
export class HeatMapBloc {
  readonly #state = new BehaviorSubject(off)
  readonly state: ObservableValue<HeatMapState> = this.#state
  readonly #failure = new BehaviorSubject<string | undefined>(undefined)
  /**
   * Message that explains why the heat map couldn't be loaded. The map page shows it once, as soon as the page is
   * visible.
   */
  readonly failure: ObservableValue<string | undefined> = this.#failure
  readonly #counts = new BehaviorSubject<Counts | undefined>(undefined)
  /** The counts in `state`, which stay up to date while a component watches them. Undefined if there are none to load. */
  readonly counts: ObservableValue<Counts | undefined> = this.#counts
  readonly #disposables = new DisposableResources()
  /** IDs of the cameras and groups in the last filter, to detect a new selection. */
  #filteredIds = ''
  #hasNewSelection = false
  #wasSwitchedOff = false
  /**
   * IDs of the shared cameras when the user was last told that they're missing from the heat map. The message isn't
   * repeated for the same cameras.
   */
  #reportedSharedIds: string | undefined
  /**
   * Whether the heat map was restored when the user returned to the tab. If so, the message that the heat map leaves
   * out shared cameras isn't repeated.
   */
  #isRestored = false

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    { cameras }: Pick<LocalCamerasUseCase, 'cameras'>,
    readonly filters: FilterBloc,
    /**
     * Shows a message if the filter includes cameras that the heat map can't show. The message appears immediately,
     * even while the filter page covers the map.
     */
    private readonly feedback: Pick<Feedback, 'showMessage'>,
    private readonly mapBloc: Pick<CameraMapBloc, 'lastHeatMap'>,
  ) {
    if (mapBloc.lastHeatMap) {
      filters.applyFilter(mapBloc.lastHeatMap)
      filters.resetDateFilter()
      this.#filteredIds = filteredIdsOf(mapBloc.lastHeatMap)
      this.toggle()
      this.#isRestored = true
    }
    const trailCameras = cameras.records.pipe(
      map((all = []) => all.filter(({ model }) => deviceTypeOf(model) === 'camera')),
      distinctUntilChanged(hasSamePlaces),
    )
    const isOn = this.#state.pipe(
      map(({ isOn }) => isOn),
      distinctUntilChanged(),
    )
    const stateToRestore = combineLatest([isOn, filters.appliedFilter.pipe()])
    this.#disposables.add(
      stateToRestore.subscribe(([isOn, { filter }]) => {
        mapBloc.lastHeatMap = isOn ? withoutToday(filter) : undefined
      }),
    )
    const requests = combineLatest([isOn, filters.appliedFilter.pipe(), trailCameras])
    this.#disposables.add(
      requests.subscribe(([isOn, { filter }, cameras]) => {
        this.#counts.value?.dispose()
        this.#counts.next(isOn ? this.#createCounts(filter, cameras) : undefined)
        void this.#counts.value?.load()
      }),
    )
    const changes = this.#counts.pipe(switchMap(counts => counts?.changes ?? EMPTY))
    this.#disposables.add(changes.subscribe(counts => this.#show(counts)))
  }

  /**
   * Switches the heat map on or off. When the user switches it on again, the filter is reset: the heat map shows all
   * cameras and the current day.
   */
  toggle(): boolean {
    const isOn = !this.#state.value.isOn
    if (isOn && this.#wasSwitchedOff) this.filters.clearFilters()
    this.#wasSwitchedOff = !isOn
    this.#reportedSharedIds = undefined
    this.#isRestored = false
    this.clearFailure()
    this.#state.next({ ...off, isOn })
    return isOn
  }

  clearFailure(): void {
    this.#failure.next(undefined)
  }

  /** Makes a heat map for "today" show the new day after midnight. */
  updateToday(): void {
    const { lastHeatMap } = this.mapBloc
    if (!lastHeatMap || lastHeatMap.startDate) return
    this.filters.applyFilter({ ...lastHeatMap, ...getTodayDateFilter() }, { keepsPreset: true })
  }

  /**
   * Returns the cameras that the user has just chosen in the filter, so that the map can move there. Returns each
   * choice only once: the next call returns an empty list.
   */
  takeNewSelection(): readonly HeatMapDataModel[] {
    const { data = [], isLoading } = this.#state.value
    if (!this.#hasNewSelection || isLoading || data.length === 0) return []
    this.#hasNewSelection = false
    return data
  }

  #createCounts(filter: FilterModel, cameras: readonly AppCameraModel[]): Counts | undefined {
    const matching = cameras.filter(({ id }) => matchesCameras(filter, id))
    const countedCameras = matching.filter(isDeviceInHeatMap)
    const filteredIds = filteredIdsOf(filter)
    if (filteredIds !== this.#filteredIds) this.#hasNewSelection = filteredIds !== ''
    this.#filteredIds = filteredIds
    const hasSharedCameras = this.#reportShared(matching, filteredIds !== '')
    if (countedCameras.length === 0) {
      if (!hasSharedCameras) this.feedback.showMessage(texts.mapHeatMapFilterNotDataMessage)
      this.#update({ data: [], isLoading: false })
      return undefined
    }
    const request = createGalleryFilterRequest({ ...forHeatMap(filter), cameras: countedCameras, groups: [] })
    return new ServerData(async signal =>
      buildHeatMapData(countedCameras, await this.cloud.send(getTrackerGroupsPerDevice(request), { signal })),
    )
  }

  /** If the first load fails, switches the heat map off. Later, the previous counts stay. */
  #show(counts: Loadable<readonly HeatMapDataModel[]>): void {
    const { status, data } = counts
    if (status !== 'failed' || data) {
      this.#update({ isLoading: status === 'loading', ...(data && { data }) })
      return
    }
    const isPreparing = counts.error.code === 'HeatMapUserCacheIsNotReady'
    this.#state.next(off)
    this.#failure.next(isPreparing ? texts.mapHeatMapIsPreparingMessage : texts.mapUnableLoadHeatMapMessage)
  }

  /**
   * If the map or the filter includes shared cameras, tells the user once that the heat map leaves them out. Returns
   * whether there are such cameras.
   */
  #reportShared(cameras: readonly AppCameraModel[], isFiltered: boolean): boolean {
    const shared = cameras.filter(camera => camera.isForeign && (isFiltered || hasPermission(camera, 'changeSettings')))
    const ids = shared.map(({ id }) => id).join()
    if (ids === '') return false
    const isReported = ids === this.#reportedSharedIds || (this.#isRestored && this.#reportedSharedIds === undefined)
    if (!isReported) this.feedback.showMessage(texts.sharedCamerasNotWorkMessage)
    this.#reportedSharedIds = ids
    return true
  }

  #update(change: Partial<HeatMapState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }

  dispose(): void {
    this.#disposables.dispose()
    this.#counts.value?.dispose()
  }
}

/**
 * Whether the filter includes a camera. If the filter contains both cameras and groups, the camera has to be in both.
 */
function matchesCameras({ cameras, groups }: FilterModel, id: string): boolean {
  const isInCameras = cameras.length === 0 || cameras.some(camera => camera.id === id)
  return isInCameras && (groups.length === 0 || groups.some(({ devices }) => devices.includes(id)))
}

const filteredIdsOf = ({ cameras, groups }: FilterModel): string => [...cameras, ...groups].map(({ id }) => id).join()

function withoutToday(filter: FilterModel): FilterModel {
  const isToday = filter.type === 'day' && filter.startDate?.toPlainDate().equals(getCurrentPhoneDate())
  return isToday ? { ...filter, startDate: undefined, endDate: undefined } : filter
}

/**
 * Whether both lists contain the same cameras with the same names, locations and directions. Other changes, such as new
 * photos, are frequent and don't affect the heat map.
 */
const hasSamePlaces = (one: readonly AppCameraModel[], other: readonly AppCameraModel[]) => {
  const placesOf = (cameras: readonly AppCameraModel[]) =>
    cameras.flatMap(({ id, name, lat, lon, rotateAngle }) => [id, name, lat, lon, rotateAngle])
  return isShallowEqual(placesOf(one), placesOf(other))
}
