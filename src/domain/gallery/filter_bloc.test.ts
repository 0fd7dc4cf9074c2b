/*
 * Exercises the filter in use together with the saved filters, joined as in the app but fed by
 * hand: cameras and groups come from a subject, tags from a mocked request. The blocs and their
 * sources live in module variables that are set up anew before each test. Storage and database
 * outlive a further start() within a test, which is how the tests play a restart or another
 * sign-in.
 */
import { deleteDB } from 'idb'
import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { ServerData } from '../../kernel/server_data'
import { type FilterModel, isSameGalleryFilter, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { KeyValueStore } from '../../storage/key_value_store'
import { PreferenceStore } from '../../storage/preference_store'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { FilterBloc } from './filter_bloc'
import type { SelectableCamerasAndGroups } from './filter_use_case'
import { SavedFilterPresetBloc } from './saved_filter_preset_bloc'
import type { SystemAndUserTags } from './tags_use_case'

const creek = { id: 'creek', name: 'Creek', isForeign: false }
const ridge = { id: 'ridge', name: 'Ridge', isForeign: false }
const plots = { id: 4, name: 'Plots', devices: ['creek'] }
const atCreek: FilterModel = { ...unrestrictedGalleryFilter, cameras: [creek], tags: ['Deer'] }

let storage: InMemorySynchronousStorage
let preferences: PreferenceStore
let options: BehaviorSubject<SelectableCamerasAndGroups>
const fetchTags = vi.fn<() => Promise<SystemAndUserTags>>()
let tags: ServerData<SystemAndUserTags>
let database: KeyValueStore
let presets: SavedFilterPresetBloc
let filters: FilterBloc

/**
 * Leaves storage and database as they are, so what was saved before can be found again. Cameras,
 * groups and tags begin as not loaded.
 */
function start(folders = { user: 'first session', kept: 'jo' }): void {
  preferences = new PreferenceStore(storage).forUser(folders)
  options = new BehaviorSubject<SelectableCamerasAndGroups>({ cameras: undefined, groups: undefined })
  tags = new ServerData(fetchTags)
  presets = new SavedFilterPresetBloc({
    preferences,
    filterOptions: { options },
    tags: { tags },
    analytics: { track: vi.fn() },
    database,
  } as never)
  filters = new FilterBloc({ options }, presets)
}

// The database is emptied before start(), or saved filters of the test before could be restored
// from it. Vitest runs the returned function after the test.
beforeEach(async () => {
  storage = new InMemorySynchronousStorage()
  database = new KeyValueStore('test')
  await deleteDB('test')
  start()
  return () => {
    filters.dispose()
    presets.dispose()
  }
})

/**
 * Throws when the preset is refused, so a test stops here instead of going on with undefined.
 */
const save = (filter = atCreek, name = 'Creek deer') => {
  const preset = presets.createPreset(filter, name)
  if (!preset) throw new Error('It was not saved')
  return preset
}

it('emits a filter once, and leaves the saved filter when the user changes something', () => {
  const onChange = vi.fn()
  filters.appliedFilter.subscribe(onChange)
  filters.applyFilter(atCreek)
  filters.applyFilter({ ...atCreek })
  // One call comes from subscribing, one from the first applyFilter(). The copy is another object
  // with equal content and adds none.
  expect(onChange).toHaveBeenCalledTimes(2)

  const preset = save()
  filters.applySavedPreset(preset)
  filters.resetDateFilter()
  // Resetting the date keeps the preset in use, whereas the change to onlyVideo below drops it.
  expect(filters.appliedFilter.value).toMatchObject({ preset, filter: { type: 'day', tags: ['Deer'] } })
  filters.applyFilter({ ...atCreek, onlyVideo: true })
  expect(filters.appliedFilter.value.preset).toBeUndefined()
})

it('resets to the current default of its page', () => {
  let day: FilterModel = { ...unrestrictedGalleryFilter, startDate: Temporal.PlainDateTime.from('2024-05-03') }
  const ofMap = new FilterBloc({ options }, presets, () => day)
  expect(ofMap.isFilterApplied).toBe(false)
  // The default is asked for anew on each clearing: a bloc that remembered the day from its
  // construction would go back to 3 May.
  day = { ...day, startDate: Temporal.PlainDateTime.from('2024-05-04') }
  ofMap.clearFilters()
  expect(ofMap.appliedFilter.value.filter).toBe(day)
  ofMap.dispose()
})

it('removes deleted cameras and updates changed groups', () => {
  filters.applyFilter({ ...atCreek, cameras: [creek, ridge], groups: [plots] })
  // Undefined means not loaded, so the group stays, while ridge is missing from a loaded list and
  // goes.
  options.next({ cameras: [creek], groups: undefined })
  expect(filters.appliedFilter.value.filter).toMatchObject({ cameras: [creek], groups: [plots] })
  // Same id 4 with one more device: the filter has to take over the new version.
  const larger = { ...plots, devices: ['creek', 'ridge'] }
  options.next({ cameras: [creek], groups: [larger] })
  expect(filters.appliedFilter.value.filter.groups).toEqual([larger])
})

it('applies changes of the saved filter in use, and clears the filter if it is deleted', () => {
  const preset = save()
  filters.applySavedPreset(preset)
  expect(presets.updatePreset(preset.id, { ...atCreek, onlyHq: true }, 'Creek')).toBe(true)
  expect(filters.appliedFilter.value).toMatchObject({ preset: { name: 'Creek' }, filter: { onlyHq: true } })
  // Read again from the list, as the preset saved above still has the content from before the
  // update.
  const [changed] = presets.presets.value
  if (changed) presets.deletePreset(changed)
  expect(filters.appliedFilter.value).toEqual({ filter: unrestrictedGalleryFilter })
})

it('considers a saved filter outdated only once cameras, groups and tags have loaded', () => {
  const preset = save()
  expect(presets.isOutOfDate(preset)).toBe(false)
  // Written differently from the 'Deer' of the preset: case must not make a tag count as deleted.
  tags.set({ system: ['DEER'], user: [] })
  options.next({ cameras: [creek], groups: [] })
  expect(presets.isOutOfDate(preset)).toBe(false)
  options.next({ cameras: [ridge], groups: [] })
  expect(presets.isOutOfDate(preset)).toBe(true)
  expect(presets.isWorthSaving({ ...unrestrictedGalleryFilter, cameras: [creek] })).toBe(false)
})

it('clears a saved filter with a deleted tag once the tags have loaded', async () => {
  const preset = save()
  const known: SystemAndUserTags = { system: [], user: ['Bear'] }
  filters.applySavedPreset(preset)
  tags.set(known)
  // The known tags lack 'Deer' already, but they are outdated and loading them again fails. That
  // is no proof of a deletion, so the preset stays.
  tags.outdate()
  fetchTags.mockRejectedValueOnce(new AppFailure('unreachable', 'no signal'))
  await filters.clearOutdatedPreset()
  expect(filters.appliedFilter.value.preset).toBe(preset)

  let respond = (_: SystemAndUserTags) => {}
  // The promise runs its callback at once, so respond is the real resolver before the request is
  // made. The answer can thus be held back to show that the preset stays until it arrives.
  fetchTags.mockReturnValueOnce(new Promise(resolve => (respond = resolve)))
  const cleared = filters.clearOutdatedPreset()
  await waitForPendingPromises()
  expect(filters.appliedFilter.value.preset).toBe(preset)
  respond(known)
  await cleared
  expect(filters.appliedFilter.value).toEqual({ filter: unrestrictedGalleryFilter })
})

it('keeps saved filters after a sign-out, but only for the same user', async () => {
  const night: FilterModel = {
    ...atCreek,
    startDate: Temporal.PlainDateTime.from('2024-05-03'),
    endTime: Temporal.PlainTime.from('07:05'),
    windDirections: ['north'],
    groups: [plots],
    detectedObjects: 'nothing',
  }
  expect(isSameGalleryFilter(save(night).filter, night)).toBe(true)
  // Another user folder but the same kept one: the filter is found again, with its date, time and
  // lists intact after being stored as text.
  start({ user: 'next session', kept: 'jo' })
  const [kept] = presets.presets.value
  expect(kept && isSameGalleryFilter(kept.filter, night)).toBe(true)
  start({ user: 'of somebody else', kept: 'ann' })
  expect(presets.presets.value).toEqual([])
})

it('restores changes of saved filters that didn’t reach the disk before the phone ended the app', async () => {
  // Copied before the first save, so it stands for a disk that none of the following writes has
  // reached.
  const stored = new Map(storage.texts)
  const names = () => presets.presets.value.map(({ name }) => name)
  save(atCreek, 'deer')
  const deleted = save(atCreek, 'bears')
  presets.deletePreset(deleted)
  // Waits until the previous writes have ended.
  await database.count('')
  storage = new InMemorySynchronousStorage()
  for (const [key, text] of stored) storage.set(key, text)
  start()
  // The old texts know no presets, and the database answers later, hence the waiting below.
  // 'bears' must not come back, as its deletion was recorded too.
  expect(names()).toEqual([])
  await vi.waitFor(() => expect(names()).toEqual(['deer']))
})

it('saves up to fifteen filters with unique names', () => {
  save(atCreek, 'deer')
  // Names are compared without outer spaces and case, so this one is taken. The next is refused
  // for its 26 characters.
  expect(presets.createPreset(atCreek, ' DEER ')).toBeUndefined()
  expect(presets.createPreset(atCreek, 'x'.repeat(26))).toBeUndefined()
  // Fourteen more next to 'deer' make fifteen, the most that are accepted.
  for (let count = 2; count <= 15; count++) save(atCreek, `deer ${count}`)
  expect(presets.createPreset(atCreek, 'one more')).toBeUndefined()
  // Not in alphabetical order, which would put 'deer 10' ahead of 'deer 2'.
  expect(presets.presets.value.map(({ name }) => name).slice(0, 3)).toEqual(['deer', 'deer 2', 'deer 3'])
})

it('reads the valid parts of an old saved filter', () => {
  // An unreadable time, an unknown moon phase and a camera without data: each is dropped alone,
  // and the phases turn from flags into a list.
  const filter = { startTime: '6:x', moonPhase: { fullMoon: true, blueMoon: true }, cameras: [creek, {}] }
  // A bare text among the entries makes the whole list unreadable, whereas an incomplete object,
  // as in the second try, costs just itself.
  storage.set('user.jo.saved_filter_presets', JSON.stringify([{ id: 'a', name: 'Old', filter }, 'nonsense']))
  start()
  expect(presets.presets.value).toEqual([])
  storage.set('user.jo.saved_filter_presets', JSON.stringify([{ id: 'a', name: 'Old', filter }, { name: 'nonsense' }]))
  start()
  const [old] = presets.presets.value
  expect(presets.presets.value).toHaveLength(1)
  expect(old?.filter).toEqual({ ...unrestrictedGalleryFilter, moonPhase: ['fullMoon'], cameras: [creek] })
})
