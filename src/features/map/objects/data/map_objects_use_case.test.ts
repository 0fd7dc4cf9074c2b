/*
 * Runs the map object lists, their stores and the matching of changed objects against an in-memory
 * server under fake time. `beforeEach` builds a new `MapObjectsUseCase` whose `send` records the
 * call in `requests` and answers with whatever `respond` returns at that moment, so a test steers
 * the server by reassigning `respond` between steps. Time only passes through
 * `advanceTimersByTimeAsync`, which also lets pending promises settle. Tests therefore have to
 * advance it after a reload or a filter change before they look at the lists, the requests or the
 * stored record.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall, ApiCallOutcomeCheck, ApiCallSender } from '../../../../cloud/api_call'
import { AppFailure } from '../../../../kernel/failure'
import { allMapObjectsFilter } from '../../../../models/map_objects/map_object_categories'
import type { MarkerModel } from '../../../../models/map_objects/marker_model'
import { createInMemoryPreferenceStore } from '../../../../storage/in_memory_preference_store'
import type { KeyValueStore } from '../../../../storage/key_value_store'
import type { PreferenceStore } from '../../../../storage/preference_store'
import { findNewerMapObjectVersion, getMarkerIdentifyingFields } from './find_newer_map_object_version'
import { getSuggestedMarkerKinds, recentMarkerKinds } from './map_object_choices'
import { MapObjectsUseCase } from './map_objects_use_case'

/**
 * The name defaults to the ID, and the position is the same for all markers made here. Tests that
 * depend on the position have to override it.
 */
const marker = (markerId: string, name = markerId, category = 'Stands_GroundBlind'): MarkerModel => ({
  markerId,
  name,
  color: 'ffff1be9',
  fillColor: 'ffffffff',
  fillOpacity: 1,
  category,
  latitude: 34.6,
  longitude: -94.1,
  weatherInfo: undefined,
  rainStationInfo: undefined,
  advancedInfo: undefined,
})

let requests: ApiCall<unknown>[]
let respond: (apiCall: ApiCall<unknown>) => unknown
/**
 * A flag that is missing here counts as on, so tests only list the flags that they turn off.
 */
let flags: Readonly<Record<string, boolean>>
let preferences: PreferenceStore
let objects: MapObjectsUseCase
let stored: Record<string, unknown> | undefined

beforeEach(() => {
  // Has to come before the use case is created, so that its debounce timers run on fake time.
  vi.useFakeTimers()
  requests = []
  flags = {}
  respond = () => ({ markers: [marker('a')], mapTools: [] })
  preferences = createInMemoryPreferenceStore()
  stored = undefined
  // Details of single markers are written through the same function but to another box. Without
  // this check they would overwrite the snapshot of the whole list that `stored` holds.
  const put = async (box: string, _: string, record: Record<string, unknown>) => {
    if (box === 'MapObjectsDB') stored = record
    return true
  }
  // `get` finds nothing, so restoring leaves the lists unloaded, and `records.value` stays
  // undefined until a test loads or saves something.
  const records = { get: async () => undefined, put, delete: async () => {} }
  const cloud = {
    // Being async, it turns an error thrown by `respond` into a rejected promise, as for a failed
    // request.
    send: async <T>(apiCall: ApiCall<T>) => {
      requests.push(apiCall as ApiCall<unknown>)
      return respond(apiCall as ApiCall<unknown>) as T
    },
  }
  objects = new MapObjectsUseCase({
    cloud,
    keyValueStore: records as unknown as KeyValueStore,
    preferences,
    gatekeeper: { isOn: (flag: string) => flags[flag] ?? true },
    categories: { restrict: async (_: unknown, offered: string) => [offered] },
  } as never)
})
afterEach(() => {
  // Ends the subscriptions and their pending debounces while the timers are still fake, so that
  // nothing from one test runs in the next.
  objects.dispose()
  vi.useRealTimers()
})

const namesNow = () => objects.markers.list.records.value?.map(({ name }) => name)
const requestedCategories = () => requests.map(({ body }) => (body as { Categories: string[] }).Categories)

