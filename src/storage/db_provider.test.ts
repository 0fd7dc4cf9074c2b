import { beforeEach, expect, it } from 'vitest'
import { AppCameraModel } from '../models/camera/app_camera_model'
import { CameraStatusModel } from '../models/camera/device_status'
import { GalleryItemModel } from '../models/gallery/gallery_item_model'
import { CameraStatusModelDbProvider } from './camera_status_db_provider'
import { CamerasDbProvider } from './cameras_db_provider'
import { GalleryInitialPageDBProvider } from './gallery_initial_page_db_provider'
import { GroupsDbProvider } from './groups_db_provider'
import { KeyValueStore } from './key_value_store'

const store = new KeyValueStore()
const cameras = new CamerasDbProvider(store)
const camera = (id: string, more = {}) =>
  AppCameraModel.parse({ id, cloudId: 1, imei: id, name: id, email: '', ...more })
const names = async () => (await cameras.getCameras()).map(({ name }) => name)

beforeEach(async () => {
  await store.open()
  await cameras.clear()
})

it('keeps the order of the list when one device changes; a new one comes first', async () => {
  await cameras.saveCameras([camera('b'), camera('a')])
  await cameras.saveCamera(camera('a', { name: 'Creek' }))
  expect(await names()).toEqual(['b', 'Creek'])
  await cameras.saveCamera(camera('c'))
  expect(await names()).toEqual(['c', 'b', 'Creek'])
  await cameras.saveCameras([camera('a')])
  expect(await names()).toEqual(['a'])
})

it('leaves out a record that it can no longer read, and shows the others', async () => {
  await cameras.saveCameras([camera('a'), camera('b')])
  await store.put('CamerasDB', 'a', { id: 'a', name: 7, _sortId: 0 })
  expect(await names()).toEqual(['b'])
  expect(await cameras.getById('a')).toBeUndefined()
})

it('keeps groups, statuses and first pages as they are', async () => {
  const groups = new GroupsDbProvider(store)
  const creek = { id: 12, name: 'Creek', devices: ['b', 'a'] }
  await groups.saveGroups([creek, { id: 4, name: 'Ridge', devices: [] }])
  expect((await groups.getGroups())[0]).toEqual(creek)

  const statuses = new CameraStatusModelDbProvider(store)
  const status = CameraStatusModel.parse({ physicalDeviceIdentifier: 'a', batteryLevelBar: 'Level_45' })
  await statuses.putAll([status, CameraStatusModel.parse({})])
  expect(await statuses.getById('a')).toEqual(status)

  const pages = new GalleryInitialPageDBProvider(store)
  const item = GalleryItemModel.parse({ imageGuid: 'g', deviceId: 9, type: 'CameraVideo', imageUrls: ['x'] })
  await pages.savePage([item], '')
  expect(await pages.loadPage()).toEqual([item])
  expect(await pages.loadPage('a')).toEqual([])
})
