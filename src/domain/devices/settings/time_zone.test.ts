import { afterEach, expect, it } from 'vitest'
import { AppConfig } from '../../../kernel/app_config'
import { findTimeZoneMatchingPhone, formatTimeZoneLabel, getSelectableTimeZones, timeZoneOf } from './time_zone'

afterEach(() => {
  AppConfig.userRegion = 'us'
})

it('shows a time zone by its usual name in the user’s region, with the UTC offset of that day', () => {
  const winter = Temporal.Instant.from('2026-12-30T10:00:00Z')
  const summer = Temporal.Instant.from('2026-07-30T10:00:00Z')
  expect(timeZoneOf('Europe/Madrid')).toBe('wEurope')
  expect(formatTimeZoneLabel('US/Central', winter)).toBe('Central, UTC−6')
  expect(formatTimeZoneLabel('America/St_Johns', winter)).toBe('Newfoundland, UTC−3:30')
  AppConfig.userRegion = 'eu'
  expect(timeZoneOf('Europe/Madrid')).toBe('madrid')
  expect([formatTimeZoneLabel('Europe/Madrid', winter), formatTimeZoneLabel('Europe/Madrid', summer)]).toEqual([
    'Madrid, UTC+1',
    'Madrid, UTC+2',
  ])
})

it('keeps a zone that it has no name for', () => {
  expect(formatTimeZoneLabel('Mars/Olympus')).toBe('Mars/Olympus')
  expect(getSelectableTimeZones('Mars/Olympus')).toContain('Mars/Olympus')
  expect(getSelectableTimeZones('US/Central')).toHaveLength(6)
})

it.each([
  ['America/Chicago', 'US/Central'],
  ['Pacific/Honolulu', 'US/Hawaii'],
  // Users can't select these time zones in the app, but devices support them.
  ['America/Phoenix', 'US/Arizona'],
  ['America/Halifax', 'Atlantic/Bermuda'],
  ['America/Puerto_Rico', 'America/Barbados'],
  ['Europe/Dublin', 'Europe/London'],
  // Regina has no daylight saving time. Devices support no zone that has Regina's time all year, so the result is a
  // zone with the same time on the tested day. In July, that's Denver's.
  ['America/Regina', 'US/Mountain'],
])('maps the phone’s time zone %s to one that devices know: %s', (phone, device) => {
  expect(findTimeZoneMatchingPhone(phone, Temporal.Instant.from('2026-07-30T10:00:00Z'))).toBe(device)
})
