import { FeederStatusModel } from '../../models/camera/device_status'
import { FeederStateModel } from '../../models/camera/feeder_state'
import { createListResponseSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

// Feeders are identified by their cloud IDs. Pass at least one ID to these functions.

/** What each feeder is doing now: idle, feeding or measuring. */
export const getFeederStates = (cloudIds: readonly number[]) =>
  defineApiCall('GET', '/api/v1/feeder/state', {
    query: { 'deviceId[]': cloudIds.map(String) },
    responseSchema: createListResponseSchema(FeederStateModel, 'feeder state'),
  })

/** Battery, signal, feed level and so on of the feeders. */
export const getFeederStatuses = (cloudIds: readonly number[]) =>
  defineApiCall('GET', '/api/v1/feeder/status', {
    query: { 'deviceId[]': cloudIds.map(String) },
    responseSchema: createListResponseSchema(FeederStatusModel, 'feeder status'),
  })
