import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { hindranceOf } from './hindrance'

const feeder = AppCameraModel.parse({
  id: '527_9',
  model: 527,
  cloudId: 9,
  imei: '1',
  name: 'Oak Flat',
  email: '',
  battery: 'level75',
  feederDeviceState: 'connected',
})

it.each<[string, Partial<AppCameraModel>, ChangedEvent[], string | undefined]>([
  ['is ready', {}, ['feederMotorJam'], undefined],
  ['hasn’t told what it does', { feederDeviceState: undefined }, [], undefined],
  ['feeds already, perhaps for somebody else', { feederDeviceState: 'feeding' }, [], 'at work'],
  ['is out of reach', { feederDeviceState: 'disconnected' }, [], 'no signal'],
  ['has no power left', { battery: 'level5' }, [], 'battery'],
  ['gets new firmware', {}, ['pendingFW'], 'updating'],
  ['misses its motor', {}, ['feederNoMotorDetected'], 'motor'],
])('a feeder is only asked to feed when it can do so now: one that %s', (_, more, events, words) => {
  const hindrance = hindranceOf({ ...feeder, ...more }, events)
  expect(hindrance).toEqual(words && expect.stringContaining(words))
})
