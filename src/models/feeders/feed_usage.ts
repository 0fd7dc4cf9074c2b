import * as z from 'zod/mini'
import { createLenientListSchema, roundedDownNumberSchema } from '../json_schemas'

/** Amount of feed dispensed in one period. */
const FeedUsageDto = z.object({
  /** ISO string in the feeder's local time. */
  when: z.string(),
  /** Pounds of feed. The server's field has this misspelled name. */
  consumpion: z.number(),
})
export type FeedUsageDto = Readonly<z.infer<typeof FeedUsageDto>>

export const FeedAnalyticsDto = z.object({ feedUsages: createLenientListSchema(FeedUsageDto, 'feed usage') })

/** Number of days until the hopper is empty. */
export const FeedDaysLeftModel = z.object({ daysLeft: roundedDownNumberSchema })
