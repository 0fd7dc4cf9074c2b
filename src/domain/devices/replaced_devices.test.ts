import { expect, test } from 'vitest'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { findReplacementDevice, hasPhotosBeingMoved, hasPhotosBeingMovedAway } from './replaced_devices'

const camera = (id: string, more: object = {}) =>
  AppCameraModel.parse({ id, cloudId: 1, imei: id, name: id, email: '', ...more })

test.each([
  ['whose plan has yet to move', 'onboardingCompleted', {}, undefined],
  ['whose plan has moved', 'mediaTransferInProgress', {}, 'new'],
  ['whose photos have moved as well', 'completed', {}, 'new'],
  ['that has been given a plan again', 'completed', { hasSubscription: true }, undefined],
  ['whose takeover was called off', 'canceled', {}, undefined],
])('finds the replacement of an old camera %s', (_, status, more, expected) => {
  const old = camera('old', more)
  const successor = camera('new', { activeDeviceReplacement: { oldDevicePhysicalId: 'old', status } })
  expect(findReplacementDevice([old, successor], old)?.id).toBe(expected)
})

test('distinguishes the device that photos leave from the one that gets them', () => {
  const replacement = { oldDevicePhysicalId: 'old', status: 'mediaTransferInProgress' }
  const records = [camera('old'), camera('new', { activeDeviceReplacement: replacement }), camera('other')]
  const devices = {
    cameras: { records: { value: records }, find: (id: string) => records.find(each => each.id === id) },
  }
  const areMoving = (check: typeof hasPhotosBeingMoved) => records.map(({ id }) => check(devices as never, id))
  expect(areMoving(hasPhotosBeingMoved)).toEqual([true, true, false])
  expect(areMoving(hasPhotosBeingMovedAway)).toEqual([true, false, false])
})
