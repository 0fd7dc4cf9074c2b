import { forUsers, ok, ownState } from '../family'
import type { Device } from '../world/device'
import { deviceOf, ownDevices } from './devices'

/**
 * Devices whose owners get a warning that few photos are left. Empty at the start: tests add devices with a request.
 */
export const runningLow = ownState(() => new Set<Device>())

const subscriptions = '/api/v2/subscription-management/camera-subscriptions'

export default forUsers({
  [`GET ${subscriptions}/low-number-of-remaining-photos`]: call => {
    const device = ownDevices(call).find(each => runningLow(call).has(each))
    if (!device?.plan) return ok()
    return ok({
      physicalDeviceIdentifier: device.key,
      cameraName: device.name,
      leftAmount: 12,
      expirationUnixDatetime: device.plan.expiresAt / 1000,
      isTopOffPackage: false,
    })
  },
  [`POST ${subscriptions}/:device/low-photos-notification-acknowledge`]: call => {
    runningLow(call).delete(deviceOf(call))
    return ok()
  },
})
