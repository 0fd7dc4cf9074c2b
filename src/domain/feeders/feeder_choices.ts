import * as z from 'zod/mini'
import { FeedingSpeed } from '../../models/feeders/feeder_program'
import { userChoice } from '../../storage/choices'

// What the app remembers of each feeder, by its id.

/** In pounds. */
const usualHopperSize = 300

/** So long a feeder can throw at a time. */
export const feedingSeconds = { min: 5, max: 60 }
export const lastSeconds = (id: string) => userChoice(`feederDuration_${id}`, z.number(), 8)
export const lastSpeed = (id: string) => userChoice(`feederSpeed_${id}`, FeedingSpeed.or('mid'), 'mid')
/** What somebody has chosen while calibrating, in pounds. */
export const lastHopperSize = (id: string) => userChoice(`feederHopperSize_${id}`, z.number(), usualHopperSize)
/** How often measuring has failed in a row. */
export const calibrationErrors = (id: string) => userChoice(`feederErrorCount_${id}`, z.number(), 0)
