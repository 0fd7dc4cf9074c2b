import { FeederStatusModel } from '../../models/camera/device_status'
import { FeederStateModel } from '../../models/camera/feeder_state'
import { responseListOf } from '../../models/json'
import { operation } from '../operation'

// Feeders are identified by their cloud IDs. Pass at least one ID to these functions.

/** What each feeder is doing now: idle, feeding or measuring. */
export const getFeederStates = (cloudIds: readonly number[]) =>
  operation('GET', '/api/v1/feeder/state', {
    query: { 'deviceId[]': cloudIds.map(String) },
    responseSchema: responseListOf(FeederStateModel, 'feeder state'),
  })

/** Battery, signal, feed level and so on of the feeders. */
export const getFeederStatuses = (cloudIds: readonly number[]) =>
  operation('GET', '/api/v1/feeder/status', {
    query: { 'deviceId[]': cloudIds.map(String) },
    responseSchema: responseListOf(FeederStatusModel, 'feeder status'),
  })
