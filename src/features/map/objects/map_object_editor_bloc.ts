import {
  BehaviorSubject,
  concatMap,
  debounce,
  distinctUntilChanged,
  map as mapTo,
  type Observable,
  of,
  switchMap,
  timer,
} from 'rxjs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import type { MapShape } from '../../../models/map_objects/map_shape'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import { waitForResultOrTimeout } from '../../../utils/wait_for_result_or_timeout'
import { CameraMapBloc } from '../camera_map_bloc'
import type { MapInteractionMode } from '../map_page_button_or_overlay'
import { WeatherUseCase } from '../weather/data/weather_use_case'
import type { MapObjectStore } from './data/map_object_store'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { WalkRecorder } from './data/walk_recorder'
import { type MapDrawingType, MapShapeFormBloc, type NewMapShape, type UnsavedMapShape } from './map_shape_form_bloc'
import { MarkerFormBloc, type MarkerPlacementMethod, type UnsavedMarker } from './marker_form_bloc'
import { MapAreaSoilsBloc } from './soils_bloc'
import { type UnsavedDrawing, type UnsavedMapObject, UnsavedMapObjectStore } from './unsaved_map_object_store'

/** Data about an open map object that another user has shared by a link. The current user can copy the object. */
interface SharedInfo {
  readonly ownerId: number
  /**
   * Whether the user already has an object of the same kind at the same place. If so, they have to choose another place
   * for the copy.
   */
  readonly isDuplicate: boolean
}

interface Opened<T> {
  /** The object as it was in the list, which may lack details. */
  readonly object: T
  /** Undefined until the details that are stored on the phone have been read. They are shown first. */
  readonly details: ServerData<T> | undefined
  readonly shared?: SharedInfo | undefined
}

/** The user's current activity on the map: viewing, creating or editing a single object. */
export type MapObjectEditorState =
  | { readonly kind: 'none' }
  | ({ readonly kind: 'marker' } & Opened<MarkerModel>)
  | ({ readonly kind: 'tool'; readonly soils?: MapAreaSoilsBloc | undefined } & Opened<MapShape>)
  /** The user chooses the location of a new marker. */
  | { readonly kind: 'placing' }
  | { readonly kind: 'markerForm'; readonly form: MarkerFormBloc; readonly isMoving: boolean }
  | { readonly kind: 'drawing'; readonly drawing: MapDrawingType }
  | { readonly kind: 'walking' }
  | { readonly kind: 'toolForm'; readonly form: MapShapeFormBloc }
  /** The user chooses the location for a copy of another user's object. */
  | { readonly kind: 'copying'; readonly of: ReceivedSharedMapObject }

export type ReceivedSharedMapObject = { readonly ownerId: number } & (
  | { readonly marker: MarkerModel; readonly tool?: never }
  | { readonly tool: MapShape; readonly marker?: never }
)

const initialState: MapObjectEditorState = { kind: 'none' }

type Drawn = Pick<UnsavedDrawing, 'points' | 'isClosed'>
const nothingDrawn: Drawn = { points: [], isClosed: false }

/** Unsaved work is stored when the user pauses for this long, instead of at each keystroke. */
const storeDebounceMs = 300
const storeTimeoutMs = 2000

/**
 * Common part of the map modes below. They have no content of their own, since `MapObjectsAndEditingControls` shows the
 * controls.
 */
const baseMode = { Content: () => null, hidesControls: true }
/**
 * Mode for viewing an object. It ends with the next tap on the map. The other modes don't end with a tap, so that the
 * user doesn't lose any work.
 */
const viewingMode: MapInteractionMode = baseMode
const editingMode: MapInteractionMode = { ...baseMode, staysBehindCards: true }
const drawingMode: MapInteractionMode = { ...editingMode, hasCenterTarget: true }

const modes: Readonly<Record<MapObjectEditorState['kind'], MapInteractionMode | undefined>> = {
  none: undefined,
  marker: viewingMode,
  tool: viewingMode,
  placing: editingMode,
  markerForm: editingMode,
  toolForm: editingMode,
  walking: editingMode,
  drawing: drawingMode,
  copying: drawingMode,
}

