import { expect, it } from 'vitest'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { hasValidLocation } from '../location_coordinates'
import { AppCameraModel, getCameraFieldsFromDeviceState, getCameraFieldsToStore } from './app_camera_model'
import { CameraStateModel } from './current_camera_activity'
import { type AppCameraPermissions, hasPermission } from './device_access_rights'
import { deviceInfoProperties } from './device_analytics'

const camera = (more = {}): AppCameraModel =>
  AppCameraModel.parse({ id: '503_1', cloudId: 9, imei: '1', name: 'Creek', email: '', ...more })

it('is restored from storage without changes', () => {
  const full = camera({
    model: 503,
    signal: 'excellent',
    carrier: 'att',
    simCards: [{ imei: '1', iccid: '2', carrier: 'verizon', status: 'activated', isInUse: true }],
    subscription: { liveViewDuration: 30, subscriptionStatus: 'activeNotPaid' },
    activeDeviceReplacement: { oldDevicePhysicalId: '300_1', status: 'mediaTransferInProgress' },
    mediaType: 'panoramic360',
  })
  const stored = JSON.stringify(getCameraFieldsToStore({ ...full, cachedImagePaths: ['blob:1'] }))
  expect(isDeepEqual(AppCameraModel.parse(JSON.parse(stored)), full)).toBe(true)
})

it("parses the app's own values, not the server's", () => {
  const simCards = [{ imei: '1', iccid: '2', carrier: 'Att', isInUse: true }]
  expect(camera({ signal: 'Excellent', carrier: 'Att', simCards })).toMatchObject({
    signal: 'unknown',
    carrier: undefined,
    simCards: [{ carrier: 'att', status: 'unknown' }],
  })
})

it('updates the fields that a device’s state contains, and keeps the others', () => {
  const requested = camera({ onDemandState: 'photoRequested', newPhotoCounter: 2 })
  const parseState = (deviceState: unknown) =>
    CameraStateModel.parse({ physicalDeviceIdentifiers: '503_1', deviceState })
  const uploaded = { ...requested, ...getCameraFieldsFromDeviceState(parseState({ onDemandState: 'PhotoUploaded' })) }
  expect(uploaded).toMatchObject({ onDemandState: 'photoUploaded', newPhotoCounter: 2 })
  expect(isDeepEqual({ ...requested, ...getCameraFieldsFromDeviceState(parseState(null)) }, requested)).toBe(true)
  expect(isDeepEqual(uploaded, requested)).toBe(false)
})

it('returns the analytics properties of a device', () => {
  expect(deviceInfoProperties(camera({ sdCardFreeSpace: 120, model: 402, signal: 'fair' }))).toMatchObject({
    'Device Type': '360 degree',
    'Storage Level': 0,
    'Network level': 2,
    'Live View Seconds Left': '',
  })
  expect(deviceInfoProperties(undefined, { freeSpace: 60 })).toMatchObject({ 'Device IMEI': '', 'Storage Level': 40 })
})

it.each([
  [-100.0000004, 32, false],
  [-100.00001, 32, true],
  [0.000004, 0, false],
  [0.00001, 0, true],
  [undefined, 32, false],
])('a device at %s, %s has a location: %s', (lon, lat, isPlaced) =>
  expect(hasValidLocation({ lon, lat })).toBe(isPlaced),
)

it.each<[AppCameraPermissions, boolean, boolean]>([
  ['viewStatus', true, true],
  ['changeSettings', true, false],
  ['grouping', true, false],
  ['viewSubscription', false, false],
  ['changeSharedDevices', false, false],
])('%s on a shared device: %s with full rights, %s with viewing rights', (permission, withFull, withView) => {
  expect(hasPermission({ isForeign: true, myAccessRights: 'fullRights' }, permission)).toBe(withFull)
  expect(hasPermission({ isForeign: true, accessRights: 'viewOnly' }, permission)).toBe(withView)
  expect(hasPermission({ isForeign: true }, permission)).toBe(false)
  expect(hasPermission({ isForeign: false }, permission)).toBe(true)
})
