import {
  combineLatest,
  debounceTime,
  distinctUntilChanged,
  EMPTY,
  filter,
  map as mapTo,
  type Observable,
  of,
  pairwise,
  switchMap,
} from 'rxjs'
import { DisposableResources } from '../../../kernel/disposables'
import { type MapMarkerModel as MapMarker, MarkersFactory } from '../../../map_sdk/drawing/markers_factory'
import { PolygonFactory } from '../../../map_sdk/drawing/polygon_factory'
import { PolylineFactory } from '../../../map_sdk/drawing/polyline_factory'
import type { PolygonModel, PolylineModel } from '../../../map_sdk/drawing/shape_models'
import { containsPoint } from '../../../map_sdk/geometry/measurer'
import type { MapController } from '../../../map_sdk/map_controller'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { convertArgbToCssColor } from '../../../models/map_objects/argb_color'
import {
  getMapShapeCenter,
  getMapShapeColors,
  getMapShapeKind,
  type MapShape,
  type MapShapePoints,
  type SoilDataModel,
} from '../../../models/map_objects/map_shape'
import { getMarkerCoordinates, type MarkerModel } from '../../../models/map_objects/marker_model'
import { parseMarkerKind } from '../../../models/map_objects/marker_types'
import { type CameraMapBloc, canUseMapObjects } from '../camera_map_bloc'
import type { HeatMapBloc } from '../heat_map_bloc'
import { removeMapBottomPadding } from '../map_and_page_state_synchronizer'
import type { MapObjectsUseCase } from './data/map_objects_use_case'
import type { MapObjectEditorBloc, MapObjectEditorState } from './map_object_editor_bloc'
import { parseMarkerDraftCoordinates } from './marker_draft'
import type { MarkerFormBloc } from './marker_form_bloc'
import { createMarkerPinIcon } from './marker_pin'
import { createMapAreaFromSoilData } from './soils_bloc'

/** ID of an object on the map that isn't saved yet. */
const draftId = 'preview'
const walkId = 'user_track'

/** Share of the map's height that a sheet covers when it opens. */
const sheetShare = 0.65
const walkZoom = 17.7
/** Zoom level at which a whole piece of land is visible. */
const propertyZoom = 15
/** Below this zoom, markers, lines and areas are hard to find. So the map zooms in when one of them is opened. */
const minObjectZoom = 11
const typingDebounceMs = 500
/** Minimum space between a shape and the map's edges when the map moves to show the shape. */
const shapePaddingPx = 32
const sheetReason = 'sheet of an object'
const walkReason = 'walk'

interface Drafts {
  readonly markers: readonly MapMarker[]
  /** ID of a listed object that isn't drawn, because its edited version is drawn instead. */
  readonly hiddenId?: string | undefined
  readonly tools: readonly MapShape[]
  readonly walk: readonly LocationCoordinates[]
}

const noDrafts: Drafts = { markers: [], tools: [], walk: [] }

interface Sources {
  readonly editor: MapObjectEditorBloc
  readonly objects: MapObjectsUseCase
  readonly bloc: CameraMapBloc
  readonly heatMap: HeatMapBloc
  /** Called when the user has placed a marker by tapping the map. */
  readonly onPlaced: (form: MarkerFormBloc) => void
  readonly onMarkerOpened: (marker: MarkerModel) => void
  readonly onLineOpened: (line: MapShape) => void
}

/**
 * Draws the user's markers, lines and areas on a map, including the one that is being edited, and handles taps on them.
 * Also moves the map to what the user opens.
 */
