import { LiveViewCredentialsModel, LiveViewStateModel } from '../../models/camera/live_view_models'
import { formatTimeSpan } from '../../models/camera/time_span'
import { formatLocalTimeWithUtcOffset } from '../../utils/text'
import { buildApiPath, defineApiCall } from '../api_call'

export const startLiveView = (id: string) => defineApiCall('POST', buildApiPath`/api/v1/iot/liveview/${id}/start`)

export const getLiveViewCredentials = (id: string) =>
  defineApiCall('GET', buildApiPath`/api/v1/iot/liveview/${id}/credentials`, {
    query: { createTemporaryTokens: true },
    responseSchema: LiveViewCredentialsModel,
  })

export const getLiveViewState = (id: string) =>
  defineApiCall('GET', buildApiPath`/api/v1/iot/liveview/${id}/state`, { responseSchema: LiveViewStateModel })

/** Tells the server that the first frame of a live view has arrived. */
export const notifyLiveViewStarted = (id: string) =>
  defineApiCall('POST', buildApiPath`/api/v1/iot/liveview/${id}/started`, {
    body: { timestamp: formatLocalTimeWithUtcOffset(new Date()) },
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Stops a live view. The request completes even if the app is closed: otherwise the camera would go on streaming and
 * drain its battery.
 */
export const stopLiveView = (id: string, watchedSeconds: number, isAutoFinish: boolean) =>
  defineApiCall('POST', buildApiPath`/api/v1/iot/liveview/${id}/stop`, {
    body: { isAutoFinish, duration: formatTimeSpan(watchedSeconds) },
    keepalive: true,
  })

/** Turns a rotating camera to one of its zones: the directions in which it can look, numbered from 1. */
export const rotateLiveView = (id: string, zone: number) =>
  defineApiCall('POST', buildApiPath`/api/v1/iot/liveview/${id}/rotate/${`Zone${zone}`}`)

/**
 * How long an upload may take without an answer. The limit is high, because uploading a long log over a slow
 * connection takes a while, and the server only answers at the end.
 */
const uploadLimitMs = 300_000

/** Uploads a debug log. The file has to be the first field of the form: the server expects this. */
export function uploadDebugLog(file: File, id: string) {
  const form = new FormData()
  form.append('file', file)
  form.append('physicalDeviceIdentifier', id)
  return defineApiCall('POST', '/api/v1/upload-debug-log', { body: form, idleTimeoutMs: uploadLimitMs })
}
