import { type Family, ok } from '../family'
import { runningLow } from './low_photos'

/** What happens to devices out there. */
export default {
  /** The events that a device reports besides those that follow from its condition, as in ["SdCardNotWritable"]. */
  'PUT /control/devices/:name/reports': ({ cloud, values, body }) => {
    const device = cloud.world.devices.find(({ name }) => name === values.name)
    device?.reports.clear()
    for (const report of body as string[]) device?.reports.add(report)
    return ok()
  },
  /** Whether it is just being set up, with its SIM on the way. */
  'PUT /control/devices/:name/being-activated': ({ cloud, values, body }) => {
    const traits = cloud.world.devices.find(({ name }) => name === values.name)?.traits
    if (body === true) traits?.add('being activated')
    else traits?.delete('being activated')
    return ok()
  },
  /** Its plan runs out of photos, and the owner is to hear of it. */
  'POST /control/devices/:name/low-photos': call => {
    const device = call.cloud.world.devices.find(({ name }) => name === call.values.name)
    if (device) runningLow(call).add(device)
    return ok()
  },
  /** Its owner offers to share it, with somebody named as in {"email": "walt@example.com"}. */
  'POST /control/devices/:name/offer': ({ cloud, values, body }) => {
    const device = cloud.world.devices.find(({ name }) => name === values.name)
    device?.shares.push({ email: (body as { email: string }).email, isAccepted: false, accessRights: 'ViewOnly' })
    return ok()
  },
} satisfies Family
