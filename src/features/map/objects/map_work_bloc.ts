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
import { Disposables } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { inHome } from '../../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../../kernel/state'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import type { MapToolModel } from '../../../models/map_objects/map_tool_model'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import { withPatience } from '../../../utils/with_patience'
import { CameraMapBloc } from '../camera_map_bloc'
import type { MapMode } from '../map_part'
import { WeatherUseCase } from '../weather/data/weather_use_case'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import type { ObjectStore } from './data/object_store'
import { WalkRecorder } from './data/walk_recorder'
import { isMovedOn, type KeptMarker, MarkerFormBloc, type PlaceSource } from './marker_form_bloc'
import { SoilsBloc } from './soils_bloc'
import { type DrawingKind, type DrawnTool, type KeptTool, ToolFormBloc } from './tool_form_bloc'
import { type KeptDrawing, type KeptWork, WorkKeeper } from './work_keeper'

/** An object of another user, which the user may take over. */
export interface Shared {
  readonly ownerId: number
  /** The user has the very same already: the copy needs another place. */
  readonly isDouble: boolean
}

interface Opened<T> {
  /** As the list has it. */
  readonly object: T
  readonly details: Loadable<T>
  readonly shared?: Shared | undefined
}

/** What the user does with the things on the map. One at a time. */
export type MapWork =
  | { readonly kind: 'none' }
  | ({ readonly kind: 'marker' } & Opened<MarkerModel>)
  | ({ readonly kind: 'tool'; readonly soils?: SoilsBloc | undefined } & Opened<MapToolModel>)
  /** A new marker: the user says where. */
  | { readonly kind: 'placing' }
  | { readonly kind: 'markerForm'; readonly form: MarkerFormBloc; readonly isMoving: boolean }
  | { readonly kind: 'drawing'; readonly drawing: DrawingKind }
  | { readonly kind: 'walking' }
  | { readonly kind: 'toolForm'; readonly form: ToolFormBloc }
  /** The copy of another user's object is carried to its own place. */
  | { readonly kind: 'copying'; readonly of: SharedObject }

export type SharedObject = { readonly ownerId: number } & (
  | { readonly marker: MarkerModel; readonly tool?: never }
  | { readonly tool: MapToolModel; readonly marker?: never }
)

const nothing: MapWork = { kind: 'none' }

type Drawn = Pick<KeptDrawing, 'points' | 'isClosed'>
const nothingDrawn: Drawn = { points: [], isClosed: false }

/** After so long a pause in typing. */
const keepingMs = 300
const storePatienceMs = 2000

/** `MapObjects` shows what belongs to the work itself. */
const alone = { Content: () => null, isAlone: true }
/** A sheet that tells of something closes with the next tap. What the user is making stays until they say so. */
const telling: MapMode = alone
const making: MapMode = { ...alone, waits: true }
const drawing: MapMode = { ...making, hasCenterTarget: true }

const modes: Readonly<Record<MapWork['kind'], MapMode | undefined>> = {
  none: undefined,
  marker: telling,
  tool: telling,
  placing: making,
  markerForm: making,
  toolForm: making,
  walking: making,
  drawing,
  copying: drawing,
}

/** Lives with the home: the map's page closes whenever another tab shows, and nothing half done may be lost with it. */
export class MapWorkBloc {
  static readonly provided = inHome(
    get =>
      new MapWorkBloc(
        get(CameraMapBloc),
        get(MapObjectsUseCase),
        get(WalkRecorder),
        get(CloudProvider),
        get(WeatherUseCase),
        get(WorkKeeper),
      ),
  )

  readonly #work = new BehaviorSubject(nothing)
  readonly work: Value<MapWork> = this.#work
  readonly #drawn = new BehaviorSubject(nothingDrawn)
  /** What is drawn already, for when the map opens anew. */
  readonly drawn: Value<Drawn> = this.#drawn
  /** Ends when what was left of an earlier run is there again. */
  readonly restored: Promise<void>
  readonly #opened = new Disposables()

  constructor(
    private readonly map: CameraMapBloc,
    private readonly objects: Pick<MapObjectsUseCase, 'markers' | 'tools' | 'reload'>,
    readonly walk: WalkRecorder,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly weather: Pick<WeatherUseCase, 'getConditions'>,
    private readonly keeper: Pick<WorkKeeper, 'load' | 'keep'>,
  ) {
    const mode = map.state.pipe(
      mapTo(({ mode }) => mode),
      distinctUntilChanged(),
    )
    this.#opened.add(mode.subscribe(mode => this.#isBrief && mode !== telling && this.close()))
    this.restored = this.#restore()
  }

  /** Only tells of something. */
  get #isBrief(): boolean {
    return modes[this.#work.value.kind] === telling
  }

