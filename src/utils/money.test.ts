/*
 * Checks amounts, thousands separators and billing dates under different locales, regions and time
 * zones. The tests change the shared `AppConfig`, so the hook after each test restores the US
 * values.
 */
import { afterEach, expect, it } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { formatBillingDate, getBillingDateFromEpochMs, getDaysUntilDate, parseBillingDate } from './billing_dates'
import { formatMoney } from './money'
import { addThousandsSeparators } from './text'

afterEach(() => void Object.assign(AppConfig, { currency: 'USD', numberLocale: 'en-US', userRegion: 'us' }))

// 11.000000000000002 rounds to 1100 cents, so no cents are shown. -0.001 is less than half a cent
// and is formatted as 0. The invalid currency `nothing` makes `Intl` throw, which leads to the US
// format with the app's currency.
it.each([
  ['en-US', 'USD', 10, '$10'],
  ['en-US', 'USD', 10.5, '$10.50'],
  ['en-US', 'USD', 11.000000000000002, '$11'],
  ['en-US', 'USD', -0.001, '$0'],
  ['en-US', undefined, -8, '−$8'],
  ['de-DE', 'EUR', 1234.5, '1.234,50 €'],
  ['en-GB', 'GBP', 9.6, '£9.60'],
  ['en-US', 'nothing', 3, '$3'],
])('formats an amount: %s %s %d', (numberLocale, currency, amount, text) => {
  AppConfig.numberLocale = numberLocale
  // `Intl` separates the amount from "€" with a non-breaking space, so whitespace is made plain
  // before comparing.
  expect(formatMoney(amount, currency).replace(/\s/g, ' ')).toBe(text)
})

it('separates thousands with a thin space where commas are read as decimal commas', () => {
  expect([999, 1000, 1234567].map(addThousandsSeparators)).toEqual(['999', '1,000', '1,234,567'])
  AppConfig.userRegion = 'eu'
  expect([999, 1000, 1234567].map(addThousandsSeparators)).toEqual(['999', '1\u202f000', '1\u202f234\u202f567'])
})

it.each(['America/Chicago', 'Europe/Berlin', 'Pacific/Auckland'])('a charge has the same day in %s', zone => {
  const previousZone = process.env.TZ
  process.env.TZ = zone
  try {
    // Midnight UTC on 1 May is still 30 April in Chicago, so a day read in the phone's zone would
    // fail here.
    const day = getBillingDateFromEpochMs(Date.UTC(2024, 4, 1))
    expect(formatBillingDate(day)).toBe('May-\u206001-\u20602024')
    expect(parseBillingDate('2024-05-01T00:00:00Z')?.equals(day)).toBe(true)
    AppConfig.userRegion = 'eu'
    expect(formatBillingDate(day)).toBe('01-\u2060May-\u20602024')
    // The clocks change within these days.
    expect(getDaysUntilDate(Temporal.PlainDate.from('2024-03-12'), Temporal.PlainDate.from('2024-03-09'))).toBe(3)
  } finally {
    process.env.TZ = previousZone
  }
})
