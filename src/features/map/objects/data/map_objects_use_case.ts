import {
  BehaviorSubject,
  combineLatest,
  debounceTime,
  filter,
  firstValueFrom,
  from,
  merge,
  type Observable,
  Subject,
  skip,
  timer,
} from 'rxjs'
import {
  createMapTool,
  createMarker,
  filterMapObjects,
  getMapLineOrArea,
  getMarker,
  type MarkersAndMapShapes,
  updateMapTool,
  updateMarker,
} from '../../../../cloud/api_calls/map_markers_lines_and_areas'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import { AppLogger } from '../../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../../diagnostics/feature_flags/gatekeeper'
import { DisposableResources } from '../../../../kernel/disposables'
import { AppFailure } from '../../../../kernel/failure'
import { type DependencyGetter, provideWhileSignedIn } from '../../../../kernel/scope'
import { ServerData } from '../../../../kernel/server_data'
import type { ObservableValue } from '../../../../kernel/state'
import {
  allMapObjectsFilter,
  isMapObjectsFilterEmpty,
  type MapObjectsFilter,
  rootMapObjectCategoryId,
} from '../../../../models/map_objects/map_object_categories'
import { isSameMapShapeContent, type MapShape } from '../../../../models/map_objects/map_shape'
import { isSameMarkerContent, type MarkerModel } from '../../../../models/map_objects/marker_model'
import { KeyValueStore } from '../../../../storage/key_value_store'
import { PreferenceStore } from '../../../../storage/preference_store'
import { isDeepEqual } from '../../../../utils/is_deep_equal'
import { getMapShapeIdentifyingFields, getMarkerIdentifyingFields } from './find_newer_map_object_version'
import { MapObjectCategoriesUseCase } from './map_object_categories_use_case'
import { lastKnownMapObjectCount, saveRecentMarkerKinds } from './map_object_choices'
import { MapObjectStore } from './map_object_store'
import {
  parseStoredMapShape,
  parseStoredMarker,
  serializeMapShapeForStorage,
  serializeMarkerForStorage,
} from './stored_objects'

const filterDebounceMs = 500
const freshForMs = 60_000
const maxRetries = 3
const listTimeoutMs = 5000
const box = 'MapObjectsDB'

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  keyValueStore: get(KeyValueStore),
  preferences: get(PreferenceStore),
  gatekeeper: get(Gatekeeper),
  categories: get(MapObjectCategoriesUseCase),
})

/**
 * The user's markers, lines and areas that match the filter. All of the user's objects are also stored on the phone, so
 * that the map works without a connection.
 */
export class MapObjectsUseCase {
  static readonly provided = provideWhileSignedIn(get => new MapObjectsUseCase(dependenciesOf(get)))

