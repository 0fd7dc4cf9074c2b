import { FeederStatusModel } from '../../models/camera/device_status'
import { FeederStateModel } from '../../models/camera/feeder_state'
import { answeredList } from '../../models/json'
import { operation } from '../operation'

// Feeders are named by their cloud ids. Without any there is nothing to ask.

/** What the feeders are doing right now. */
export const getFeederStates = (cloudIds: readonly number[]) =>
  operation('GET', '/api/v1/feeder/state', {
    query: { 'deviceId[]': cloudIds.map(String) },
    answer: answeredList(FeederStateModel, 'feeder state'),
  })

/** How the feeders are doing. */
export const getFeederStatuses = (cloudIds: readonly number[]) =>
  operation('GET', '/api/v1/feeder/status', {
    query: { 'deviceId[]': cloudIds.map(String) },
    answer: answeredList(FeederStatusModel, 'feeder status'),
  })
