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
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { forHeatMap } from '../../models/gallery/filter_kinds'
import { type FilterModel, filterDeviceIds } from '../../models/gallery/filter_model'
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
  readonly #opened = new Disposables()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    { cameras }: Pick<LocalCamerasUseCase, 'cameras'>,
    readonly filters: FilterBloc,
    /** Told at once: while the user changes the filter, its page lies over the map. */
    private readonly feedback: Pick<Feedback, 'showMessage'>,
    left: Pick<CameraMapBloc, 'lastHeatMap'>,
  ) {
    if (left.lastHeatMap) {
      filters.applyFilter(left.lastHeatMap)
      filters.resetDateFilter()
      this.toggle()
    }
    const own = cameras.records.pipe(
      map((all = []) => all.filter(isHeatMapCamera)),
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
    const wishes = combineLatest([isOn, filters.appliedFilter.pipe(), own])
    // A new wish ends the question before it: an old answer never lies under a new filter.
    const answers = wishes.pipe(switchMap(([isOn, { filter }, own]) => (isOn ? this.#load(filter, own) : EMPTY)))
    this.#opened.add(answers.subscribe(data => this.#change({ data, isLoading: false })))
  }

  toggle(): boolean {
    const isOn = !this.#state.value.isOn
    this.#state.next({ ...off, isOn })
    return isOn
  }

  #load(filter: FilterModel, own: readonly AppCameraModel[]): Observable<readonly HeatMapDataModel[]> {
    const named = filterDeviceIds(filter)
    const isOfAll = filter.cameras.length === 0 && filter.groups.length === 0
    const wanted = isOfAll ? own : own.filter(({ id }) => named.includes(id))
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
        const message = isPreparing ? texts.mapHeatMapIsPreparingMessage : texts.mapUnableLoadHeatMapMessage
        this.feedback.showMessage(message, { type: 'error' })
        return EMPTY
      }),
    )
  }

  #change(change: Partial<HeatMapState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }

  dispose(): void {
    this.#opened.dispose()
  }
}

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
