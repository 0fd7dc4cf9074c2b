import * as z from 'zod/mini'
import { createOptionalSchema } from '../../models/json_schemas'
import { createApiCall } from '../api_call'

/** URLs and keys of map services by name. The map ignores unknown ones. */
export type MapConfiguratorModel = z.infer<typeof MapConfiguratorModel>
const MapConfiguratorModel = z.object({
  maps: createOptionalSchema(z.record(z.string(), z.unknown())),
  thirdParties: createOptionalSchema(z.record(z.string(), z.unknown())),
})

export const getMapConfiguration = () =>
  createApiCall('GET', '/api/v1/configurator-service/parameters', { responseSchema: MapConfiguratorModel })
