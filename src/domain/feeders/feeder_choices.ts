import * as z from 'zod/mini'
import { FeedingSpeed } from '../../models/feeders/feeder_program'
import { userChoice } from '../../storage/choices'

// Choices that are stored for each feeder, by its ID.

/** Default for the hopper's capacity in pounds, used until the user has chosen one. */
const defaultHopperSize = 300

/** Limits for the duration of a feeding. */
export const feedingSecondsRange = { min: 5, max: 60 }
export const lastFeedingSeconds = (id: string) => userChoice(`feederDuration_${id}`, z.number(), 8)
export const lastFeedingSpeed = (id: string) => userChoice(`feederSpeed_${id}`, FeedingSpeed.or('mid'), 'mid')
/** The hopper's capacity as chosen during the last calibration, in pounds. */
export const lastHopperSize = (id: string) => userChoice(`feederHopperSize_${id}`, z.number(), defaultHopperSize)
/** Number of failed calibration measurements in a row. */
export const failedMeasurementCount = (id: string) => userChoice(`feederErrorCount_${id}`, z.number(), 0)
