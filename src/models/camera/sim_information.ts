import * as z from 'zod/mini'
import { listOf, optional, withDefault } from '../json'
import { CameraTypeModel } from './camera_type'
import { SimCard } from './sim_card'

/** Data of a device that hasn't been set up yet, found by its IMEI. */
export const SimInformationModel = z.object({
  type: CameraTypeModel,
  /** Whether the user has to choose one of two SIM cards. */
  isDualSim: withDefault(z.boolean(), false),
  simCards: optional(listOf(SimCard, 'SIM card')),
})
export type SimInformationModel = z.infer<typeof SimInformationModel>
