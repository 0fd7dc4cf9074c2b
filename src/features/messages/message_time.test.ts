import { afterEach, expect, it } from 'vitest'
import { AppConfig } from '../../kernel/app_config'
import { formatMessageTime } from './message_time'

afterEach(() => {
  AppConfig.userRegion = 'us'
})

it.each([
  ['us', true, '03/05/24 02:07:09 PM'],
  ['eu', false, '05/03/24 14:07:09'],
] as const)('formats the time of a message for the %s region', (region, twelveHours, expected) => {
  AppConfig.userRegion = region
  expect(formatMessageTime(new Date(2024, 2, 5, 14, 7, 9).getTime(), twelveHours)).toBe(expected)
})