  /** Who is in the middle of something is asked first. */
  get isBusy(): boolean {
    return this.#work.value.kind !== 'none' && !this.#isBrief
  }

  /** A walk goes on until it is saved or thrown away, whatever else the user has looked at. */
  close(): void {
    this.#set(this.walk.state.value.status === 'none' ? nothing : { kind: 'walking' })
  }

  startMarker(): void {
    this.#set({ kind: 'placing' })
  }

  /** Places a new marker, or the one that is being moved. Without a place the form asks for its coordinates. */
  placeMarker(source: PlaceSource, place?: LocationCoordinates): void {
    const work = this.#work.value
    if (work.kind === 'markerForm') {
      work.form.moveTo(place, source)
      this.#set({ ...work, isMoving: false })
    } else this.#openForm(undefined, source, place)
  }

  editMarker(marker: MarkerModel, newPhotos: readonly File[] = []): void {
    this.#openForm(marker).addPhotos(newPhotos)
  }

  moveMarker(): void {
    const work = this.#work.value
    if (work.kind === 'markerForm') this.#set({ ...work, isMoving: !work.isMoving })
  }

  openMarker(marker: MarkerModel, shared?: Shared): void {
    this.#set({ kind: 'marker', object: marker, details: shared ? ready(marker) : loading(), shared })
    if (!shared) void this.#load('marker', this.objects.markers, marker)
  }

  openTool(tool: MapToolModel, shared?: Shared): void {
    this.#set({ kind: 'tool', object: tool, details: shared ? ready(tool) : loading(), shared })
    if (!shared) void this.#load('tool', this.objects.tools, tool)
  }

  /** The grounds within the open area. */
  openSoils(): void {
    const work = this.#work.value
    if (work.kind !== 'tool') return
    this.#set({ ...work, soils: new SoilsBloc(this.cloud, this.objects.tools, work.object.markerId) })
  }

  closeSoils(): void {
    const work = this.#work.value
    if (work.kind === 'tool') this.#set({ ...work, soils: undefined })
  }

  reloadDetails(): void {
    const work = this.#work.value
    if (work.kind === 'marker') void this.#load('marker', this.objects.markers, work.object)
    if (work.kind === 'tool') void this.#load('tool', this.objects.tools, work.object)
  }

  draw(drawing: DrawingKind): void {
    this.#drawn.next(nothingDrawn)
    this.#set({ kind: 'drawing', drawing })
  }

  keepDrawn({ points, isClosed }: Drawn): void {
    const { value } = this.#drawn
    if (points !== value.points || isClosed !== value.isClosed) this.#drawn.next({ points, isClosed })
  }

  startWalk(): void {
    this.#set({ kind: 'walking' })
  }

  /** What was drawn or walked gets its name. */
  nameTool(from: DrawnTool): void {
    this.#openToolForm(from)
  }

  editTool(tool: MapToolModel): void {
    this.#openToolForm(tool)
  }

  carryCopy(of: SharedObject): void {
    this.#set({ kind: 'copying', of })
  }

  /** Somebody else's object, which a link has brought. */
  openShared(shared: SharedObject): void {
    const { ownerId, marker, tool } = shared
    if (marker) {
      const isDouble = this.objects.markers.all.records.value?.some(own => isAtSamePlace(own, marker)) ?? false
      this.openMarker(marker, { ownerId, isDouble })
    } else {
      const written = JSON.stringify([tool.category, tool.shape])
      const isSame = (own: MapToolModel) => JSON.stringify([own.category, own.shape]) === written
      const isDouble = this.objects.tools.all.records.value?.some(isSame) ?? false
      this.openTool(tool, { ownerId, isDouble })
    }
  }

  /** A tap on the map while something is being made. Says whether it was meant for that. */
  tap(point: LocationCoordinates): boolean {
    const work = this.#work.value
    if (work.kind === 'placing' || (work.kind === 'markerForm' && work.isMoving)) this.placeMarker('map', point)
    else if (work.kind === 'markerForm') work.form.moveTo(point)
    else return work.kind === 'toolForm' || work.kind === 'walking'
    return true
  }

  /** What is kept stays: the user may only have been signed out. */
  dispose(): void {
    this.#opened.dispose()
    this.#set(nothing)
  }

