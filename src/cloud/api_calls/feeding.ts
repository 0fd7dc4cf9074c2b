import { AppFailure } from '../../kernel/failure'
import { isFeederIdle } from '../../models/camera/feeder_state'
import { FeedAnalyticsDto, FeedDaysLeftModel } from '../../models/feeders/feed_usage'
import { FeedingSpeed } from '../../models/feeders/feeder_program'
import { formatIso8601, type TimeWithUtcOffset } from '../../utils/camera_time'
import { buildApiPath, defineApiCall } from '../api_call'
import { getFeederStates } from './feeders'

// Feeders are identified by their cloud IDs.

/**
 * Starts a feeding. Resolves when the server has accepted the request. Never repeat the request: the feeder could feed
 * twice.
 */
export const feedNow = (cloudId: number, seconds: number, speed: FeedingSpeed) =>
  defineApiCall('POST', '/api/v1/feeder/feed', {
    query: { deviceId: String(cloudId), duration: seconds, speed: FeedingSpeed.toWire(speed) },
    ifOutcomeUnknown: async ask => {
      const [feeder] = await ask(getFeederStates([cloudId]))
      // An idle feeder may have finished feeding already, or never have got the request: the outcome stays unknown.
      if (!feeder || isFeederIdle(feeder.state)) throw new AppFailure('unclear', 'Nobody knows whether it has fed')
      return true
    },
  })

export type FeedUsagePeriodLength = 'Day' | 'Week' | 'Month' | 'ThreeMonths'

/** Amount of feed dispensed since `start`, a midnight in the feeder's local time. */
export const getFeedUsage = (cloudId: number, range: FeedUsagePeriodLength, start: TimeWithUtcOffset) =>
  defineApiCall('GET', buildApiPath`/api/v1/feeder/analytics/${cloudId}/usage`, {
    query: { range, startDate: zonedText(start) },
    responseSchema: FeedAnalyticsDto,
  })

/** ISO 8601 with an offset without a colon, as this endpoint expects: "2024-05-01T00:00:00.000-0500". */
const zonedText = (time: TimeWithUtcOffset): string =>
  formatIso8601(time).replace(/([+-]\d\d):(\d\d)$/, (_, hours, minutes) =>
    time.offsetMs === 0 ? 'Z' : hours + minutes,
  )

/** Days until the hopper is empty. Rejects if none of the feeder's programs has a feeding time. */
export const getFeedDaysLeft = (cloudId: number) =>
  defineApiCall('GET', buildApiPath`/api/v1/feeder/analytics/${cloudId}/days-left`, {
    responseSchema: FeedDaysLeftModel,
  })
