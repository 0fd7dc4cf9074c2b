import * as z from 'zod/mini'
import { FeedingSpeed } from '../../models/feeders/feeder_program'
import { defineUserPreference } from '../../storage/preference_store'

// Choices that are stored for each feeder, by its ID.

/** Default for the hopper's capacity in pounds, used until the user has chosen one. */
const defaultHopperSize = 300

export const feedingDurationRangeSeconds = { min: 5, max: 60 }
export const defineFeedingDurationPreference = (id: string) =>
  defineUserPreference(`feederDuration_${id}`, z.number(), 8)
export const defineFeedingSpeedPreference = (id: string) =>
  defineUserPreference(`feederSpeed_${id}`, FeedingSpeed.or('mid'), 'mid')
/** The hopper's capacity as chosen during the last calibration, in pounds. */
export const defineHopperCapacityPreference = (id: string) =>
  defineUserPreference(`feederHopperSize_${id}`, z.number(), defaultHopperSize)
/** The stored value is the number of failed calibration measurements in a row. */
export const defineFailedCalibrationCountPreference = (id: string) =>
  defineUserPreference(`feederErrorCount_${id}`, z.number(), 0)
