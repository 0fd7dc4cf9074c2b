import {
  BehaviorSubject,
  catchError,
  combineLatest,
  distinctUntilChanged,
  EMPTY,
  map,
  Observable,
  of,
  switchMap,
} from 'rxjs'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { getTrackerGroupsPerDevice } from '../../cloud/operations/heat_map'
import type { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import type { FilterBloc } from '../../domain/gallery/filter_bloc'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import type { Feedback } from '../../kernel/feedback'
import { isShallowEqual, type Value } from '../../kernel/state'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { datesOfToday, forHeatMap } from '../../models/gallery/filter_kinds'
import type { FilterModel } from '../../models/gallery/filter_model'
import { toFilterRequest } from '../../models/gallery/filter_request_model'
import { phoneToday } from '../../utils/periods'
import type { CameraMapBloc } from './camera_map_bloc'
import { buildHeatMapData, type HeatMapDataModel, isHeatMapCamera } from './heat_map_data'
import { mapTexts as texts } from './map_texts'

export interface HeatMapState {
  readonly isOn: boolean
  readonly isLoading: boolean
  /** Undefined until the first answer: so long the map shows the pins. */
  readonly data: readonly HeatMapDataModel[] | undefined
}

const off: HeatMapState = { isOn: false, isLoading: false, data: undefined }

/** What the user's cameras have seen in the days and under the conditions of its filter. Off, it is nothing but off. */
export class HeatMapBloc {
  readonly #state = new BehaviorSubject(off)
  readonly state: Value<HeatMapState> = this.#state
  readonly #failure = new BehaviorSubject<string | undefined>(undefined)
  /** Why it has switched itself off. The map says so once the user looks at it, then calls `forgetFailure`. */
  readonly failure: Value<string | undefined> = this.#failure
  readonly #opened = new Disposables()
  /** The cameras and groups of the last question, and whether they were others before. */
  #named = ''
  #isElsewhere = false
  #isDone = false
  /** The shared cameras that the user knows to be left out, by their ids. */
  #toldOfShared: string | undefined
  /** The user has only been elsewhere, and was told before. */
  #isReopened = false

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    { cameras }: Pick<LocalCamerasUseCase, 'cameras'>,
    readonly filters: FilterBloc,
    /** For what a filter leaves out. Shown at once: the filter's page may lie over the map. */
    private readonly feedback: Pick<Feedback, 'showMessage'>,
    private readonly left: Pick<CameraMapBloc, 'lastHeatMap'>,
  ) {
    if (left.lastHeatMap) {
      filters.applyFilter(left.lastHeatMap)
      filters.resetDateFilter()
      this.#named = namedBy(left.lastHeatMap)
      this.toggle()
      this.#isReopened = true
    }
    const seeing = cameras.records.pipe(
      map((all = []) => all.filter(({ model }) => deviceTypeOf(model) === 'camera')),
      distinctUntilChanged(hasSamePlaces),
    )
    const isOn = this.#state.pipe(
      map(({ isOn }) => isOn),
      distinctUntilChanged(),
    )
    const leaving = combineLatest([isOn, filters.appliedFilter.pipe()])
    this.#opened.add(
      leaving.subscribe(([isOn, { filter }]) => {
        left.lastHeatMap = isOn ? withoutToday(filter) : undefined
      }),
    )
    const wishes = combineLatest([isOn, filters.appliedFilter.pipe(), seeing])
    // A new wish ends the question before it: an old answer never lies under a new filter.
    const answers = wishes.pipe(
      switchMap(([isOn, { filter }, cameras]) => (isOn ? this.#load(filter, cameras) : EMPTY)),
    )
    this.#opened.add(answers.subscribe(data => this.#change({ data, isLoading: false })))
  }

  /** After the user has switched it off, it begins anew with all cameras and today. */
  toggle(): boolean {
    const isOn = !this.#state.value.isOn
    if (isOn && this.#isDone) this.filters.clearFilters()
    this.#isDone = !isOn
    this.#toldOfShared = undefined
    this.#isReopened = false
    this.forgetFailure()
    this.#state.next({ ...off, isOn })
    return isOn
  }

  forgetFailure(): void {
    this.#failure.next(undefined)
  }

  /** On another day, what was that of today is the new day's. */
  followToday(): void {
    const { lastHeatMap } = this.left
    if (!lastHeatMap || lastHeatMap.startDate) return
    this.filters.applyFilter({ ...lastHeatMap, ...datesOfToday() }, { keepsPreset: true })
  }

  /** What the filter names now and the map hasn't gone to yet. */
  takeNewPlaces(): readonly HeatMapDataModel[] {
    const { data = [], isLoading } = this.#state.value
    if (!this.#isElsewhere || isLoading || data.length === 0) return []
    this.#isElsewhere = false
    return data
  }

  #load(filter: FilterModel, cameras: readonly AppCameraModel[]): Observable<readonly HeatMapDataModel[]> {
    const matching = cameras.filter(({ id }) => isNamed(filter, id))
    const wanted = matching.filter(isHeatMapCamera)
    const named = namedBy(filter)
    if (named !== this.#named) this.#isElsewhere = named !== ''
    this.#named = named
    const hasToldOfShared = this.#tellOfShared(matching, named !== '')
    if (wanted.length === 0 && hasToldOfShared) return of([])
    if (wanted.length === 0) {
      this.feedback.showMessage(texts.mapHeatMapFilterNotDataMessage)
      return of([])
    }
    const request = toFilterRequest({ ...forHeatMap(filter), cameras: wanted, groups: [] })
    return new Observable<readonly HeatMapDataModel[]>(subscriber => {
      const asking = new AbortController()
      this.#change({ isLoading: true })
      this.cloud.send(getTrackerGroupsPerDevice(request), { signal: asking.signal }).then(
        counted => {
          subscriber.next(buildHeatMapData(wanted, counted))
          subscriber.complete()
        },
        error => subscriber.error(error),
      )
      return () => asking.abort()
    }).pipe(
      catchError(error => {
        const isPreparing = AppFailure.from(error).code === 'HeatMapUserCacheIsNotReady'
        this.#state.next(off)
        this.#failure.next(isPreparing ? texts.mapHeatMapIsPreparingMessage : texts.mapUnableLoadHeatMapMessage)
        return EMPTY
      }),
    )
  }

  /** Says once that shared cameras don't count: those that the map has shown until now, or that the filter names. */
  #tellOfShared(matching: readonly AppCameraModel[], isFiltered: boolean): boolean {
    const shared = matching.filter(
      camera => camera.isForeign && (isFiltered || hasPermission(camera, 'changeSettings')),
    )
    const ids = shared.map(({ id }) => id).join()
    if (ids === '') return false
    const isKnown = ids === this.#toldOfShared || (this.#isReopened && this.#toldOfShared === undefined)
    if (!isKnown) this.feedback.showMessage(texts.sharedCamerasNotWorkMessage)
    this.#toldOfShared = ids
    return true
  }

  #change(change: Partial<HeatMapState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }

  dispose(): void {
    this.#opened.dispose()
  }
}

/** Where both cameras and groups are named, only what is in both is meant. */
function isNamed({ cameras, groups }: FilterModel, id: string): boolean {
  const isInCameras = cameras.length === 0 || cameras.some(camera => camera.id === id)
  return isInCameras && (groups.length === 0 || groups.some(({ devices }) => devices.includes(id)))
}

const namedBy = ({ cameras, groups }: FilterModel): string => [...cameras, ...groups].map(({ id }) => id).join()

function withoutToday(filter: FilterModel): FilterModel {
  const isToday = filter.type === 'day' && filter.startDate?.toPlainDate().equals(phoneToday())
  return isToday ? { ...filter, startDate: undefined, endDate: undefined } : filter
}

/** Statuses and pictures come all the time and change nothing here. */
const hasSamePlaces = (one: readonly AppCameraModel[], other: readonly AppCameraModel[]) => {
  const placesOf = (cameras: readonly AppCameraModel[]) =>
    cameras.flatMap(({ id, name, lat, lon, rotateAngle }) => [id, name, lat, lon, rotateAngle])
  return isShallowEqual(placesOf(one), placesOf(other))
}
