import { BehaviorSubject } from 'rxjs'
import { expect, test, vi } from 'vitest'
import type { HeatMapAggregationModel } from '../../cloud/api_calls/heat_map_photo_counts'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { type AppliedGalleryFilter, FilterBloc } from '../../domain/gallery/filter_bloc'
import type { LocationUseCase } from '../../domain/location/location_use_case'
import { AppFailure } from '../../kernel/failure'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { initialForToday } from '../../models/gallery/heat_map_and_chart_filters'
import type { PreferenceStore } from '../../storage/preference_store'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { CameraMapBloc } from './camera_map_bloc'
import { HeatMapBloc } from './heat_map_bloc'
import { buildHeatMapData, type HeatMapDataModel } from './heat_map_data'
import { mapTexts } from './map_texts'

const cameraOf = (fields: Partial<AppCameraModel>) =>
  ({ id: '608_1', name: 'Creek', model: 608, ...fields }) as AppCameraModel
const creek = cameraOf({ rotateAngle: 120.4 })
const counted = (count: number): HeatMapAggregationModel[] => [
  { aggregation: 'direction', physicalDeviceIdentifier: '608_1', trackerInfos: [{ value: 'East', count }] },
]

test('gives a normal camera one cone in its direction, and a 360° camera six', () => {
  const around = cameraOf({ id: '502_1', model: 502 })
  const trackerInfos = ['North', 'NorthEast', 'SouthWest'].map((value, at) => ({ value, count: [8, 4, 2][at] ?? 0 }))
  const seen = [...counted(15), { aggregation: 'direction' as const, physicalDeviceIdentifier: '502_1', trackerInfos }]
  const [one, all, none] = buildHeatMapData([creek, around, cameraOf({ id: '608_2' })], seen)
  expect(one?.cones).toEqual([{ angle: 120, value: 15, ratio: 0.12, size: 0.384 }])
  expect(all?.cones.map(({ ratio }) => ratio)).toEqual([1, 0.54, 0.1, 0.1, 0.25, 0.1])
  expect(none).toMatchObject({ lat: 32, lon: -100, cones: [{ value: 0, size: 0 }] })
})

test('gives a camera with three detection zones a cone for each, relative to its direction', () => {
  const trackerInfos = [
    { value: 'West', count: 4 },
    { value: 'South', count: 2 },
  ]
  const wide = cameraOf({ id: '528_1', model: 528, rotateAngle: 90 })
  const [data] = buildHeatMapData(
    [wide],
    [{ aggregation: 'direction', physicalDeviceIdentifier: '528_1', trackerInfos }],
  )
  expect(data?.cones.map(({ angle, value }) => [angle, value])).toEqual([
    [30, 0],
    [90, 4],
    [150, 2],
  ])
})

function heatMap(records = [creek, cameraOf({ id: '608_9', isForeign: true })]) {
  const requests: { resolve: (counts: unknown) => void; reject: (error: unknown) => void }[] = []
  const send = vi.fn(() => new Promise((resolve, reject) => requests.push({ resolve, reject })))
  const appliedFilter = new BehaviorSubject<AppliedGalleryFilter>({ filter: unrestrictedGalleryFilter })
  const cameras = { records: new BehaviorSubject(records) }
  const showMessage = vi.fn()
  const bloc = new HeatMapBloc(
    { send: send as unknown as CloudProvider['send'] },
    { cameras } as unknown as LocalCamerasUseCase,
    {
      appliedFilter,
      clearFilters: () => appliedFilter.next({ filter: unrestrictedGalleryFilter }),
    } as unknown as FilterBloc,
    { showMessage },
    { lastHeatMap: undefined },
  )
  return { bloc, requests, send, appliedFilter, showMessage }
}

test('shows the result of the second filter if the responses arrive in the wrong order', async () => {
  const { bloc, requests, appliedFilter, send } = heatMap()
  expect(send).not.toHaveBeenCalled()
  bloc.toggle()
  appliedFilter.next({ filter: { ...unrestrictedGalleryFilter, onlyFavorites: true } })
  requests[1]?.resolve(counted(2))
  await waitForPendingPromises()
  requests[0]?.resolve(counted(1))
  await waitForPendingPromises()
  expect(bloc.state.value.data?.map(({ cones }) => cones[0]?.value)).toEqual([2])
  bloc.toggle()
  expect(bloc.state.value).toEqual({ isOn: false, isLoading: false, data: undefined })
})

test('counts only cameras in both the chosen cameras and groups, and resets the filter at a new start', async () => {
  const { bloc, requests, appliedFilter, send } = heatMap()
  bloc.toggle()
  requests[0]?.resolve(counted(1))
  await waitForPendingPromises()
  expect(bloc.takeNewSelection()).toEqual([])
  const group = { id: 4, name: 'Plots', devices: [creek.id] }
  appliedFilter.next({ filter: { ...unrestrictedGalleryFilter, groups: [group] } })
  requests[1]?.resolve(counted(2))
  await waitForPendingPromises()
  expect([bloc.takeNewSelection(), bloc.takeNewSelection()].map(({ length }) => length)).toEqual([1, 0])
  appliedFilter.next({
    filter: { ...unrestrictedGalleryFilter, groups: [group], cameras: [{ ...creek, id: '608_2' }] },
  })
  expect(bloc.state.value.data).toEqual([])
  expect(send).toHaveBeenCalledTimes(2)
  bloc.toggle()
  bloc.toggle()
  expect(appliedFilter.value.filter).toEqual(unrestrictedGalleryFilter)
})

