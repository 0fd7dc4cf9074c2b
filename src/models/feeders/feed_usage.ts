import * as z from 'zod/mini'
import { listOf, whole } from '../json'

/** What a feeder threw in one stretch of time. */
const FeedUsageDto = z.object({
  /** ISO text by the feeder's clock. */
  when: z.string(),
  /** In pounds. The word is the cloud's. */
  consumpion: z.number(),
})
export type FeedUsageDto = Readonly<z.infer<typeof FeedUsageDto>>

export const FeedAnalyticsDto = z.object({ feedUsages: listOf(FeedUsageDto, 'feed usage') })

/** How long the feed will last if nothing changes. */
export const FeedDaysLeftModel = z.object({ daysLeft: whole })
