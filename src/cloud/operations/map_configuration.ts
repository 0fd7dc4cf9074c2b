import * as z from 'zod/mini'
import { optional } from '../../models/json'
import { operation } from '../operation'

/** URLs and keys of map services by name. The map ignores unknown ones. */
export type MapConfiguratorModel = z.infer<typeof MapConfiguratorModel>
const MapConfiguratorModel = z.object({
  maps: optional(z.record(z.string(), z.unknown())),
  thirdParties: optional(z.record(z.string(), z.unknown())),
})

export const getMapConfiguration = () =>
  operation('GET', '/api/v1/configurator-service/parameters', { responseSchema: MapConfiguratorModel })
