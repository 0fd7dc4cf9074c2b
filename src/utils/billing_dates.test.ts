/*
 * Runs the billing date functions in zones west and east of UTC, where a date read in the phone's
 * zone could be a day off.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { formatBillingDate, getBillingDateFromEpochMs, getDaysUntilDate, parseBillingDate } from './billing_dates'

afterEach(() => vi.unstubAllEnvs())

describe.each(['America/Chicago', 'Europe/Berlin', 'Pacific/Auckland'])('a charge in %s', zone => {
  it('is on the server’s date, also at the end of a month', () => {
    vi.stubEnv('TZ', zone)
    // Months count from 0, so 4 is May. In Chicago, this moment is still 30 April, 19:00.
    expect(formatBillingDate(getBillingDateFromEpochMs(Date.UTC(2024, 4, 1)))).toBe('May-\u206001-\u20602024')
    expect(parseBillingDate('2024-05-01T00:00:00Z')?.toString()).toBe('2024-05-01')
    expect(parseBillingDate('soon')).toBeUndefined()
  })

  it('is a number of calendar days away, regardless of daylight saving time', () => {
    vi.stubEnv('TZ', zone)
    // Chicago's clocks change on 10 March, so these 3 days have only 71 hours there.
    expect(
      getDaysUntilDate(getBillingDateFromEpochMs(Date.UTC(2024, 2, 12)), Temporal.PlainDate.from('2024-03-09')),
    ).toBe(3)
  })
})
