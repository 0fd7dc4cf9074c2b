import { ActiveChangedEventModel, ChangedEventModel } from '../../models/camera/device_status_changes'
import { createListResponseSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

/** Active events of the user's devices, such as a full memory card. */
export const getActiveChangedEvents = () =>
  defineApiCall('GET', '/api/v1/device-management/devices/active-status-changed-events', {
    responseSchema: createListResponseSchema(ActiveChangedEventModel, "device's events"),
  })

/** All kinds of status events that devices can have, such as a full memory card, and how long each is shown. */
export const getChangedEvents = () =>
  defineApiCall('GET', '/api/v1/device-management/devices/status-changed-events', {
    responseSchema: createListResponseSchema(ChangedEventModel, 'kind of event'),
  })