test('switches off with a message while the server is preparing the data, and can be switched on again', async () => {
  const { bloc, requests } = heatMap()
  bloc.toggle()
  requests[0]?.reject(new AppFailure('refused', 'not ready', { code: 'HeatMapUserCacheIsNotReady' }))
  await waitForPendingPromises()
  expect(bloc.state.value.isOn).toBe(false)
  // The message is kept until the user returns to the map, where it's shown.
  expect(bloc.failure.value).toBe(mapTexts.mapHeatMapIsPreparingMessage)
  bloc.toggle()
  expect(bloc.failure.value).toBeUndefined()
  requests[1]?.resolve(counted(3))
  await waitForPendingPromises()
  expect(bloc.state.value.data).toHaveLength(1)
})

test('counts the photos again when the user returns, and keeps the previous counts if this fails', async () => {
  const { bloc, requests } = heatMap()
  const valuesAfter = async (respond: () => void) => {
    respond()
    await waitForPendingPromises()
    return bloc.state.value.data?.map(({ cones }) => cones[0]?.value)
  }
  bloc.toggle()
  expect(await valuesAfter(() => requests[0]?.resolve(counted(1)))).toEqual([1])
  void bloc.counts.value?.reload()
  expect(await valuesAfter(() => requests[1]?.resolve(counted(2)))).toEqual([2])
  void bloc.counts.value?.reload()
  expect(await valuesAfter(() => requests[2]?.reject(new AppFailure('unreachable', 'offline')))).toEqual([2])
  expect([bloc.state.value.isLoading, bloc.failure.value, requests.length]).toEqual([false, undefined, 3])
})

const theirs = { id: '608_9', name: 'Theirs', isForeign: true }
test.each([
  ['contains only shared cameras', { cameras: [theirs] }, mapTexts.sharedCamerasNotWorkMessage],
  [
    'contains a group without cameras',
    { groups: [{ id: 4, name: 'Plots', devices: [] }] },
    mapTexts.mapHeatMapFilterNotDataMessage,
  ],
])('shows a message and no data if the filter %s', async (_, changes, message) => {
  const { bloc, requests, appliedFilter, showMessage } = heatMap()
  bloc.toggle()
  requests[0]?.resolve(counted(3))
  await waitForPendingPromises()
  appliedFilter.next({ filter: { ...unrestrictedGalleryFilter, ...changes } })
  expect(showMessage).toHaveBeenCalledExactlyOnceWith(message)
  expect(bloc.state.value).toEqual({ isOn: true, isLoading: false, data: [] })
})

test('shows once that shared cameras are left out, each time the heat map is switched on', () => {
  const { bloc, appliedFilter, showMessage } = heatMap([
    creek,
    cameraOf({ id: '608_9', isForeign: true, myAccessRights: 'fullRights' }),
  ])
  bloc.toggle()
  appliedFilter.next({ filter: { ...unrestrictedGalleryFilter, onlyFavorites: true } })
  expect(showMessage).toHaveBeenCalledExactlyOnceWith(mapTexts.sharedCamerasNotWorkMessage)
  bloc.toggle()
  bloc.toggle()
  expect(showMessage).toHaveBeenCalledTimes(2)
})

test('restores the filter when the user returns to the map, with the current day instead of the previous one', () => {
  const savedState: Pick<CameraMapBloc, 'lastHeatMap'> = { lastHeatMap: undefined }
  const open = () => {
    const noOptions = new BehaviorSubject({ cameras: undefined, groups: undefined })
    const presets = { presets: new BehaviorSubject([]), checkIsOutOfDate: async () => false }
    const filters = new FilterBloc({ options: noOptions }, presets, () => initialForToday())
    const cameras = { records: new BehaviorSubject([creek]) } as unknown as LocalCamerasUseCase['cameras']
    return new HeatMapBloc(
      { send: () => new Promise(() => {}) },
      { cameras },
      filters,
      { showMessage: vi.fn() },
      savedState,
    )
  }
  const first = open()
  first.toggle()
  first.filters.applyFilter({ ...initialForToday(), tags: ['Deer'] })
  expect(savedState.lastHeatMap).toMatchObject({ tags: ['Deer'], startDate: undefined })
  const second = open()
  expect(second.state.value.isOn).toBe(true)
  expect(second.filters.appliedFilter.value.filter).toEqual({ ...initialForToday(), tags: ['Deer'] })
  second.toggle()
  expect(savedState.lastHeatMap).toBeUndefined()
})

test('reopens the map where the only camera of the heat map is now, unless it hasn’t moved', () => {
  const records = new BehaviorSubject([cameraOf({ lat: 31, lon: -99 }), cameraOf({ id: '608_2', lat: 33, lon: -97 })])
  const bloc = new CameraMapBloc(
    { cameras: { records }, groups: { records: new BehaviorSubject([]) } } as unknown as LocalCamerasUseCase,
    { location: new BehaviorSubject(undefined) } as unknown as LocationUseCase,
    { of: () => new BehaviorSubject('list') } as unknown as PreferenceStore,
  )
  const view = { center: { lat: 31.001, lon: -99 }, zoom: 17, bearing: 0 }
  const [first, second] = buildHeatMapData(records.value, [])
  const reopenedAfter = (shown: (HeatMapDataModel | undefined)[], lats: number[]) => {
    bloc.saveView(
      view,
      shown.flatMap(each => each ?? []),
    )
    records.next(records.value.map((camera, at) => ({ ...camera, lat: lats[at] })))
    return bloc.viewToRestore
  }
  expect(reopenedAfter([first], [31, 34])).toEqual(view)
  expect(reopenedAfter([first], [32, 34])).toEqual({ ...view, center: { lat: 32, lon: -99 } })
  expect(reopenedAfter([first, second], [32, 33])).toEqual(view)
  expect(reopenedAfter([first, second], [32, 34])).toBeUndefined()
  expect(reopenedAfter([], [35, 35])).toEqual(view)
})
