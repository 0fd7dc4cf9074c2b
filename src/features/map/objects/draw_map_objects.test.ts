import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLoadedState } from '../../../kernel/state'
import { PolygonFactory } from '../../../map_sdk/drawing/polygon_factory'
import type { PolygonModel } from '../../../map_sdk/drawing/shape_models'
import type { MapController } from '../../../map_sdk/map_controller'
import { drawMapObjects } from './draw_map_objects'
import type { MapObjectEditorState } from './map_object_editor_bloc'
import { MarkerFormBloc } from './marker_form_bloc'

const place = { lat: 46.09, lon: -89.64 }
const marker = { markerId: 'Stands_1', latitude: place.lat, longitude: place.lon, category: 'Stands_GroundBlind' }
const boundary = {
  markerId: 'MapTools_1',
  category: 'MapTools_Area_Boundary',
  shape: [[-0.05, 0.05].map(off => ({ lat: place.lat + off, lon: place.lon }))],
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Returns a fake map that only records how it is moved. */
function openMap(zoom = 13) {
  const moveCamera = vi.fn()
  const cameraState = new BehaviorSubject({ center: place, zoom, bearing: 0 })
  const moveToShow = (places: (typeof place)[], _: number, bottomPadding: number) => {
    const lats = places.map(({ lat }) => lat)
    const [south, north] = [Math.min(...lats), Math.max(...lats)]
    return {
      point: { ...place, lat: (south + north) / 2 },
      zoom: Math.min(20, 7 - Math.log2(north - south)),
      bottomPadding,
    }
  }
  const moveTemporarily = (_: string, move: object) => moveCamera(move)
  const size = { width: 390, height: 800 }
  const view = {
    size,
    cameraState,
    moveToShow,
    moveTemporarily,
    moveCamera,
    keepView: () => {},
    moveBack: () => false,
    pointAt: () => place,
  }
  const state = new BehaviorSubject<MapObjectEditorState>({ kind: 'none' })
  const list = { list: { records: new BehaviorSubject([]) } }
  const tools = { list: { records: new BehaviorSubject([boundary]) } }
  const setPolygons = vi.fn()
  const map = {
    view,
    getFeature: (factory: unknown) => (factory === PolygonFactory ? { setPolygons } : undefined),
  } as unknown as MapController
  const cameraMap = new BehaviorSubject<object>({ cameras: [] })
  const select = (selectedId: string | undefined) => cameraMap.next({ cameras: [], selectedId })
  const disposables = drawMapObjects(map, {
    editor: {
      state,
      isBusy: true,
      tap: () => false,
      walk: { state: new BehaviorSubject({ status: 'none', points: [] }) },
    },
    objects: { markers: list, tools },
    bloc: { state: cameraMap, select },
    heatMap: { state: new BehaviorSubject({ isOn: false }) },
  } as unknown as Parameters<typeof drawMapObjects>[1])
  const start = (now: object) => state.next(now as MapObjectEditorState)
  const lastMove = () => moveCamera.mock.lastCall?.[0]
  const areas = () => setPolygons.mock.lastCall?.[0].map(({ id, fillColor }: PolygonModel) => [id, fillColor])
  return { map, select, start, lastMove, areas, disposables }
}

it.each([
  ['a marker', 13, { kind: 'marker', object: marker }, 13],
  ['a marker, zooming in if it is too small to be seen', 7, { kind: 'marker', object: marker }, 15],
  ['a large area, zooming in from too far away', 7, { kind: 'tool', object: boundary }, 10.32],
  ['a large area as a whole', 13, { kind: 'tool', object: boundary }, 10.32],
])('shows %s above its sheet', (_, zoom, opened, expectedZoom) => {
  const { start, lastMove, disposables } = openMap(zoom)
  start({ ...opened, details: createLoadedState(opened.object) })
  expect(lastMove()).toMatchObject({ bottomPadding: 520 })
  expect(lastMove().point.lat).toBeCloseTo(place.lat)
  expect(lastMove().zoom).toBeCloseTo(expectedZoom)
  disposables.dispose()
})

it('shows the place of typed coordinates above the form', () => {
  const { start, lastMove, disposables } = openMap(13)
  const form = new MarkerFormBloc({} as ConstructorParameters<typeof MarkerFormBloc>[0], undefined, 'coordinate')
  start({ kind: 'markerForm', form, isMoving: false })
  form.change({ lat: '46.09', lon: '-89.64' })
  vi.advanceTimersByTime(500)
  expect(lastMove()).toMatchObject({ point: place, bottomPadding: 520 })
  // The form has unsaved changes, so the user would be asked before it closes.
  expect(form.hasChanges).toBe(true)
  form.dispose()
  disposables.dispose()
})

it('makes an area more transparent than its soils, and only shows the chosen soil', () => {
  const { start, areas, disposables } = openMap()
  const soils = [1, 2].map(orderNumber => ({ orderNumber, color: 'ff00ff00', wkt: boundary.shape }))
  const state = new BehaviorSubject<object>({ soils: createLoadedState({ soils }) })
  start({ kind: 'tool', object: boundary, details: createLoadedState(boundary), soils: { state } })
  expect(areas()).toEqual([
    ['MapTools_1', '#eb38434d'],
    ['soil_1', '#00ff0080'],
    ['soil_2', '#00ff0080'],
  ])
  state.next({ soils: createLoadedState({ soils }), chosen: soils[1] })
  expect(areas()).toEqual([
    ['MapTools_1', '#eb384300'],
    ['soil_2', '#00ff0080'],
  ])
  disposables.dispose()
})

it('only closes the card of a device with a tap on the map, and keeps the drawing behind it', () => {
  const { map, select, start, disposables } = openMap()
  start({ kind: 'drawing', drawing: 'area' })
  select('608_1')
  // The first tap is handled. The second one is left to the drawing.
  expect([map.onAnyTap?.(place), map.onAnyTap?.(place)]).toEqual([true, false])
  disposables.dispose()
})
