/*
 * Checks `CameraMapBloc` through its methods and `state`: following the user, the race between a
 * search and an opened card, the devices it lists, and compass mode. `openMap` builds a fresh bloc
 * on stubs for each test. The last cases drive such a bloc through a real `MapObjectEditorBloc`.
 */
import { BehaviorSubject } from 'rxjs'
import { expect, it } from 'vitest'
import { OptimisticList } from '../../kernel/optimistic_list'
import type { MarkerModel } from '../../models/map_objects/marker_model'
import type { PhoneLocation } from '../../platform/phone_location_sensor'
import { CameraMapBloc } from './camera_map_bloc'
import { MapObjectEditorBloc } from './objects/map_object_editor_bloc'

const rough = { lat: 46.1, lon: -89.64, accuracy: 1400 }
const exact = { lat: 46.092, lon: -89.64, accuracy: 5 }

/**
 * `location` is what a search finds, `shown` what the location service currently holds. `locate()`
 * judges by the first whether the position is rough but returns the second, so different values
 * act out a lost GPS signal.
 */
function openMap(location: PhoneLocation = exact, devices: readonly { readonly id: string }[] = [], shown = location) {
  const list = () => new OptimisticList<{ readonly id: string }>(({ id }) => id)
  const cameras = list()
  cameras.setCached(devices)
  return new CameraMapBloc(
    { cameras, groups: list() } as never,
    { getCurrentLocation: async () => location, location: { value: shown } } as never,
    { of: () => new BehaviorSubject('list') } as never,
  )
}

it('moves from a rough position to the exact one, unless the user has moved the map meanwhile', async () => {
  const map = openMap(rough)
  await map.locate()
  // The rough position is no correction. The exact one is, and it uses up the correction, so a
  // further move by 0.001° of latitude is ignored.
  expect([rough, exact, { ...exact, lat: 46.093 }].map(position => map.followsUserTo(position))).toEqual([
    false,
    true,
    false,
  ])
  map.onMapMoved({ center: exact, zoom: 15, bearing: 0 })
  expect(map.state.value.compass).toBe('currentLocation')
  await map.locate()
  // Moving away from the user sets `compass` to `none`, so even the correction still pending from
  // the second rough search must not move the map back.
  map.onMapMoved({ center: { lat: 46, lon: -89 }, zoom: 15, bearing: 0 })
  expect(map.followsUserTo(exact)).toBe(false)
  map.dispose()
})

it('moves to the user when the GPS signal is back, although the map shows their last exact position', async () => {
  const map = openMap(rough, [], exact)
  expect(await map.locate()).toEqual(exact)
  // When the user returns to the map's tab, the map receives the last known position again.
  expect(map.followsUserTo(exact)).toBe(false)
  // The call before passed the very object that `locate()` had stored. Positions are compared by
  // identity there, so the correction stayed pending. This copy is a new object and counts as a
  // new exact position.
  expect(map.followsUserTo({ ...exact, lat: 46.1 })).toBe(true)
  map.dispose()
})

it('stops looking for the user when a device’s card opens, but not when a tool opens', async () => {
  const map = openMap(exact, [{ id: 'own' }])
  // Not awaited: the card has to open before the location's promise can deliver, so that `ended`
  // comes first.
  const search = map.locate()
  map.setMode({ Content: () => null })
  expect(map.state.value.isLocating).toBe(true)
  map.select('own')
  expect(map.state.value.isLocating).toBe(false)
  expect(await search).toBe('ended')
  expect(map.state.value).toMatchObject({ selectedId: 'own', compass: 'none' })
  expect(await map.locate()).toEqual(exact)
  expect(map.state.value).toMatchObject({ selectedId: undefined, compass: 'currentLocation' })
  map.dispose()
})

it('hides where a device is from people with “Can view”', () => {
  const devices = [
    { id: 'own' },
    { id: 'edited', isForeign: true, accessRights: 'fullRights' },
    { id: 'viewed', isForeign: true, accessRights: 'viewOnly' },
  ]
  const map = openMap(exact, devices)
  expect(map.state.value.cameras.map(({ id }) => id)).toEqual(['own', 'edited'])
  map.dispose()
})

const marker = { markerId: 'Stands_1', latitude: 46, longitude: -89, category: 'Stands_GroundBlind' } as MarkerModel

it.each([
  ['continues while the user looks at a marker', 'compass', editor => editor.openMarker(marker)],
  [
    'ends for a marker that another user shares',
    'currentLocation',
    editor => editor.openShared({ ownerId: 1, marker }),
  ],
  ['ends before the user places a marker', 'currentLocation', editor => editor.startMarker()],
  ['ends before the user edits a marker', 'currentLocation', editor => editor.editMarker(marker)],
] satisfies [string, string, (editor: MapObjectEditorBloc) => void][])('compass mode %s', (_, expected, start) => {
  const map = openMap()
  const store = { loadStored: async () => undefined, load: async () => marker, all: { records: { value: [] } } }
  const editor = new MapObjectEditorBloc({
    map,
    objects: { markers: store, tools: store, reload: () => {} },
    walk: { restored: Promise.resolve(), state: new BehaviorSubject({ status: 'none' }) },
    cloud: {},
    weather: {},
    workStore: { load: async () => undefined, save: async () => {} },
  } as never)
  map.startCompassMode()
  // Not awaited, so the editor has to change `compass` within the call itself.
  start(editor)
  expect(map.state.value.compass).toBe(expected)
  editor.dispose()
  map.dispose()
})