  readonly markers: MapObjectStore<MarkerModel>
  /** Lines and areas, which the server calls map tools. */
  readonly tools: MapObjectStore<MapShape>
  readonly #filter = new BehaviorSubject<MapObjectsFilter>(allMapObjectsFilter)
  readonly filter: ObservableValue<MapObjectsFilter> = this.#filter
  readonly #failed = new Subject<AppFailure>()
  /** Emits when the lists couldn't be loaded. The previous lists stay in use. */
  readonly failed: Observable<AppFailure> = this.#failed
  /** Updates the lists. */
  readonly request = new ServerData<void>(signal => this.#load(signal), {
    freshForMs,
    onError: failure => this.#reportFailure(failure),
  })
  readonly #disposables = new DisposableResources()
  /** The filter with which the current lists were loaded. The user may have changed the filter since. */
  #loadedFilter: MapObjectsFilter | undefined

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.markers = new MapObjectStore<MarkerModel>(
      {
        box: 'MarkerDetailsDb',
        get: getMarker,
        create: createMarker,
        update: updateMarker,
        isSame: isSameMarkerContent,
        traitsOf: getMarkerIdentifyingFields,
        listOf: ({ markers }) => markers,
        toRecord: serializeMarkerForStorage,
        fromRecord: parseStoredMarker,
      },
      services.cloud,
      services.keyValueStore,
    )
    this.tools = new MapObjectStore<MapShape>(
      {
        box: 'MapToolsDetailsDb',
        get: getMapLineOrArea,
        create: createMapTool,
        update: updateMapTool,
        isSame: isSameMapShapeContent,
        traitsOf: getMapShapeIdentifyingFields,
        listOf: ({ mapTools }) => mapTools,
        toRecord: serializeMapShapeForStorage,
        fromRecord: parseStoredMapShape,
      },
      services.cloud,
      services.keyValueStore,
    )
    this.#disposables.add(this.request)
    // Waits for a pause, since users often change several options of the filter in a row.
    const filterChanges = this.#filter.pipe(skip(1), debounceTime(filterDebounceMs))
    this.#disposables.add(filterChanges.subscribe(() => void this.request.reload()))
    void this.#restore()
  }

  setFilter(filter: MapObjectsFilter): void {
    if (!isDeepEqual(filter, this.#filter.value)) this.#filter.next(filter)
  }

  /**
   * Whether the lists were loaded with the current filter. Even then, they may be outdated, since other phones can
   * change objects.
   */
  get matchesFilter(): boolean {
    return isDeepEqual(this.#loadedFilter, this.#filter.value)
  }

  /** Resolves when the lists of markers and drawings are available, but also after a failure or a timeout. */
  async waitForLists(): Promise<void> {
    const lists = combineLatest([this.markers.list.records.pipe(), this.tools.list.records.pipe()])
    const bothLoaded = lists.pipe(filter(all => all.every(Boolean)))
    await firstValueFrom(merge(bothLoaded, from(this.request.load()), timer(listTimeoutMs)))
  }

  /** Loads the objects that match a filter, without changing the current lists. */
  async loadMatching(filter: MapObjectsFilter, signal?: AbortSignal): Promise<MarkersAndMapShapes> {
    const allowedFilter = await this.#withoutDisabled(filter)
    const isEmpty = isMapObjectsFilterEmpty(allowedFilter) || allowedFilter.categories.length === 0
    return isEmpty
      ? { markers: [], mapTools: [] }
      : this.services.cloud.send(filterMapObjects(allowedFilter), { signal })
  }

  /**
   * Returns the objects on this phone that match a filter. Undefined if no objects are stored, or if the filter
   * contains a date: stored objects have no creation date.
   */
  storedMatching({ categories, from, to }: MapObjectsFilter): MarkersAndMapShapes | undefined {
    const [markers = [], mapTools = []] = [this.markers.all.records.value, this.tools.all.records.value]
    if (from || to || markers.length + mapTools.length === 0) return undefined
    const matchesCategories = ({ category }: { readonly category: string }) =>
      categories.some(
        each => each === rootMapObjectCategoryId || `${category}_`.toLowerCase().startsWith(`${each}_`.toLowerCase()),
      )
    return { markers: markers.filter(matchesCategories), mapTools: mapTools.filter(matchesCategories) }
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  async #load(signal: AbortSignal): Promise<void> {
    // After the user has seen an error, each load is only tried once, since `request` repeats it anyway.
    const retries = this.request.value.status === 'failed' ? 0 : maxRetries
    for (let failures = 0; ; failures++) {
      try {
        return await this.#loadLists(this.#filter.value, signal)
      } catch (error) {
        if (signal.aborted || failures === retries || AppFailure.from(error).isRefused) throw error
      }
    }
  }

  async #loadLists(filter: MapObjectsFilter, signal: AbortSignal): Promise<void> {
    const isUnfiltered = isDeepEqual(filter, allMapObjectsFilter)
    const [applyMarkers, applyTools] = [
      this.markers.startListRequest(isUnfiltered),
      this.tools.startListRequest(isUnfiltered),
    ]
    const { markers, mapTools } = await this.loadMatching(filter, signal)
    signal.throwIfAborted()
    applyMarkers(markers)
    applyTools(mapTools)
    this.#loadedFilter = filter
    if (!isUnfiltered) return
    saveRecentMarkerKinds(this.services.preferences, markers.slice(-3))
    this.services.preferences.set(lastKnownMapObjectCount, markers.length + mapTools.length)
  }

  #reportFailure(failure: AppFailure): void {
    if (failure.kind === 'cancelled') return
    if (failure.code === 'NotAllowedForUserSubscription') {
      AppLogger.i(`User has no cameras (code: ${failure.code}), returning empty map objects`)
      return
    }
    AppLogger.d(`MapObjectsUseCase: Failed to load map objects: ${failure}`)
    this.#failed.next(failure)
  }

  /** Removes markers or drawings from a filter if their feature flag is off. */
  async #withoutDisabled(filter: MapObjectsFilter): Promise<MapObjectsFilter> {
    const [hasMarkers, hasTools] = [
      this.services.gatekeeper.isOn('mapMarkers'),
      this.services.gatekeeper.isOn('mapTools'),
    ]
    if (hasMarkers && hasTools) return filter
    if (!hasMarkers && !hasTools) return { ...filter, categories: [] }
    return {
      ...filter,
      categories: await this.services.categories.restrict(filter.categories, hasMarkers ? 'markers' : 'tools'),
    }
  }

  async #restore(): Promise<void> {
    const stored = await this.services.keyValueStore
      .get(box, 'list')
      .catch(error => AppLogger.d(`No stored map objects: ${error}`))
    const storedList = (key: string): readonly unknown[] => (Array.isArray(stored?.[key]) ? stored[key] : [])
    if (stored) {
      const markers = storedList('markers').flatMap(record => parseStoredMarker(record) ?? [])
      const tools = storedList('mapTools').flatMap(record => parseStoredMapShape(record) ?? [])
      for (const list of [this.markers.list, this.markers.all]) list.setCached(markers)
      for (const list of [this.tools.list, this.tools.all]) list.setCached(tools)
      this.#loadedFilter ??= allMapObjectsFilter
    }
    const lists = combineLatest([this.markers.all.records.pipe(), this.tools.all.records.pipe()])
    this.#disposables.add(
      lists.pipe(skip(1), debounceTime(1000)).subscribe(([markers = [], tools = []]) => {
        void this.services.keyValueStore.put(box, 'list', {
          markers: markers.map(serializeMarkerForStorage),
          mapTools: tools.map(serializeMapShapeForStorage),
        })
      }),
    )
  }
}
