import { expect, test } from 'vitest'
import { AppFailure, type FailureKind } from '../../../kernel/failure'
import { classifyImeiCheckError } from './check_imei_use_case'

test.each<[FailureKind, string | undefined, string, number?]>([
  ['refused', 'DeviceBelongsToEURegion', 'deviceBelongsToEURegion'],
  ['refused', 'DeviceDoesNotExist', 'invalidImei'],
  ['refused', 'UnableToVerifyDevice', 'unableToVerifyDevice', 403],
  // These errors don't mean that the IMEI is invalid.
  ['refused', 'AccessDenied', 'cloudFailed', 403],
  ['refused', 'TokenExpired', 'cloudFailed', 401],
  ['refused', undefined, 'cloudFailed', 400],
  ['unreachable', undefined, 'noAnswer'],
  ['cancelled', undefined, 'noAnswer'],
  ['outage', undefined, 'cloudFailed'],
  ['unreadable', undefined, 'cloudFailed'],
])('maps the failure %s with code %s to the problem %s', (kind, code, problem, status = 400) => {
  expect(classifyImeiCheckError(new AppFailure(kind, 'test', { code, status }))).toBe(problem)
})