export function drawMapObjects(map: MapController, sources: Sources): DisposableResources {
  const { editor, objects, bloc, heatMap } = sources
  const disposables = new DisposableResources()
  const [pins, lines, areas] = [
    map.getFeature(MarkersFactory),
    map.getFeature(PolylineFactory),
    map.getFeature(PolygonFactory),
  ]
  const isShown = combineLatest([bloc.state.pipe(), heatMap.state.pipe()]).pipe(
    mapTo(([{ cameras }, { data }]) => canUseMapObjects(cameras) && data === undefined),
    distinctUntilChanged(),
  )
  const currentDrafts = editor.state.pipe(switchMap(draftsOf(editor)))

  disposables.add(
    combineLatest([objects.markers.list.records.pipe(), currentDrafts, isShown]).subscribe(
      ([markers = [], { markers: drafts, hiddenId }, isShown]) => {
        const listed = isShown ? markers.filter(({ markerId }) => markerId !== hiddenId) : []
        pins?.setMarkers([...listed.map(toMapMarker), ...drafts])
      },
    ),
  )
  disposables.add(
    combineLatest([objects.tools.list.records.pipe(), currentDrafts, isShown]).subscribe(
      ([tools = [], { tools: drafts, hiddenId, walk }, isShown]) => {
        const listed = isShown ? tools.filter(({ markerId }) => markerId !== hiddenId) : []
        const all = [...listed, ...drafts]
        lines?.setLines([...all.filter(tool => getMapShapeKind(tool) === 'line').map(toLine), ...toPathLines(walk)])
        areas?.setPolygons(all.filter(tool => getMapShapeKind(tool) === 'area').flatMap(toAreas))
      },
    ),
  )

  // Turns off the heat map when the user starts editing, because it hides the markers.
  disposables.add(
    editor.state.subscribe(({ kind }) => {
      if (kind !== 'none' && heatMap.state.value.isOn) heatMap.toggle()
    }),
  )
  // After the user has moved a marker, the map stays at the marker's new location instead of returning to the previous
  // view.
  disposables.add(
    editor.state.pipe(pairwise()).subscribe(([previous, now]) => {
      if (previous.kind === 'markerForm' && now.kind !== 'markerForm' && previous.form.hasMoved)
        map.view.keepView(sheetReason)
    }),
  )
  disposables.add(
    editor.state
      .pipe(
        mapTo(viewOf),
        distinctUntilChanged((a, b) => a.key === b.key),
        // Ignore the first state if no sheet covers the map. The map then stays where the user left it.
        filter(({ isCovered }, index) => isCovered || index > 0),
      )
      .subscribe(({ places, isCovered, way = 'there and back' }) => {
        // In compass mode, the map stays at the user.
        if (bloc.state.value.compass === 'compass') return
        if (places.length > 0) return showAboveSheet(map.view, places, way)
        if (isCovered) return
        const isBack = way === 'there and back' && map.view.moveBack(sheetReason, { bottomPadding: 0 })
        if (!isBack) removeMapBottomPadding(map.view)
      }),
  )
  disposables.add(
    editor.state.pipe(switchMap(typedPlaces), debounceTime(typingDebounceMs)).subscribe(point => {
      if (point) showAboveSheet(map.view, [point], 'to another place')
    }),
  )
  disposables.add(
    editor.walk.state.subscribe(({ status, points }) => {
      const point = points.at(-1)
      if (status === 'none') map.view.moveBack(walkReason)
      if (status !== 'recording' || !point || editor.state.value.kind !== 'walking') return
      if (points.length === 1) map.view.moveTemporarily(walkReason, { point, zoom: walkZoom })
      else map.view.moveCamera({ point, isAnimated: true })
    }),
  )

  disposables.add(
    editor.state
      .pipe(switchMap(now => (now.kind === 'tool' && now.soils ? now.soils.state.pipe() : EMPTY)))
      .subscribe(
        ({ chosen }) => chosen && map.view.moveCamera({ point: getMapShapeCenter(chosen.wkt), isAnimated: true }),
      ),
  )

  map.onAnyTap = point => {
    // With a screen reader or keyboard, users can open a device's card in front of a drawing. The next tap only closes
    // the card: if it opened another object, the drawing would be lost.
    if (editor.isBusy && bloc.state.value.selectedId !== undefined) {
      bloc.select(undefined)
      return true
    }
    const previous = editor.state.value
    if (previous.kind === 'copying') map.view.moveCamera({ point, isAnimated: true })
    const isTaken = previous.kind === 'copying' || editor.tap(point)
    const now = editor.state.value
    if (now !== previous && now.kind === 'markerForm') sources.onPlaced(now.form)
    return isTaken
  }
  if (pins) {
    pins.onMarkerTap = ({ id }) => {
      const marker = objects.markers.list.find(id)
      if (!marker) return
      // If a device has the same location, the tap selects the device.
      const device = bloc.state.value.cameras.find(
        ({ lat, lon }) => lat === marker.latitude && lon === marker.longitude,
      )
      if (device) return bloc.select(device.id)
      editor.openMarker(marker)
      sources.onMarkerOpened(marker)
    }
  }
  const openTool = ({ id }: { readonly id: string }) => {
    const tool = objects.tools.list.find(id.split(partSeparator)[0] ?? id)
    if (!tool) return
    editor.openTool(tool)
    if (getMapShapeKind(tool) === 'line') sources.onLineOpened(tool)
  }
  if (lines) lines.onLineTap = openTool
  if (areas) areas.onPolygonTap = openTool
  return disposables
}

