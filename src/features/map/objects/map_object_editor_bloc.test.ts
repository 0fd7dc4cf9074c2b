import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { AppFailure } from '../../../kernel/failure'
import type { MapShape } from '../../../models/map_objects/map_shape'
import { MapObjectEditorBloc } from './map_object_editor_bloc'

it('keeps the soils of an open area when another phone has changed the area', async () => {
  const area = { markerId: 'MapTools_1', name: 'Clover plot' } as MapShape
  const newerVersion = { ...area, markerId: 'MapTools_2' }
  const tools = {
    loadStored: async () => area,
    load: () => Promise.reject(new AppFailure('refused', 'gone', { status: 404 })),
    findNewerVersion: async () => newerVersion,
  }
  const editor = new MapObjectEditorBloc({
    map: { state: new BehaviorSubject({ mode: undefined }), setMode: () => {} },
    objects: { tools, request: { reload: async () => {} } },
    walk: { restored: Promise.resolve(), state: new BehaviorSubject({ status: 'none' }) },
    workStore: { load: async () => undefined, save: async () => {} },
  } as never)
  editor.openTool(area)
  const opened = () => {
    const { value } = editor.state
    if (value.kind !== 'tool') throw new Error('The area is closed')
    return value
  }
  await vi.waitFor(() => expect(opened().details).toBeDefined())
  editor.openSoils()
  const { soils, details } = opened()
  await details?.load()
  expect(opened()).toMatchObject({ object: newerVersion, soils })
  editor.dispose()
})