  #openForm(
    marker: MarkerModel | undefined,
    source?: PlaceSource,
    place?: LocationCoordinates,
    kept?: KeptMarker,
  ): MarkerFormBloc {
    const keep = () => this.#keepNow()
    const tools = { cloud: this.cloud, markers: this.objects.markers, weather: this.weather, keep }
    const form = new MarkerFormBloc(tools, marker, source, place)
    // Before the map goes there.
    if (kept) form.goOn(kept)
    this.#set({ kind: 'markerForm', form, isMoving: false })
    return form
  }

  #openToolForm(source: KeptTool['source'], kept?: KeptTool): void {
    const form: ToolFormBloc = new ToolFormBloc(this.objects.tools, source, kept, async () => {
      // Or the walk would wait to be saved again.
      if (form.isSaved && form.isWalk && !form.former) await this.walk.forget()
      await this.#keepNow()
    })
    this.#set({ kind: 'toolForm', form })
  }

  /** Who has begun something new meanwhile goes on with that. */
  async #restore(): Promise<void> {
    const [kept] = await Promise.all([this.keeper.load(), this.walk.restored])
    if (this.#opened.isClosed) return
    if (!this.isBusy) {
      const { selectedId } = this.map.state.value
      if (kept) this.#goOn(kept)
      else if (this.walk.state.value.status === 'paused') this.#set({ kind: 'walking' })
      // The card of a device that the user has opened meanwhile stays. The work waits behind it.
      if (selectedId !== undefined) this.map.select(selectedId)
    }
    const keeping = this.#work.pipe(
      switchMap(work => this.#changesOf(work)),
      mapTo(() => this.#unsaved),
      // What is done goes at once, or it would be there again if the app was closed now.
      debounce(work => timer(work ? keepingMs : 0)),
      concatMap(work => this.keeper.keep(work)),
    )
    this.#opened.add(keeping.subscribe())
  }

  #goOn(kept: KeptWork): void {
    if (kept.kind === 'marker') this.#openForm(kept.former, kept.source, undefined, kept)
    else if (kept.kind === 'tool') this.#openToolForm(kept.source, kept)
    else {
      this.#drawn.next(kept)
      this.#set({ kind: 'drawing', drawing: kept.drawing })
    }
  }

  /**
   * What is sent is written down before, and cleared before it counts as saved: wherever the app is closed in between, the
   * next save finds out what has become of it. A database that doesn't answer holds nobody up.
   */
  async #keepNow(): Promise<void> {
    if (!this.#opened.isClosed) await withPatience(this.keeper.keep(this.#unsaved), storePatienceMs)
  }

  /** Whatever the user would be asked about before it is thrown away. A walk keeps itself. */
  get #unsaved(): KeptWork | undefined {
    const work = this.#work.value
    if (work.kind === 'markerForm' && work.form.hasChanges) return { kind: 'marker', ...work.form.kept }
    if (work.kind === 'toolForm' && work.form.hasChanges) return { kind: 'tool', ...work.form.kept }
    if (work.kind !== 'drawing') return undefined
    const { value } = this.#drawn
    return value.points.length > 0 ? { kind: 'drawing', drawing: work.drawing, ...value } : undefined
  }

  #changesOf(work: MapWork): Observable<unknown> {
    if (work.kind === 'markerForm') return work.form.state.pipe()
    if (work.kind === 'toolForm') return work.form.draft.pipe()
    return work.kind === 'drawing' ? this.#drawn : of(undefined)
  }

  #set(work: MapWork): void {
    const former = this.#work.value
    if ('form' in former && !('form' in work && work.form === former.form)) {
      former.form.dispose()
      // A save had no clear result: only the server can tell whether the object is there.
      if (former.form.mayBeSaved && !this.#opened.isClosed) this.objects.reload()
    }
    this.#work.next(work)
    const mode = modes[work.kind]
    const present = this.map.state.value.mode
    const isOurs = present === telling || present === making || present === drawing
    if (mode !== present && (mode || isOurs)) this.map.setMode(mode)
  }

  /** What the phone knows shows at once. */
  async #load<T extends MarkerModel | MapToolModel>(kind: 'marker' | 'tool', store: ObjectStore<T>, object: T) {
    const { markerId } = object
    const show = (details: (former: Loadable<T>) => Loadable<T>, now = object) => {
      const work = this.#work.value
      if (work.kind !== kind || work.object.markerId !== markerId || work.shared) return
      this.#work.next({ ...work, object: now, details: details(work.details as unknown as Loadable<T>) } as MapWork)
    }
    show(loading)
    const known = await store.known(markerId)
    if (known) show(({ data, ...rest }) => ({ ...rest, data: data ?? known }) as Loadable<T>)
    try {
      const details = await store.load(markerId)
      show(() => ready(details))
    } catch (error) {
      AppLogger.d(`MapMarkerBloc: error fetching ${kind} details: ${error}`)
      const failure = AppFailure.from(error)
      const heir = isMovedOn(failure) ? await store.follow(object).catch(() => undefined) : undefined
      if (heir && heir.markerId !== markerId) show(() => ready(heir), heir)
      else show(former => failed(failure, former))
      // Another phone has changed or deleted it: what the map shows is old.
      if (isMovedOn(failure)) this.objects.reload()
    }
  }
}

const isAtSamePlace = (own: MarkerModel, other: MarkerModel): boolean =>
  own.latitude === other.latitude && own.longitude === other.longitude && own.category === other.category
