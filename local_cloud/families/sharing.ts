import { forUsers, ok, Refusal, type UserCall } from '../family'
import { type Device, deviceToJson, shareWith } from '../world/device'
import { devicesOffered, ownDevices, requireDevice } from './devices'

type Rights = Device['shares'][number]['accessRights']

const share = '/api/v1/device-management/share'

function invitationOf({ cloud, user, query }: UserCall) {
  const device = cloud.world.devices.find(({ key }) => key === query.get('physicalDeviceIdentifier'))
  const invitation = device && shareWith(device, user)
  if (!invitation) throw new Refusal(404, 'DeviceDoesNotExist')
  return { device, invitation }
}

const normalize = (emails: readonly string[]) => emails.map(email => email.trim().toLowerCase())

function unshare(device: Device, emails: readonly string[]): void {
  device.shares = device.shares.filter(({ email }) => !normalize(emails).includes(email))
}

export default forUsers({
  [`GET ${share}/awaited`]: call => ok(devicesOffered(call).map(device => deviceToJson(device, call.user))),
  [`PATCH ${share}/accept`]: call => {
    invitationOf(call).invitation.isAccepted = true
    return ok()
  },
  [`PATCH ${share}/refuse`]: call => {
    unshare(invitationOf(call).device, [call.user.email])
    return ok()
  },
  [`PATCH ${share}/multiple/refuse`]: ({ cloud, user, body }) => {
    const { devicesToRefuse } = body as { devicesToRefuse: string[] }
    for (const device of cloud.world.devices) if (devicesToRefuse.includes(device.key)) unshare(device, [user.email])
    return ok()
  },
  'GET /api/v2/device-management/share/state': call =>
    ok(
      ownDevices(call)
        .filter(({ shares }) => shares.length > 0)
        .map(({ key, name, shares }) => ({ physicalDeviceId: key, deviceName: name, userSharedDevices: shares })),
    ),
  [`POST ${share}/access/rights`]: call => {
    const { usersToShareAccessRights, devicesToShareAccessRights } = call.body as {
      usersToShareAccessRights: string[]
      devicesToShareAccessRights: { physicalDeviceIdentifier: string; accessRights: Rights }[]
    }
    const emails = normalize(usersToShareAccessRights)
    if (emails.includes(call.user.email)) throw new Refusal(400, 'CanNotShareWithOwner')
    const changes = devicesToShareAccessRights.map(({ physicalDeviceIdentifier, accessRights }) => ({
      device: requireDevice(call, physicalDeviceIdentifier),
      accessRights,
    }))
    for (const { device, accessRights } of changes) {
      for (const email of emails) {
        const existing = device.shares.find(one => one.email === email)
        if (existing) existing.accessRights = accessRights
        else device.shares.push({ email, isAccepted: false, accessRights })
      }
    }
    return ok()
  },
  [`DELETE ${share}/multiple`]: call => {
    const { usersToUnshare, devicesToUnshare } = call.body as Record<'usersToUnshare' | 'devicesToUnshare', string[]>
    for (const device of devicesToUnshare.map(key => requireDevice(call, key))) unshare(device, usersToUnshare)
    return ok()
  },
})