it('sends one request for two filter changes in a row, half a second after the second', async () => {
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  objects.setFilter({ categories: ['A'] })
  await vi.advanceTimersByTimeAsync(200)
  objects.setFilter({ categories: ['B'] })
  // By now 699 ms have passed since filter A, more than the pause of 500 ms. Still nothing was
  // sent, because filter B restarted the wait.
  await vi.advanceTimersByTimeAsync(499)
  expect(requestedCategories()).toEqual([['All']])
  await vi.advanceTimersByTimeAsync(1)
  expect(requestedCategories()).toEqual([['All'], ['B']])
})

it('keeps the previous lists when loading fails four times, and reports the failure once', async () => {
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  const failures: AppFailure[] = []
  objects.failed.subscribe(failure => failures.push(failure))
  respond = () => {
    throw new AppFailure('outage', 'no')
  }
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1000)
  // Five requests are the successful one plus a first try and three retries. The failure is only
  // reported after the last retry. The filter still matches, since the lists in use were loaded
  // with it.
  expect([requests.length, failures.length, namesNow(), objects.matchesFilter]).toEqual([5, 1, ['a'], true])
  objects.setFilter({ categories: ['Stands'] })
  await vi.advanceTimersByTimeAsync(1000)
  // `matchesFilter` is false now: the filter has changed, but the loaded filter is only replaced
  // after a successful load.
  expect([failures.length, namesNow(), objects.matchesFilter]).toEqual([2, ['a'], false])
})

it('only requests what the feature flags allow, and sends no request if they allow nothing', async () => {
  flags = { mapTools: false }
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  expect(requestedCategories()).toEqual([['markers']])
  flags = { mapTools: false, mapMarkers: false }
  // The date makes this filter differ from the current one. `setFilter` ignores an equal filter,
  // so changing the flags alone would not start a load.
  objects.setFilter({ ...allMapObjectsFilter, from: '2024-01-01T00:00' })
  await vi.advanceTimersByTimeAsync(600)
  expect([requests.length, namesNow()]).toEqual([1, []])
})

it('uses the new ID that a change gives an object, even after a lost response', async () => {
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  // The server answers the update with another ID. The store then removes "a" and puts "b" in its
  // place.
  respond = () => ({ markerId: 'b' })
  await objects.markers.update(marker('a', 'renamed'))
  expect(objects.markers.list.records.value?.map(({ markerId, name }) => [markerId, name])).toEqual([['b', 'renamed']])

  const createdMarker = marker('c', 'new')
  // The create request gets no usable answer, so the store looks for the new marker in the full
  // list. "b" is ruled out because its ID was known before, which leaves "c".
  respond = ({ path }) =>
    path.endsWith('filter') ? { markers: [marker('b', 'renamed'), createdMarker], mapTools: [] } : undefined
  const created = await objects.markers.create(marker('', 'new'))
  expect([created.markerId, namesNow()]).toEqual(['c', ['renamed', 'new']])

  respond = () => {
    throw new AppFailure('outage', 'no')
  }
  await expect(objects.markers.delete(createdMarker)).rejects.toThrow()
  // The marker stays because `delete` only changes the lists after the server has accepted the
  // request.
  expect(namesNow()).toEqual(['renamed', 'new'])
})

it('stores all objects for use without a connection, even while a filter hides some', async () => {
  respond = () => ({ markers: [marker('a'), marker('gate', 'gate', 'PropertyAttributes_Gate')], mapTools: [] })
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  // This response belongs to a filtered request, so it replaces `list` but not `all`. That is why
  // the gate is still stored below.
  respond = () => ({ markers: [marker('a')], mapTools: [] })
  objects.setFilter({ categories: ['Stands'] })
  await vi.advanceTimersByTimeAsync(600)
  respond = () => ({ markerId: 'b' })
  await objects.markers.update(marker('a', 'renamed'))
  // The snapshot is written one second after the last change to the full lists, so the test has to
  // wait longer than that.
  await vi.advanceTimersByTimeAsync(1500)
  expect(namesNow()).toEqual(['renamed'])
  expect(stored?.markers).toMatchObject([{ markerId: 'b', name: 'renamed' }, { markerId: 'gate' }])
  // Categories match by whole parts: "propertyattributes_gate_" starts with "propertyattributes_".
  expect(objects.storedMatching({ categories: ['PropertyAttributes'] })?.markers).toMatchObject([{ markerId: 'gate' }])
})

