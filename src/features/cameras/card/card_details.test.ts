import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceCardButtonsAndNotices } from '../device_card_buttons_and_notices'
import { getExpandedDeviceCardDetails } from './card_details'
import { DeviceCardButtonsAndNoticesBloc } from './device_card_buttons_and_notices_bloc'

const never = () => {
  throw new Error('not needed')
}
const parts = new DeviceCardButtonsAndNoticesBloc(never, deviceCardButtonsAndNotices)
const detailsFor = (more: object) => {
  const device = { id: '608_1', model: 608, cloudId: 1, imei: '1', name: 'a', email: '' }
  const working = { activationState: 'active', simState: 'activated', isPlanKnown: true, hasSubscription: true }
  const camera = AppCameraModel.parse({ ...device, ...working, ...more })
  return getExpandedDeviceCardDetails(camera, parts.of(camera, { events: [], view: 'list', isOpen: false }).actions)
}

it.each([
  ['a camera with a plan', {}, ['onDemand', 'settings']],
  [
    'one whose plan hasn’t been loaded yet',
    { isPlanKnown: false, hasSubscription: false },
    ['liveView', 'onDemand', 'settings'],
  ],
  ['one without a plan', { hasSubscription: false }, ['settings']],
  ['one whose SIM is off', { simState: 'deactivated' }, undefined],
  ['a shared one with view rights only', { isForeign: true, myAccessRights: 'viewOnly' }, ['settings', 'removeShared']],
  ['the same with its SIM off', { isForeign: true, simState: 'deactivated' }, ['removeShared']],
])('offers the right actions for %s', (_, more, keys) => {
  expect(detailsFor(more)?.actions.map(({ key }) => key)).toEqual(keys)
})

it('reserves space for the readings of a weather station until they arrive', () => {
  expect(detailsFor({ model: 420 })?.weather).toBeDefined()
  expect(detailsFor({ model: 420, simState: 'deactivated' })).toBeUndefined()
})
