import * as z from 'zod/mini'
import { createOptionalSchema, createSchemaWithFallback, defineServerEnum } from '../json_schemas'

export const SimState = defineServerEnum({
  activation: 'Activation',
  activated: 'Activated',
  activationFailed: 'ActivationFailed',
  deactivation: 'Deactivation',
  deactivated: 'Deactivated',
  unknown: 'unknown',
})
export type SimState = (typeof SimState.members)[number]

export const Carrier = defineServerEnum({ att: 'Att', verizon: 'Verizon', revX: 'RevX', unknown: 'unknown' })
export type Carrier = (typeof Carrier.members)[number]

export const SimCard = z.object({
  imei: createOptionalSchema(z.string()),
  iccid: z.string(),
  carrier: Carrier.or('unknown'),
  status: SimState.or('unknown'),
  isInUse: createSchemaWithFallback(z.boolean(), true),
})
export type SimCard = z.infer<typeof SimCard>
