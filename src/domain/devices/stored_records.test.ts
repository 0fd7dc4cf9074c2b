import { beforeEach, expect, it, vi } from 'vitest'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { CameraStatusModel } from '../../models/camera/device_status'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { KeyValueStore } from '../../storage/key_value_store'
import { GalleryInitialPageDBProvider, pageKey } from '../gallery/gallery_initial_page_db_provider'
import { CameraStatusModelDbProvider } from './stored_on_phone/camera_status_db_provider'
import { CamerasDbProvider } from './stored_on_phone/cameras_db_provider'
import { GroupsDbProvider } from './stored_on_phone/groups_db_provider'

const keyValueStore = new KeyValueStore('test')
const cameras = new CamerasDbProvider(keyValueStore)
const camera = (id: string, more = {}) =>
  AppCameraModel.parse({ id, cloudId: 1, imei: id, name: id, email: '', ...more })
const names = async () => (await cameras.getAll()).map(({ name }) => name)

beforeEach(async () => {
  await cameras.clear()
})

it('writes only changed fields, and keeps what another window has written', async () => {
  const [b, a] = [camera('b'), camera('a', { signal: 'good' })]
  await cameras.replaceAll([b, a])
  const other = new CamerasDbProvider(new KeyValueStore('test'))
  await other.follow([b, a], [b, { ...a, name: 'Creek' }])
  const replaceAll = vi.spyOn(keyValueStore, 'replaceAll')
  await cameras.follow([b, a], [b, { ...a, signal: 'poor' }])
  expect(replaceAll).not.toHaveBeenCalled()
  expect(await cameras.getAll()).toMatchObject([{ id: 'b' }, { name: 'Creek', signal: 'poor' }])
  await cameras.follow([b, a], [camera('c'), b])
  expect(await names()).toEqual(['c', 'b'])
})

it('skips a record that can’t be parsed', async () => {
  await cameras.replaceAll([camera('a'), camera('b')])
  await keyValueStore.put('CamerasDB', 'a', { id: 'a', name: 7, _sortId: 0 })
  expect(await names()).toEqual(['b'])
  expect(await cameras.getById('a')).toBeUndefined()
})

it('restores groups, statuses and first gallery pages unchanged', async () => {
  const groups = new GroupsDbProvider(keyValueStore)
  const creek = { id: 12, name: 'Creek', devices: ['b', 'a'] }
  await groups.replaceAll([creek, { id: 4, name: 'Ridge', devices: [] }])
  expect((await groups.getAll())[0]).toEqual(creek)

  const statuses = new CameraStatusModelDbProvider(keyValueStore)
  const status = CameraStatusModel.parse({ physicalDeviceIdentifier: 'a', batteryLevelBar: 'Level_45' })
  await statuses.putAll([status, CameraStatusModel.parse({})])
  expect(await statuses.getById('a')).toEqual(status)

  const pages = new GalleryInitialPageDBProvider(keyValueStore)
  const item = GalleryItemModel.parse({ imageGuid: 'g', deviceId: 9, type: 'CameraVideo', imageUrls: ['x'] })
  await pages.savePage([item], pageKey())
  expect(await pages.loadPage(pageKey())).toEqual([item])
  expect(await pages.loadPage(pageKey('a'))).toEqual([])
})
