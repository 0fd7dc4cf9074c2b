import * as z from 'zod/mini'
import { createOptionalSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

/**
 * The server's configuration of the map services: `maps` and `thirdParties` contain URLs and keys, by the name of the
 * service. The map ignores services that it doesn't know.
 */
export type MapConfiguratorModel = z.infer<typeof MapConfiguratorModel>
const MapConfiguratorModel = z.object({
  maps: createOptionalSchema(z.record(z.string(), z.unknown())),
  thirdParties: createOptionalSchema(z.record(z.string(), z.unknown())),
})

export const getMapConfiguration = () =>
  defineApiCall('GET', '/api/v1/configurator-service/parameters', { responseSchema: MapConfiguratorModel })
