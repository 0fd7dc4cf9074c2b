import { AppFailure } from '../../kernel/failure'
import { isAtRest } from '../../models/camera/feeder_state'
import { FeedAnalyticsDto, FeedDaysLeftModel } from '../../models/feeders/feed_usage'
import { FeederCalibrationStateModel, isMeasuring, isSameMoment } from '../../models/feeders/feeder_calibration'
import { FeedingSpeed } from '../../models/feeders/feeder_program'
import { type CameraTime, toIso8601 } from '../../utils/camera_time'
import { operation, path } from '../operation'
import { getFeederStates } from './feeders'

// Feeders are named by their cloud ids.

/** Lets a feeder feed at once. Never to be sent again by itself: each time feeds. */
export const feedNow = (cloudId: number, seconds: number, speed: FeedingSpeed) =>
  operation('POST', '/api/v1/feeder/feed', {
    query: { deviceId: String(cloudId), duration: seconds, speed: FeedingSpeed.toWire(speed) },
    ifUnclear: async ask => {
      const [feeder] = await ask(getFeederStates([cloudId]))
      // One that does nothing may have fed by now.
      if (!feeder || isAtRest(feeder.state)) throw new AppFailure('unclear', 'Nobody knows whether it has fed')
      return true
    },
  })

export type FeedUsageRange = 'Day' | 'Week' | 'Month' | 'ThreeMonths'

/** What a feeder has thrown since a midnight of its own. */
export const getFeedUsage = (cloudId: number, range: FeedUsageRange, start: CameraTime) =>
  operation('GET', path`/api/v1/feeder/analytics/${cloudId}/usage`, {
    query: { range, startDate: zonedText(start) },
    answer: FeedAnalyticsDto,
  })

/** Here the offset has no colon, as in "2024-05-01T00:00:00.000-0500". */
const zonedText = (time: CameraTime): string =>
  toIso8601(time).replace(/([+-]\d\d):(\d\d)$/, (_, hours, minutes) => (time.offsetMs === 0 ? 'Z' : hours + minutes))

/** Refused when no program of the feeder has a feeding time. */
export const getFeedDaysLeft = (cloudId: number) =>
  operation('GET', path`/api/v1/feeder/analytics/${cloudId}/days-left`, { answer: FeedDaysLeftModel })

export const getFeederCalibration = (cloudId: number) =>
  operation('GET', path`/api/v1/feeder/calibration/${cloudId}`, { answer: FeederCalibrationStateModel })

/**
 * Ends when the feeder begins to measure. `former` is what it told before: by the time that somebody asks whether it has
 * begun, it may have ended.
 */
const measure = (cloudId: number, how: string, former: FeederCalibrationStateModel | undefined, query = {}) =>
  operation('POST', `${path`/api/v1/feeder/calibration/${cloudId}`}/${how}`, {
    query,
    ifUnclear: async ask => {
      const present = await ask(getFeederCalibration(cloudId))
      if (isMeasuring(present) || (former && !isSameMoment(present, former))) return true
      if (present.updatedOn === undefined) throw new AppFailure('unclear', 'Nobody knows whether it has measured')
      return false
    },
  })

/** Measures the empty hopper, which holds so many pounds when it is full. */
export const setEmptyLevel = (cloudId: number, pounds: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'empty-level', former, { size: pounds })

export const setFullLevel = (cloudId: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'full-level', former)

/** Measures the full hopper of a feeder that knows its empty level from before. */
export const recalibrateNotEmpty = (cloudId: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'recalibrate-not-empty', former)

/** Measures how much there is after a refill. */
export const fillHopper = (cloudId: number, former?: FeederCalibrationStateModel) =>
  measure(cloudId, 'fill-hopper', former)

export const cancelCalibration = (cloudId: number) =>
  operation('POST', path`/api/v1/feeder/calibration/${cloudId}/cancel`, { outlivesPage: true, ifUnclear: 'repeat' })