function showAboveSheet(view: MapController['view'], places: readonly LocationCoordinates[], way: MapMove): void {
  const staysThere = way !== 'there and back'
  const { zoom: currentZoom } = view.cameraState.value
  const fitted = view.moveToShow(places, shapePaddingPx, view.size.height * sheetShare)
  const closeUpZoom = Math.min(propertyZoom, fitted.zoom ?? propertyZoom)
  const isTooFar = currentZoom < Math.min(minObjectZoom, closeUpZoom)
  const maxZoom = places.length > 1 ? (fitted.zoom ?? currentZoom) : currentZoom
  const move = { ...fitted, zoom: isTooFar || way === 'to another land' ? closeUpZoom : Math.min(currentZoom, maxZoom) }
  if (staysThere) {
    view.keepView(sheetReason)
    view.moveCamera({ ...move, isAnimated: true })
  } else view.moveTemporarily(sheetReason, move)
}

/**
 * How the map moves when the user opens a marker, line or area, or moves a marker. With `there and back`, the map
 * returns to the previous view when the user closes the object. With the other values, the map stays at the new
 * place. `to another land` is for objects that another user has shared: the map also zooms in on them.
 */
type MapMove = 'there and back' | 'to another place' | 'to another land'

interface EditorView {
  readonly key: string
  /** Points that have to be visible. */
  readonly places: readonly LocationCoordinates[]
  /** Whether a sheet covers the lower part of the map. */
  readonly isCovered: boolean
  readonly way?: MapMove
}

/** Returns which part of the map has to be visible for what the user is doing, such as editing a marker. */
function viewOf(state: MapObjectEditorState): EditorView {
  if (state.kind === 'marker' || state.kind === 'tool') {
    const places = state.kind === 'tool' ? state.object.shape.flat() : [getMarkerCoordinates(state.object)]
    return {
      key: `${state.kind} ${state.object.markerId}`,
      places,
      isCovered: true,
      way: state.shared ? 'to another land' : 'there and back',
    }
  }
  if (state.kind === 'markerForm') {
    if (state.isMoving) return { key: 'moving', places: [], isCovered: false, way: 'to another place' }
    const place = parseMarkerDraftCoordinates(state.form.draft)
    const { source } = state.form
    const way = source === 'coordinate' || source === 'mylocation' ? 'to another place' : 'there and back'
    return { key: 'form', places: place ? [place] : [], isCovered: true, way }
  }
  if (state.kind === 'toolForm') return { key: 'form', places: state.form.shape.flat(), isCovered: true }
  return { key: 'map', places: [], isCovered: false }
}

/** Emits the coordinates that the user types in a marker's form, so that the map can move there. */
const typedPlaces = (state: MapObjectEditorState): Observable<LocationCoordinates | undefined> =>
  state.kind === 'markerForm' && state.form.source === 'coordinate'
    ? state.form.state.pipe(
        mapTo(({ draft }) => parseMarkerDraftCoordinates(draft)),
        distinctUntilChanged((a, b) => a?.lat === b?.lat && a?.lon === b?.lon),
      )
    : EMPTY