const dependenciesOf = (get: DependencyGetter) => ({
  map: get(CameraMapBloc),
  objects: get(MapObjectsUseCase),
  walk: get(WalkRecorder),
  cloud: get(CloudProvider),
  weather: get(WeatherUseCase),
  workStore: get(UnsavedMapObjectStore),
})

/**
 * Manages the marker, line or area that the user is viewing or editing. It keeps unsaved work when the user opens
 * another tab, which closes the map page.
 */
export class MapObjectEditorBloc {
  static readonly provided = provideWhileSignedIn(get => new MapObjectEditorBloc(dependenciesOf(get)))

  readonly walk: WalkRecorder
  readonly #state = new BehaviorSubject(initialState)
  readonly state: ObservableValue<MapObjectEditorState> = this.#state
  readonly #drawn = new BehaviorSubject(nothingDrawn)
  /** The points of the current drawing, to restore it when the map page opens again. */
  readonly drawingPoints: ObservableValue<Drawn> = this.#drawn
  /** Resolves when unsaved work of a previous session has been restored. */
  readonly restored: Promise<void>
  readonly #disposables = new DisposableResources()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.walk = services.walk
    const mode = services.map.state.pipe(
      mapTo(({ mode }) => mode),
      distinctUntilChanged(),
    )
    this.#disposables.add(mode.subscribe(mode => this.#isViewing && mode !== viewingMode && this.close()))
    this.restored = this.#restore()
  }

  get #isViewing(): boolean {
    return modes[this.#state.value.kind] === viewingMode
  }

  /** Whether the user is creating or editing something. If so, ask before starting something else. */
  get isBusy(): boolean {
    return this.#state.value.kind !== 'none' && !this.#isViewing
  }

  /**
   * Ends viewing or editing a map object. If a path is being recorded, the recording continues and its controls
   * appear again: only saving or discarding the path ends the recording.
   */
  close(): void {
    this.#set(this.walk.state.value.status === 'none' ? initialState : { kind: 'walking' })
  }

  startMarker(): void {
    this.#set({ kind: 'placing' })
  }

  /**
   * Sets the location of a new marker, or of the marker that the user is moving. Without a `place`, the user types the
   * coordinates in the form.
   */
  placeMarker(source: MarkerPlacementMethod, place?: LocationCoordinates): void {
    const state = this.#state.value
    if (state.kind === 'markerForm') {
      state.form.moveTo(place, source)
      this.#set({ ...state, isMoving: false })
    } else this.#openMarkerForm(undefined, source, place)
  }

  editMarker(marker: MarkerModel, newPhotos: readonly File[] = []): void {
    this.#openMarkerForm(marker).addPhotos(newPhotos)
  }

  toggleMoving(): void {
    const state = this.#state.value
    if (state.kind === 'markerForm') this.#set({ ...state, isMoving: !state.isMoving })
  }

  openMarker(marker: MarkerModel, shared?: SharedInfo): void {
    this.#set({ kind: 'marker', object: marker, details: shared && toServerData(marker), shared })
    if (!shared) void this.#addDetails(marker, this.services.objects.markers)
  }

  openTool(tool: MapShape, shared?: SharedInfo): void {
    this.#set({ kind: 'tool', object: tool, details: shared && toServerData(tool), shared })
    if (!shared) void this.#addDetails(tool, this.services.objects.tools)
  }

  /** Shows the kinds of soil in the map area whose details are open. */
  openSoils(): void {
    const state = this.#state.value
    if (state.kind !== 'tool') return
    this.#set({
      ...state,
      soils: new MapAreaSoilsBloc(this.services.cloud, this.services.objects.tools, state.object.markerId),
    })
  }

  closeSoils(): void {
    const state = this.#state.value
    if (state.kind === 'tool') this.#set({ ...state, soils: undefined })
  }

  reloadDetails(): void {
    const state = this.#state.value
    if ('details' in state) void state.details?.reload()
  }

  draw(drawing: MapDrawingType): void {
    this.#drawn.next(nothingDrawn)
    this.#set({ kind: 'drawing', drawing })
  }

  updateDrawing({ points, isClosed }: Drawn): void {
    const { value } = this.#drawn
    if (points !== value.points || isClosed !== value.isClosed) this.#drawn.next({ points, isClosed })
  }

  startWalk(): void {
    this.#set({ kind: 'walking' })
  }

  /** Opens the form for a new drawing or recorded path. */
  finishDrawing(from: NewMapShape): void {
    this.#openToolForm(from)
  }

  editTool(tool: MapShape): void {
    this.#openToolForm(tool)
  }

  placeCopy(of: ReceivedSharedMapObject): void {
    this.#set({ kind: 'copying', of })
  }

  /** Shows another user's object, after the user has opened a link to it. */
  openShared(shared: ReceivedSharedMapObject): void {
    const { ownerId, marker, tool } = shared
    if (marker) {
      const isDuplicate =
        this.services.objects.markers.all.records.value?.some(own => isAtSamePlace(own, marker)) ?? false
      this.openMarker(marker, { ownerId, isDuplicate })
    } else {
      const serialized = JSON.stringify([tool.category, tool.shape])
      const isSame = (own: MapShape) => JSON.stringify([own.category, own.shape]) === serialized
      const isDuplicate = this.services.objects.tools.all.records.value?.some(isSame) ?? false
      this.openTool(tool, { ownerId, isDuplicate })
    }
  }

  /**
   * Handles a tap on the map, for example by placing a marker there. Returns false if the tap has no meaning for what
   * the user is doing.
   */
  tap(point: LocationCoordinates): boolean {
    const state = this.#state.value
    if (state.kind === 'placing' || (state.kind === 'markerForm' && state.isMoving)) this.placeMarker('map', point)
    else if (state.kind === 'markerForm') state.form.moveTo(point)
    else return state.kind === 'toolForm' || state.kind === 'walking'
    return true
  }

  /**
   * Closes the open form or drawing. Unsaved input stays stored on the phone, so that users who were signed out can
   * continue later.
   */
  dispose(): void {
    this.#disposables.dispose()
    this.#set(initialState)
  }

  #openMarkerForm(
    marker: MarkerModel | undefined,
    source?: MarkerPlacementMethod,
    place?: LocationCoordinates,
    stored?: UnsavedMarker,
  ): MarkerFormBloc {
    const storeNow = () => this.#storeNow()
    const services = {
      cloud: this.services.cloud,
      markers: this.services.objects.markers,
      weather: this.services.weather,
      storeWork: storeNow,
    }
    const form = new MarkerFormBloc(services, marker, source, place)
    // Restore the marker's location before calling `#set`, which moves the map to the marker.
    if (stored) form.restore(stored)
    this.#set({ kind: 'markerForm', form, isMoving: false })
    return form
  }

  #openToolForm(source: UnsavedMapShape['source'], stored?: UnsavedMapShape): void {
    const form: MapShapeFormBloc = new MapShapeFormBloc(this.services.objects.tools, source, stored, async () => {
      // Deletes the saved path from the recorder. Otherwise, the user could save it a second time.
      if (form.isSaved && form.isWalk && !form.savedTool) await this.walk.clear()
      await this.#storeNow()
    })
    this.#set({ kind: 'toolForm', form })
  }

  /** Restores unsaved work of a previous session, unless the user has already started something new. */
  async #restore(): Promise<void> {
    const [stored] = await Promise.all([this.services.workStore.load(), this.walk.restored])
    if (this.#disposables.isClosed) return
    if (!this.isBusy) {
      const { selectedId } = this.services.map.state.value
      if (stored) this.#continueWork(stored)
      else if (this.walk.state.value.status === 'paused') this.#set({ kind: 'walking' })
      // If the user has opened a device card in the meantime, the card stays in front of the restored form or
      // drawing.
      if (selectedId !== undefined) this.services.map.select(selectedId)
    }
    const storing = this.#state.pipe(
      switchMap(state => this.#changesOf(state)),
      mapTo(() => this.#unsaved),
      // When the user finishes or discards an object, delete its stored copy without delay. If the app was closed
      // before that, the next start would restore the object by mistake.
      debounce(work => timer(work ? storeDebounceMs : 0)),
      concatMap(work => this.services.workStore.save(work)),
    )
    this.#disposables.add(storing.subscribe())
  }

  #continueWork(stored: UnsavedMapObject): void {
    if (stored.kind === 'marker') this.#openMarkerForm(stored.former, stored.source, undefined, stored)
    else if (stored.kind === 'tool') this.#openToolForm(stored.source, stored)
    else {
      this.#drawn.next(stored)
      this.#set({ kind: 'drawing', drawing: stored.drawing })
    }
  }

  /**
   * Stores the unsaved work on the phone without delay. Called before and after each request that saves an object. If
   * the app is closed during the request, the next save can then check whether the server has saved the object. Stops
   * waiting after a while if the phone's database doesn't respond.
   */
  async #storeNow(): Promise<void> {
    if (!this.#disposables.isClosed)
      await waitForResultOrTimeout(this.services.workStore.save(this.#unsaved), storeTimeoutMs)
  }

  /**
   * The user's unsaved changes, which have to be stored on the phone. They don't include a recorded path, because
   * `WalkRecorder` stores it.
   */
  get #unsaved(): UnsavedMapObject | undefined {
    const state = this.#state.value
    if (state.kind === 'markerForm' && state.form.hasChanges) return { kind: 'marker', ...state.form.unsaved }
    if (state.kind === 'toolForm' && state.form.hasChanges) return { kind: 'tool', ...state.form.unsaved }
    if (state.kind !== 'drawing') return undefined
    const { value } = this.#drawn
    return value.points.length > 0 ? { kind: 'drawing', drawing: state.drawing, ...value } : undefined
  }

  #changesOf(state: MapObjectEditorState): Observable<unknown> {
    if (state.kind === 'markerForm') return state.form.state.pipe()
    if (state.kind === 'toolForm') return state.form.draft.pipe()
    return state.kind === 'drawing' ? this.#drawn : of(undefined)
  }

  #set(state: MapObjectEditorState): void {
    const previous = this.#state.value
    if ('form' in previous && !('form' in state && state.form === previous.form)) {
      previous.form.dispose()
      // The server may have saved the object although the app got no clear response. Reloads the lists to find out.
      if (previous.form.mayBeSaved && !this.#disposables.isClosed) void this.services.objects.request.reload()
    }
    const mode = modes[state.kind]
    // In compass mode, the map turns and stays at the user. They can open an object that they see there, but to see or
    // choose another place, they need a map that can be moved.
    const isVisibleObject = mode === viewingMode && !('shared' in state && state.shared)
    if (mode && !isVisibleObject && this.services.map.state.value.compass === 'compass')
      this.services.map.endCompassMode()
    this.#state.next(state)
    const currentMode = this.services.map.state.value.mode
    const isOwnMode = currentMode === viewingMode || currentMode === editingMode || currentMode === drawingMode
    if (mode !== currentMode && (mode || isOwnMode)) this.services.map.setMode(mode)
  }

  /** Adds the details to the object that was just opened. They load when its sheet watches them. */
  async #addDetails<T extends MarkerModel | MapShape>(opened: T, store: MapObjectStore<T>): Promise<void> {
    let object = opened
    const update = (change: Partial<Opened<T>>) => {
      const state = this.#state.value
      if ('object' in state && state.object === object)
        this.#state.next({ ...state, ...change } as MapObjectEditorState)
    }
    const initial = await store.loadStored(object.markerId)
    const load = async () => {
      try {
        return await store.load(object.markerId)
      } catch (error) {
        AppLogger.d(`MapMarkerBloc: error fetching details: ${error}`)
        if (!AppFailure.from(error).isNotFound) throw error
        // Another phone has changed or deleted the object.
        const newerVersion = await store.findNewerVersion(object).catch(() => undefined)
        void this.services.objects.request.reload()
        if (!newerVersion || newerVersion.markerId === object.markerId) throw error
        update({ object: newerVersion })
        object = newerVersion
        return newerVersion
      }
    }
    update({ details: new ServerData(load, { initial }) })
  }
}

/** The details of a shared object, which is already complete. */
const toServerData = <T>(object: T) => new ServerData(async () => object, { initial: object })

const isAtSamePlace = (own: MarkerModel, other: MarkerModel): boolean =>
  own.latitude === other.latitude && own.longitude === other.longitude && own.category === other.category
