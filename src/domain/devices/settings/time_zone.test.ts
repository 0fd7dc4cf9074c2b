import { afterEach, expect, it } from 'vitest'
import { AppConfig } from '../../../kernel/app_config'
import { offeredTimeZones, phoneTimeZone, timeZoneLabel, timeZoneOf } from './time_zone'

afterEach(() => {
  AppConfig.userRegion = 'us'
})

it('names a zone as people do where the user lives, with its distance that day', () => {
  const winter = Temporal.Instant.from('2026-12-30T10:00:00Z')
  const summer = Temporal.Instant.from('2026-07-30T10:00:00Z')
  expect(timeZoneOf('Europe/Madrid')).toBe('wEurope')
  expect(timeZoneLabel('US/Central', winter)).toBe('Central, UTC−6')
  expect(timeZoneLabel('America/St_Johns', winter)).toBe('Newfoundland, UTC−3:30')
  AppConfig.userRegion = 'eu'
  expect(timeZoneOf('Europe/Madrid')).toBe('madrid')
  expect([timeZoneLabel('Europe/Madrid', winter), timeZoneLabel('Europe/Madrid', summer)]).toEqual([
    'Madrid, UTC+1',
    'Madrid, UTC+2',
  ])
})

it('keeps a zone that it has no name for', () => {
  expect(timeZoneLabel('Mars/Olympus')).toBe('Mars/Olympus')
  expect(offeredTimeZones('Mars/Olympus')).toContain('Mars/Olympus')
  expect(offeredTimeZones('US/Central')).toHaveLength(6)
})

it.each([
  ['America/Chicago', 'US/Central'],
  ['Pacific/Honolulu', 'US/Hawaii'],
  // They aren't offered, and devices know them all the same.
  ['America/Phoenix', 'US/Arizona'],
  ['America/Halifax', 'Atlantic/Bermuda'],
  ['America/Puerto_Rico', 'America/Barbados'],
  // Devices know no zone at that distance without summer time: in July it's as late as in Denver.
  ['America/Regina', 'US/Mountain'],
])('finds the zone of a phone in %s among those that devices know: %s', (phone, device) => {
  expect(phoneTimeZone(phone, Temporal.Instant.from('2026-07-30T10:00:00Z'))).toBe(device)
})
