import { expect, test } from 'vitest'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { findReplacementDevice } from './replaced_devices'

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
