import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { type FeederWork, hindranceOf } from './hindrance'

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

it.each<[string, Partial<AppCameraModel>, ChangedEvent[], string | undefined, string | undefined]>([
  ['is ready', {}, ['feederMotorJam'], undefined, undefined],
  ['hasn’t told what it does', { feederDeviceState: undefined }, [], undefined, undefined],
  ['feeds already, perhaps for somebody else', { feederDeviceState: 'feeding' }, [], 'busy', 'busy'],
  ['measures', { feederDeviceState: 'gettingFeedLevel' }, [], 'busy', undefined],
  ['is out of reach', { feederDeviceState: 'disconnected' }, [], 'no signal', 'no signal'],
  ['has no power left', { battery: 'level5' }, [], 'battery', undefined],
  ['gets new firmware', {}, ['pendingFW'], 'updating', 'updating'],
  ['misses its motor', {}, ['feederNoMotorDetected'], 'motor', undefined],
])('a feeder is only asked for what it can do now: one that %s', (_, more, events, ofFeeding, ofMeasuring) => {
  const hindrance = (work: FeederWork) => hindranceOf({ ...feeder, ...more }, events, work)
  expect(hindrance('feed')).toEqual(ofFeeding && expect.stringContaining(ofFeeding))
  expect(hindrance('measure')).toEqual(ofMeasuring && expect.stringContaining(ofMeasuring))
})
