import * as z from 'zod/mini'
import { forUsers, ok } from '../family'
import { dayMs, hourMs } from '../world/clock'
import { skyAt } from '../world/sky'

const Question = z.object({
  Latitude: z.number(),
  Longitude: z.number(),
  StartDate: z.string(),
  EndDate: z.string(),
})

const zone = 'America/Chicago'

function rainBetween(from: number, to: number): number {
  let inches = 0
  for (let at = from; at < to; at += hourMs) inches += skyAt(at, zone).rainIn
  return Math.round(inches * 100) / 100
}

/** How much it rains at a place. */
export default forUsers({
  'POST /api/v1/marker-management/rainstation': ({ body }) => {
    const { StartDate, EndDate } = z.parse(Question, body)
    const now = Date.now()
    const [start, end] = [Date.parse(StartDate), Date.parse(EndDate) + dayMs]
    const usual = rainBetween(start, end)
    return ok({
      last24h: rainBetween(now - dayMs, now),
      next72h: rainBetween(now, now + 3 * dayMs),
      yearToDate: rainBetween(Date.UTC(new Date(now).getUTCFullYear(), 0), now),
      rangePast: rainBetween(start, Math.min(end, now)),
      rangeFuture: rainBetween(Math.max(start, now), end),
      tenYearAverage: usual * 0.92,
      thirtyYearAverage: usual * 1.07,
    })
  },
})
