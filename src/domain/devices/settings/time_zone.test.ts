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

it('finds the phone’s zone among those that devices know, by how far it is from UTC all year', () => {
  expect(phoneTimeZone('America/Chicago')).toBe('US/Central')
  expect(phoneTimeZone('Pacific/Honolulu')).toBe('US/Hawaii')
  // It has no summer time, which a device in the next zone would take part in.
  expect(phoneTimeZone('America/Phoenix')).toBeUndefined()
})