it('keeps a change when the response to an earlier list request arrives', async () => {
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  let sendList = (_: unknown) => {}
  // Holds back the list response until the test calls `sendList`, which does nothing before the
  // list request has been sent. The request thus starts before the update but ends after it, with
  // the old name.
  respond = ({ path }) => (path.endsWith('filter') ? new Promise(resolve => (sendList = resolve)) : { markerId: 'a' })
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(600)
  await objects.markers.update(marker('a', 'renamed'))
  sendList({ markers: [marker('a')], mapTools: [] })
  await vi.advanceTimersByTimeAsync(1)
  expect(namesNow()).toEqual(['renamed'])
})

it('updates a marker instead of creating it twice after a save with an unknown outcome', async () => {
  const attempt = marker('', 'as tried first')
  respond = ({ path }) =>
    path.endsWith('filter') ? { markers: [marker('c', 'as tried first')], mapTools: [] } : { markerId: 'd' }
  const saved = await objects.markers.create(marker('', 'as it is now'), [attempt])
  // The first request finds the earlier attempt saved as "c", and the second updates it. No create
  // request follows.
  expect(requests.map(({ method, path }) => `${method} ${path.split('/').at(-1)}`)).toEqual(['POST filter', 'PATCH c'])
  expect([saved.markerId, namesNow()]).toEqual(['d', ['as it is now']])
  await objects.markers.delete(saved, [attempt])
  // The server's list still shows the attempt as "c", so that ID is deleted there, although the
  // caller passed "d". Both IDs are removed from the phone.
  expect([requests.at(-1)?.path.split('/').at(-1), namesNow()]).toEqual(['c', []])
})

it('finds a marker that another phone has changed, and doesn’t count it as deleted after a lost response', async () => {
  const at = (id: string, name: string, latitude: number) => ({ ...marker(id, name), latitude })
  respond = () => ({ markers: [at('a', 'Ground blind', 34.6), at('b', 'Ground blind', 34.7)], mapTools: [] })
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  // "c" has the position of "a" and was never listed together with it, so it can be its newer
  // version. "b" was listed next to "a" and is therefore a different marker.
  const listed = [at('b', 'Ground blind', 34.7), at('c', 'Oak blind', 34.6)]
  respond = ({ path }) => (path.endsWith('filter') ? { markers: listed, mapTools: [] } : listed[1])
  const [first = marker('a')] = objects.markers.list.records.value ?? []
  expect(await objects.markers.findNewerVersion(first)).toMatchObject({ markerId: 'c', name: 'Oak blind' })
  expect(namesNow()).toEqual(['Oak blind', 'Ground blind'])

  // Removes "Oak blind" from the server's list. "Ground blind" isn't a newer version of it, since both were in the
  // list at the same time.
  listed.splice(1)
  expect(await objects.markers.findNewerVersion(at('c', 'Oak blind', 34.6))).toBeUndefined()
  expect(namesNow()).toEqual(['Ground blind'])

  // "d" appears at the position of "b" with a new ID, as if another phone had changed "b" just
  // before the deletion.
  listed[0] = at('d', 'Pine blind', 34.7)
  await objects.markers.delete(at('b', 'Ground blind', 34.7))
  // The fake cloud never loses a response, so the test calls the check itself. False means that
  // the deletion didn't happen, since a newer version is still listed.
  const { ifOutcomeUnknown } = requests.at(-1) as ApiCall<unknown>
  expect(
    typeof ifOutcomeUnknown === 'function' && (await ifOutcomeUnknown(async request => respond(request) as never)),
  ).toBe(false)
})

it.each(['before', 'during'])(
  'doesn’t count a changed marker as deleted if the lists are reloaded %s the request',
  async when => {
    respond = () => ({ markers: [marker('a', 'Oak blind'), marker('b')], mapTools: [] })
    void objects.request.reload()
    await vi.advanceTimersByTimeAsync(1)
    const changed = marker('c', 'Pine blind')
    // Only list requests use POST here. Loading and deleting a single marker both get the changed
    // marker.
    respond = ({ method }) => (method === 'POST' ? { markers: [changed, marker('b')], mapTools: [] } : changed)
    const reload = async () => {
      void objects.request.reload()
      await vi.advanceTimersByTimeAsync(600)
    }
    // After this reload "a" is gone from the lists, but the store remembers that it was listed
    // with "b" and not with "c". Without that memory, "b" at the same position could pass for a
    // newer version too.
    if (when === 'before') await reload()
    await objects.markers.delete(marker('a', 'Oak blind'))
    const { ifOutcomeUnknown } = requests.at(-1) as ApiCall<unknown>
    if (when === 'during') await reload()
    const ask = async (request: ApiCall<unknown>) => respond(request)
    expect(await (ifOutcomeUnknown as ApiCallOutcomeCheck)(ask as ApiCallSender)).toBe(false)
    expect(await objects.markers.findNewerVersion(marker('a', 'Oak blind'))).toBe(changed)
  },
)

