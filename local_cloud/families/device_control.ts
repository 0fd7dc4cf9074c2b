import { type Family, ok } from '../family'
import { runningLow } from './low_photos'

/** Endpoints with which tests change the state of devices, for example to simulate a full SD card. */
export default {
  /**
   * Makes the device report events, as in ["SdCardNotWritable"]. Events that follow from its simulated state, such as
   * a low battery, are reported anyway.
   */
  'PUT /control/devices/:name/reports': ({ cloud, values, body }) => {
    const device = cloud.world.devices.find(({ name }) => name === values.name)
    device?.reports.clear()
    for (const report of body as string[]) device?.reports.add(report)
    return ok()
  },
  /** Sets whether the device's setup is still waiting for the activation of the SIM card. */
  'PUT /control/devices/:name/being-activated': ({ cloud, values, body }) => {
    const traits = cloud.world.devices.find(({ name }) => name === values.name)?.traits
    if (body === true) traits?.add('being activated')
    else traits?.delete('being activated')
    return ok()
  },
  /** Makes the server warn the owner that the device's plan has few photos left. */
  'POST /control/devices/:name/low-photos': call => {
    const device = call.cloud.world.devices.find(({ name }) => name === call.values.name)
    if (device) runningLow(call).add(device)
    return ok()
  },
  /** Offers to share the device with a user, as in {"email": "walt@example.com"}. */
  'POST /control/devices/:name/offer': ({ cloud, values, body }) => {
    const device = cloud.world.devices.find(({ name }) => name === values.name)
    device?.shares.push({ email: (body as { email: string }).email, isAccepted: false, accessRights: 'ViewOnly' })
    return ok()
  },
} satisfies Family
