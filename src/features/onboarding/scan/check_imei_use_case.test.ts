import { expect, test } from 'vitest'
import { AppFailure, type FailureKind } from '../../../kernel/failure'
import { codeProblemOf } from './check_imei_use_case'

test.each<[FailureKind, string | undefined, string]>([
  ['refused', 'DeviceBelongsToEURegion', 'deviceBelongsToEURegion'],
  ['refused', 'DeviceDoesNotExist', 'invalidImei'],
  // Only the cloud's own no says something of the number.
  ['unreachable', undefined, 'noAnswer'],
  ['cancelled', undefined, 'noAnswer'],
  ['outage', undefined, 'cloudFailed'],
  ['unreadable', undefined, 'cloudFailed'],
])('%s, %s: %s', (kind, code, problem) => {
  expect(codeProblemOf(new AppFailure(kind, 'test', { code }))).toBe(problem)
})
