import { LiveViewCredentialsModel, LiveViewStateModel } from '../../models/camera/live_view_models'
import { formatTimeSpan } from '../../models/camera/time_span'
import { localTimeText } from '../../utils/text'
import { operation, path } from '../operation'

export const startLiveView = (id: string) => operation('POST', path`/api/v1/iot/liveview/${id}/start`)

export const getLiveViewCredentials = (id: string) =>
  operation('GET', path`/api/v1/iot/liveview/${id}/credentials`, {
    query: { createTemporaryTokens: true },
    answer: LiveViewCredentialsModel,
  })

export const getLiveViewState = (id: string) =>
  operation('GET', path`/api/v1/iot/liveview/${id}/state`, { answer: LiveViewStateModel })

/** The first picture has arrived. */
export const notifyLiveViewStarted = (id: string) =>
  operation('POST', path`/api/v1/iot/liveview/${id}/started`, {
    body: { timestamp: localTimeText(new Date()) },
    ifUnclear: 'repeat',
  })

/** Sent to its end also when the app is being closed: else the camera would go on, on its owner's battery. */
export const stopLiveView = (id: string, watchedSeconds: number, isAutoFinish: boolean) =>
  operation('POST', path`/api/v1/iot/liveview/${id}/stop`, {
    body: { isAutoFinish, duration: formatTimeSpan(watchedSeconds) },
    outlivesPage: true,
  })

/** Zones count from 1. */
export const rotateLiveView = (id: string, zone: number) =>
  operation('POST', path`/api/v1/iot/liveview/${id}/rotate/${`Zone${zone}`}`)

/** A long log takes a weak line a while, and nothing comes back meanwhile. */
const uploadLimitMs = 300_000

/** The file goes first. */
export function uploadDebugLog(file: File, id: string) {
  const form = new FormData()
  form.append('file', file)
  form.append('physicalDeviceIdentifier', id)
  return operation('POST', '/api/v1/upload-debug-log', { body: form, timeoutMs: uploadLimitMs })
}
