import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { type FeederCommandType, getFeederBlockedReason } from './blocked_reason'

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
  ['hasn’t reported its state', { feederDeviceState: undefined }, [], undefined, undefined],
  ['feeds already, perhaps for somebody else', { feederDeviceState: 'feeding' }, [], 'busy', 'busy'],
  ['is measuring', { feederDeviceState: 'gettingFeedLevel' }, [], 'busy', undefined],
  ['has no signal', { feederDeviceState: 'disconnected' }, [], 'no signal', 'no signal'],
  ['has a low battery', { battery: 'level5' }, [], 'battery', undefined],
  ['has to update its firmware first', {}, ['pendingFW'], 'update', 'update'],
  ['can’t find its motor', {}, ['feederNoMotorDetected'], 'motor', undefined],
])('blocks requests that a feeder can’t fulfill now: one that %s', (_, more, events, forFeeding, forMeasuring) => {
  const blockedReason = (work: FeederCommandType) => getFeederBlockedReason({ ...feeder, ...more }, events, work)
  expect(blockedReason('feed')).toEqual(forFeeding && expect.stringContaining(forFeeding))
  expect(blockedReason('measure')).toEqual(forMeasuring && expect.stringContaining(forMeasuring))
})
