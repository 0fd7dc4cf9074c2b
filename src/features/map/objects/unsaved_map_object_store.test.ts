import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../../kernel/failure'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import { KeyValueStore } from '../../../storage/key_value_store'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import { MapShapeFormBloc } from './map_shape_form_bloc'
import { MarkerFormBloc } from './marker_form_bloc'
import { UnsavedMapObjectStore } from './unsaved_map_object_store'

const keyValueStore = new KeyValueStore('test')
beforeEach(() => keyValueStore.clearBox('MapWorkDB'))

/** Loads the unsaved changes that are stored on the phone, like the app does after a restart. */
const loadStored = () => new UnsavedMapObjectStore(keyValueStore).load()

const fence = {
  shape: [
    [
      { lat: 34.6, lon: -94.1 },
      { lat: 34.7, lon: -94.1 },
    ],
  ],
  drawing: 'line',
} as const

it('restores a marker’s form with all entries and with attempts that may have been saved', async () => {
  const sent: (readonly MarkerModel[] | undefined)[] = []
  const create = async (_: MarkerModel, attempts?: readonly MarkerModel[]): Promise<MarkerModel> => {
    sent.push(attempts)
    throw new AppFailure('unclear', 'no answer')
  }
  const tools = {
    cloud: { send: () => Promise.reject(new Error('nothing to upload')) },
    markers: { create, update: create, delete: async () => {}, findNewerVersion: async () => undefined },
    weather: { getConditions: () => Promise.reject(new Error('no weather')) },
  }
  const form = new MarkerFormBloc(tools, undefined, 'coordinate')
  form.choose('stands', 'groundBlind')
  form.change({ lat: '34.6', lon: '-94.', name: 'Blind', story: 'South wind', weapon: 'bow' })
  await expect(form.save()).rejects.toThrow('no answer')
  await new UnsavedMapObjectStore(keyValueStore).save({ kind: 'marker', ...form.unsaved })

  const stored = await loadStored()
  if (stored?.kind !== 'marker') throw new Error('no marker was kept')
  const restored = new MarkerFormBloc(tools, stored.former, stored.source)
  restored.restore(stored)
  expect([restored.source, restored.draft]).toEqual(['coordinate', form.draft])
  expect(restored.hasChanges).toBe(true)
  await expect(restored.save()).rejects.toThrow('no answer')
  expect(sent.map(attempts => attempts?.map(({ name }) => name))).toEqual([[], ['Blind']])
  for (const each of [form, restored]) each.dispose()
})

type Create = (object: { readonly name: string }) => Promise<{ readonly markerId: string }>

async function openEditor(create: Create) {
  const [clearWalk, reload] = [vi.fn(), vi.fn()]
  const walk = { restored: Promise.resolve(), state: new BehaviorSubject({ status: 'none' }), clear: clearWalk }
  const editor = new MapObjectEditorBloc({
    map: { state: new BehaviorSubject({ mode: undefined }), setMode: () => {} },
    objects: { markers: { create }, tools: { create }, request: { reload } },
    walk,
    cloud: { send: () => Promise.reject(new Error('nothing to upload')) },
    weather: { getConditions: () => Promise.reject(new Error('no weather')) },
    workStore: new UnsavedMapObjectStore(keyValueStore),
  } as never)
  await editor.restored
  return { editor, clearWalk, reload }
}

it('stores an object before sending it, and deletes the stored one after saving', async () => {
  const storedAttempts: unknown[] = []
  let refusal: AppFailure | undefined = new AppFailure('refused', 'not yet')
  const create: Create = async object => {
    const stored = await loadStored()
    storedAttempts.push(stored?.kind !== 'drawing' && stored?.attempts.map(({ name }) => name))
    if (refusal) throw refusal
    return { ...object, markerId: 'new' }
  }
  const { editor, clearWalk } = await openEditor(create)
  const save = async () => {
    const { value } = editor.state
    if (!('form' in value)) throw new Error('no form')
    await value.form.save()
  }
  editor.placeMarker('map', { lat: 34.6, lon: -94.1 })
  if (editor.state.value.kind === 'markerForm') editor.state.value.form.choose('stands', 'groundBlind')
  await expect(save()).rejects.toBe(refusal)
  refusal = undefined
  await save()
  expect(await loadStored()).toBeUndefined()
  editor.finishDrawing({ ...fence, drawing: 'walk' })
  await save()
  expect([await loadStored(), clearWalk.mock.calls.length]).toEqual([undefined, 1])
  expect(storedAttempts).toEqual([['Ground blind'], ['Ground blind'], ['Line']])
  editor.dispose()
})

it.each([
  ['refused', false],
  ['unclear', true],
] as const)(
  'reloads the list when a form is closed after a save with the failure "%s": %s',
  async (kind, isReloaded) => {
    const { editor, reload } = await openEditor(() => Promise.reject(new AppFailure(kind, 'on purpose')))
    editor.placeMarker('map', { lat: 34.6, lon: -94.1 })
    const { value } = editor.state
    if (value.kind !== 'markerForm') throw new Error('no form')
    value.form.choose('stands', 'groundBlind')
    await expect(value.form.save()).rejects.toThrow('on purpose')
    expect([value.form.mayBeSaved, reload.mock.calls.length]).toEqual([isReloaded, 0])
    editor.close()
    expect(reload).toHaveBeenCalledTimes(isReloaded ? 1 : 0)
    editor.dispose()
  },
)

it('restores unsaved drawings, and deletes finished ones', async () => {
  const unsavedObjects = new UnsavedMapObjectStore(keyValueStore)
  const [fail, resolveNothing] = [() => Promise.reject(), async () => undefined]
  const tools = { create: fail, update: fail, delete: resolveNothing, findNewerVersion: resolveNothing }
  const form = new MapShapeFormBloc(tools, fence)
  form.change({ name: 'Fence', subtype: 'fence' })
  await unsavedObjects.save({ kind: 'tool', ...form.unsaved })
  expect(await loadStored()).toEqual({ kind: 'tool', source: fence, draft: form.draft.value, attempts: [] })
  await unsavedObjects.save({
    kind: 'tool',
    ...new MapShapeFormBloc(tools, { ...form.tool, markerId: 'MapTools_1' }).unsaved,
  })
  expect(await loadStored()).toMatchObject({ source: { markerId: 'MapTools_1', shape: fence.shape } })

  const drawing = { kind: 'drawing', drawing: 'line', points: fence.shape[0], isClosed: false } as const
  await unsavedObjects.save(drawing)
  expect(await loadStored()).toEqual(drawing)
  await unsavedObjects.save(undefined)
  expect(await loadStored()).toBeUndefined()
})
