import { forUsers, ok, ownState, Refusal, type UserCall } from '../family'
import type { Group } from '../world/user'
import { requireDevice } from './devices'

/** The number of the last group that was created. A deleted group's number isn't used again. */
const lastGroup = ownState(() => ({ id: 5_000_000 }))

function groupOf({ user, values }: UserCall): Group {
  const group = user.groups.find(({ id }) => String(id) === values.group)
  if (!group) throw new Refusal(404, 'GroupNotFound')
  return group
}

const groups = '/api/v1/device-management/group'

export default forUsers({
  [`GET ${groups}`]: ({ user }) =>
    ok(user.groups.map(({ id, name, devices }) => ({ id, groupName: name, devicePhysicalIds: devices }))),
  [`POST ${groups}`]: call => {
    const { groupName } = call.body as { groupName: string }
    call.user.groups.push({ id: ++lastGroup(call).id, name: groupName, devices: [] })
    return ok()
  },
  [`POST ${groups}/ordered-groups`]: ({ user, body }) => {
    const positions = new Map(
      (body as { groupId: number; orderId: number }[]).map(({ groupId, orderId }) => [groupId, orderId]),
    )
    user.groups.sort((one, other) => (positions.get(one.id) ?? -1) - (positions.get(other.id) ?? -1))
    return ok()
  },
  [`PATCH ${groups}/:group`]: call => {
    groupOf(call).name = (call.body as { groupName: string }).groupName
    return ok()
  },
  [`DELETE ${groups}/:group`]: call => {
    call.user.groups.splice(call.user.groups.indexOf(groupOf(call)), 1)
    return ok()
  },
  [`POST ${groups}/:group/devices`]: call => {
    const group = groupOf(call)
    const added = (call.body as string[]).map(key => requireDevice(call, key, 'view').key)
    group.devices = [...new Set([...group.devices, ...added])]
    return ok()
  },
  [`DELETE ${groups}/:group/devices`]: call => {
    const group = groupOf(call)
    group.devices = group.devices.filter(key => !(call.body as string[]).includes(key))
    return ok()
  },
  [`POST ${groups}/:group/ordered-devices`]: call => {
    const order = (call.body as { devicePhysicalId: string; orderId: number }[]).toSorted(
      (one, other) => one.orderId - other.orderId,
    )
    const ordered = order.map(({ devicePhysicalId }) => devicePhysicalId)
    const group = groupOf(call)
    group.devices = [...ordered, ...group.devices.filter(key => !ordered.includes(key))]
    return ok()
  },
})
