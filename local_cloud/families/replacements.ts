import { forUsers, ok, Refusal, type UserCall } from '../family'
import { type Device, deviceToJson, isOwnedBy } from '../world/device'
import { takesPictures } from '../world/models'
import { devicesNamed } from './devices'

const replacements = '/api/v1/device-management/devices/replacement'

type Replacement = NonNullable<Device['replacement']>

function findReplacement(call: UserCall, matches: (replacement: Replacement, device: Device) => boolean) {
  for (const device of devicesNamed(call)) {
    const { replacement } = device
    if (replacement && matches(replacement, device)) return { device, replacement }
  }
  throw new Refusal(404, 'DeviceReplacementNotFound')
}

const requestedReplacement = (call: UserCall) =>
  findReplacement(call, ({ oldKey }, { key }) => {
    const isNew = key === call.query.get('newPhysicalDeviceIdentifier')
    return isNew && oldKey === call.query.get('oldPhysicalDeviceIdentifier')
  }).replacement

/** Replacements: new devices that take over the settings, location, plan and media of old ones. */
export default forUsers({
  'GET /api/v1/device-management/devices/replaceable': call =>
    ok(
      devicesNamed(call)
        .filter(device => isOwnedBy(device, call.user) && takesPictures(device.model) && device.plan)
        .map(device => deviceToJson(device, call.user)),
    ),
  [`GET ${replacements}/transfer-flags`]: call => {
    const { isSettingsTransferred, isLocationTransferred } = requestedReplacement(call)
    return ok({ isSettingsTransferred, isLocationTransferred })
  },
  [`PUT ${replacements}/transfer-flags`]: call => {
    Object.assign(requestedReplacement(call), call.body)
    return ok()
  },
  [`GET ${replacements}/:id`]: call => {
    const { device, replacement } = findReplacement(call, ({ id }) => String(id) === call.values.id)
    const { oldKey, imageCount = 0, onboardedAt, movedAt, ...rest } = replacement
    const isoText = (at: number | undefined) => (at === undefined ? null : new Date(at).toISOString())
    return ok({
      ...rest,
      deviceReplacementId: replacement.id,
      oldPhysicalDeviceIdentifier: oldKey,
      newPhysicalDeviceIdentifier: device.key,
      imageCount,
      mediaTransferStartedAt: imageCount > 0 ? isoText(movedAt) : null,
      updatedAt: isoText(movedAt ?? onboardedAt),
    })
  },
  /**
   * Moves the old device's plan to the new device and suspends the old one. Photos and videos follow after some time.
   */
  'POST /api/v1/subscription-management/camera-subscriptions/transfer': call => {
    const body = call.body as Record<'OldDevicePhysicalIdentifier' | 'NewDevicePhysicalIdentifier', string>
    const { device, replacement } = findReplacement(call, (_, { key }) => key === body.NewDevicePhysicalIdentifier)
    if (replacement.status !== 'OnboardingCompleted') throw new Refusal(409, 'DeviceReplacementAlreadyCompleted')
    const [old] = devicesNamed(call, [body.OldDevicePhysicalIdentifier])
    device.plan = old?.plan
    if (old) {
      old.plan = undefined
      old.traits.add('suspended')
      delete old.setup
    }
    const moving = call.cloud.world.media.filter(media => media.device === old)
    replacement.imageCount = moving.length
    replacement.movedAt = Date.now()
    replacement.status = moving.length > 0 ? 'MediaTransferInProgress' : 'SubscriptionTransferred'
    if (moving.length > 0) {
      call.cloud.later(() => {
        for (const media of moving) media.device = device
        if (old) {
          device.newPhotos += old.newPhotos
          old.newPhotos = 0
        }
        replacement.status = 'Completed'
      }, 6)
    }
    return ok()
  },
})