const draftsOf =
  ({ walk }: MapObjectEditorBloc) =>
  (state: MapObjectEditorState): Observable<Drafts> => {
    if (state.kind === 'marker' && state.shared) {
      return of({ ...noDrafts, markers: [{ ...toMapMarker(state.object), id: draftId }] })
    }
    if (state.kind === 'tool') {
      const tool = state.shared ? { ...state.object, markerId: draftId } : state.object
      if (!state.soils) return of({ ...noDrafts, tools: state.shared ? [tool] : [] })
      return state.soils.state.pipe(
        mapTo(({ soils, chosen }) => {
          // Make the area more transparent than usual, so that the soil types on top of it are easy to see.
          const area = { ...tool, fillOpacity: chosen ? 0 : 0.3 }
          const shown = chosen ? [chosen] : (soils.data?.soils ?? [])
          return { ...noDrafts, tools: [area, ...soilsOnMap(shown)], hiddenId: tool.markerId }
        }),
      )
    }
    if (state.kind === 'markerForm') {
      return state.form.state.pipe(
        mapTo(({ draft, savedMarker }) => {
          const place = parseMarkerDraftCoordinates(draft)
          const markers = place ? [{ id: draftId, ...place, icon: createMarkerPinIcon(draft), zIndex: 51 }] : []
          return { ...noDrafts, markers, hiddenId: savedMarker?.markerId }
        }),
        distinctUntilChanged(looksSame),
      )
    }
    if (state.kind === 'toolForm') {
      const { form } = state
      return form.draft.pipe(
        mapTo(() => ({
          ...noDrafts,
          tools: [{ ...form.tool, markerId: draftId }],
          hiddenId: form.savedTool?.markerId,
        })),
      )
    }
    if (state.kind === 'walking') return walk.state.pipe(mapTo(({ points }) => ({ ...noDrafts, walk: points })))
    return of(noDrafts)
  }

const soilsOnMap = (soils: readonly SoilDataModel[]): readonly MapShape[] =>
  soils.map(soil => ({ ...createMapAreaFromSoilData(soil), markerId: `soil_${soil.orderNumber}` }))

/**
 * Whether an edited marker still looks the same, so that it isn't redrawn when the user changes other fields of the
 * form.
 */
function looksSame({ markers: [one], hiddenId }: Drafts, { markers: [other], hiddenId: otherId }: Drafts): boolean {
  const isSameIcon = one?.icon.key === other?.icon.key
  return isSameIcon && one?.lat === other?.lat && one?.lon === other?.lon && hiddenId === otherId
}

const markerCache = new WeakMap<MarkerModel, MapMarker>()

/** Converts a marker for the map. The results are cached, since users can have thousands of markers. */
function toMapMarker(marker: MarkerModel): MapMarker {
  const cached = markerCache.get(marker)
  if (cached) return cached
  const { subtype } = parseMarkerKind(marker.category)
  const drawn = {
    id: marker.markerId,
    ...getMarkerCoordinates(marker),
    icon: createMarkerPinIcon({ ...marker, subtype }),
    zIndex: 51,
  }
  markerCache.set(marker, drawn)
  return drawn
}

const lineWidth = 4

const toLine = (tool: MapShape): PolylineModel => ({
  id: tool.markerId,
  points: tool.shape[0] ?? [],
  lineColor: convertArgbToCssColor(getMapShapeColors(tool).color),
  lineWidth,
})

/** Separates the ID of an area from the index of one of its polygons. */
const partSeparator = '#'

const areaCache = new WeakMap<MapShape, readonly PolygonModel[]>()

/**
 * Returns one polygon for each part of an area. An area with one type of soil can consist of several separate parts,
 * and each part can have holes.
 */
function toAreas(tool: MapShape): readonly PolygonModel[] {
  const cached = areaCache.get(tool)
  if (cached) return cached
  const { color, fillColor } = getMapShapeColors(tool)
  const isSoil = tool.mapToolCategory === 'soil'
  const areas = partsOf(tool.shape).map((points, part) => ({
    id: part === 0 ? tool.markerId : tool.markerId + partSeparator + part,
    points,
    lineColor: convertArgbToCssColor(color),
    lineWidth: isSoil ? lineWidth : 2,
    fillColor: convertArgbToCssColor(fillColor, tool.fillOpacity ?? 0.5),
    // Soils are drawn above the area that contains them.
    zIndex: isSoil ? 2 : 1,
  }))
  areaCache.set(tool, areas)
  return areas
}

function partsOf([outline, ...others]: MapShapePoints): readonly MapShapePoints[] {
  if (!outline) return []
  const holes = others.filter(([corner]) => corner && containsPoint([outline], corner))
  return [[outline, ...holes], ...partsOf(others.filter(ring => !holes.includes(ring)))]
}

const toPathLines = (points: readonly LocationCoordinates[]): readonly PolylineModel[] =>
  points.length < 2 ? [] : [{ id: walkId, points, lineColor: 'red', lineWidth: 2, lineType: 'dashed' }]
