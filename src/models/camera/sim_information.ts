import * as z from 'zod/mini'
import { listOf, optional, withDefault } from '../json'
import { CameraTypeModel } from './camera_type'
import { SimCard } from './sim_card'

/** What the cloud tells of a device that nobody has set up yet, by its number alone. */
export const SimInformationModel = z.object({
  type: CameraTypeModel,
  /** Its user has to choose one of two SIM cards. */
  isDualSim: withDefault(z.boolean(), false),
  simCards: optional(listOf(SimCard, 'SIM card')),
})
export type SimInformationModel = z.infer<typeof SimInformationModel>
