import { type Family, ok } from '../family'

/** What happens to devices out there. */
export default {
  /** The events that a device reports besides those that follow from its condition, as in ["SdCardNotWritable"]. */
  'PUT /control/devices/:name/reports': ({ cloud, values, body }) => {
    const device = cloud.world.devices.find(({ name }) => name === values.name)
    device?.reports.clear()
    for (const report of body as string[]) device?.reports.add(report)
    return ok()
  },
} satisfies Family
