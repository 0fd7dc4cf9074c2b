import { AppFailure } from '../../kernel/failure'
import {
  FeederCalibrationStateModel,
  isFeederCalibrationUnchanged,
  isMeasuring,
} from '../../models/feeders/feeder_calibration'
import { buildApiPath, defineApiCall } from '../api_call'

export const getFeederCalibration = (cloudId: number) =>
  defineApiCall('GET', buildApiPath`/api/v1/feeder/calibration/${cloudId}`, {
    responseSchema: FeederCalibrationStateModel,
  })

/**
 * Starts a measurement of the feed. Resolves when the server has accepted the request. `former` is the calibration
 * before the request. If the response is lost, a newer calibration shows that the feeder has measured.
 */
const measure = (cloudId: number, how: string, former: FeederCalibrationStateModel | undefined, query = {}) =>
  defineApiCall('POST', `${buildApiPath`/api/v1/feeder/calibration/${cloudId}`}/${how}`, {
    query,
    ifOutcomeUnknown: async ask => {
      const current = await ask(getFeederCalibration(cloudId))
      if (isMeasuring(current) || (former && !isFeederCalibrationUnchanged(current, former))) return true
      if (current.updatedOn === undefined) throw new AppFailure('unclear', 'Nobody knows whether it has measured')
      return false
    },
  })

/** Makes the feeder measure its hopper while the hopper is empty. `pounds` is how much feed fits into the hopper. */
export const setEmptyLevel = (cloudId: number, pounds: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'empty-level', former, { size: pounds })

export const setFullLevel = (cloudId: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'full-level', former)

/** Measures the full level of a hopper that wasn't emptied first. The earlier empty level stays valid. */
export const recalibrateNotEmpty = (cloudId: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'recalibrate-not-empty', former)

/** Lets the feeder measure how much feed it contains after a refill. */
export const fillHopper = (cloudId: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'fill-hopper', former)

export const cancelCalibration = (cloudId: number) =>
  defineApiCall('POST', buildApiPath`/api/v1/feeder/calibration/${cloudId}/cancel`, {
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })
