import * as z from 'zod/mini'
import { roundedDownNumberSchema } from '../json_schemas'

/** A group of devices, in the user's order. A device may be in several groups. */
export interface CameraGroupModel {
  readonly id: number
  readonly name: string
  /** The IDs of the group's devices. */
  readonly devices: readonly string[]
}

export const CameraGroupModel = z.pipe(
  z.object({ id: roundedDownNumberSchema, groupName: z.string(), devicePhysicalIds: z.nullish(z.array(z.string())) }),
  z.transform(
    ({ id, groupName, devicePhysicalIds }): CameraGroupModel => ({
      id,
      name: groupName,
      devices: devicePhysicalIds ?? [],
    }),
  ),
)

export const serializeCameraGroup = ({ id, name, devices }: CameraGroupModel) => ({
  id,
  groupName: name,
  devicePhysicalIds: devices,
})