/**
 * `changed` overrides fields of the marker, `info` those of its details. Without overrides, two
 * results agree in name, kind, position, time, story and photo.
 */
const observed = (changed: Partial<MarkerModel>, info: object = {}): MarkerModel => ({
  ...marker('new', 'Creek stand'),
  ...changed,
  advancedInfo: {
    estimatedAge: undefined,
    quantity: 1,
    weight: undefined,
    weaponUsed: undefined,
    observedDate: '2024-05-01T06:30:00',
    story: 'Wind from the west only',
    imageInfo: [{ imageId: 'one', awsKey: '' }],
    ...info,
  },
})
const elsewhere = { latitude: 34.9 }
const later = { observedDate: '2024-06-02T07:00:00' }
const withoutDetails = { story: '', imageInfo: [] }

// The rows take away shared traits step by step. The same name and kind, the same story and kind,
// or the same photo alone are enough, while the kind alone or the time alone is not.
it.each([
  ['moved, at another time', true, observed(elsewhere, { ...later, ...withoutDetails })],
  ['moved, renamed, at another time', true, observed({ ...elsewhere, name: 'Oak' }, { ...later, imageInfo: [] })],
  [
    'with only the same photo',
    true,
    observed({ ...elsewhere, name: 'Oak', category: 'Gate' }, { ...later, story: '' }),
  ],
  ['with only the same kind', false, observed({ ...elsewhere, name: 'Oak' }, { ...later, ...withoutDetails })],
  ['with only the same time', false, observed({ ...elsewhere, name: 'Oak', category: 'Gate' }, withoutDetails)],
])('recognizes a marker that another phone has changed, %s: %s', (_, isSame, now) => {
  expect(findNewerMapObjectVersion(observed({ markerId: 'old' }), [now], getMarkerIdentifyingFields)).toBe(
    isSame ? now : undefined,
  )
})

// Unlike "Creek stand" above, "Buck" is the name that any marker of this kind gets by default, so
// sharing it proves nothing. Position and time differ, and there is no story or photo to compare.
it('doesn’t confuse two markers that both have the default name of their kind', () => {
  const buck = { name: 'Buck', category: 'Harvests_BigGame_Buck' }
  const now = observed({ ...buck, ...elsewhere }, { ...later, ...withoutDetails })
  expect(findNewerMapObjectVersion(observed(buck, withoutDetails), [now], getMarkerIdentifyingFields)).toBeUndefined()
})

it('offers three kinds of markers: recent ones first, then the first of the full list', async () => {
  const keys = () => getSuggestedMarkerKinds(preferences.of(recentMarkerKinds).value).map(({ subtype }) => subtype)
  expect(keys()).toEqual(['agricultureField', 'alligator', 'baitPile'])
  const kinds = ['Harvests_BigGame_Buck', 'Stands_GroundBlind', 'Turkey_Tracks', 'Sightings_BigGame_Buck']
  respond = () => ({ markers: kinds.map((kind, at) => marker(String(at), 'x', kind)), mapTools: [] })
  void objects.request.reload()
  await vi.advanceTimersByTimeAsync(1)
  // Only the last three markers are remembered, and the last one counts as the newest, so the
  // order is reversed. The "buck" comes from the sighting, not from the harvest at the start.
  expect(keys()).toEqual(['buck', 'turkeyTracks', 'groundBlind'])
  const standKinds = getSuggestedMarkerKinds(preferences.of(recentMarkerKinds).value, undefined, ['stands'])
  // The restriction drops "buck" and "turkeyTracks". The two free places are filled from the
  // stands in the full list, without repeating "groundBlind".
  expect(standKinds.map(({ subtype }) => subtype)).toEqual(['groundBlind', 'climberStand', 'hangOnStand'])
})
