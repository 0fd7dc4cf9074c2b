import * as z from 'zod/mini'
import { forUsers, ok } from '../family'
import { dayMs, hourMs } from '../world/clock'
import { skyAt } from '../world/sky'

const RainRequest = z.object({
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

/** The rainfall at a location, in inches: measured, forecast and on average. */
export default forUsers({
  'POST /api/v1/marker-management/rainstation': ({ body }) => {
    const { StartDate, EndDate } = z.parse(RainRequest, body)
    const now = Date.now()
    const [start, end] = [Date.parse(StartDate), Date.parse(EndDate) + dayMs]
    const total = rainBetween(start, end)
    return ok({
      last24h: rainBetween(now - dayMs, now),
      next72h: rainBetween(now, now + 3 * dayMs),
      yearToDate: rainBetween(Date.UTC(new Date(now).getUTCFullYear(), 0), now),
      rangePast: rainBetween(start, Math.min(end, now)),
      rangeFuture: rainBetween(Math.max(start, now), end),
      tenYearAverage: total * 0.92,
      thirtyYearAverage: total * 1.07,
    })
  },
})
