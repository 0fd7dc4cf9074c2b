import { defineServerEnum } from '../json_schemas'

export const SunPosition = defineServerEnum({ dawn: 'Dawn', dusk: 'Dusk' })
export type SunPosition = (typeof SunPosition.members)[number]
