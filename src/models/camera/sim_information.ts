import * as z from 'zod/mini'
import { createLenientListSchema, createOptionalSchema, createSchemaWithFallback } from '../json_schemas'
import { CameraTypeModel } from './product_model_and_device_type'
import { SimCard } from './sim_card'

/** Data of a device that hasn't been set up yet, found by its IMEI. */
export const SimInformationModel = z.object({
  type: CameraTypeModel,
  /** Whether the user has to choose one of two SIM cards. */
  isDualSim: createSchemaWithFallback(z.boolean(), false),
  simCards: createOptionalSchema(createLenientListSchema(SimCard, 'SIM card')),
})
export type SimInformationModel = z.infer<typeof SimInformationModel>
