/*
 * Tests that startup survives services that can't even be created, and that errors reported
 * afterwards still reach the log.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { reportError } from '../kernel/error_reporting'
import { DependencyScope } from '../kernel/scope'
import { AppNameAndVersion } from '../platform/app_name_and_version'
import { AppLifeCycle } from '../platform/life_cycle'
import { runAppStartupSteps } from './start_up'

// The listeners are added before the life cycle is looked up. If adding them failed, the expected
// life cycle error would never be logged.
beforeEach(() => vi.stubGlobal('addEventListener', vi.fn()))
afterEach(() => vi.unstubAllGlobals())

it('completes even if services fail, and logs the errors', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Returns a factory, so the error is thrown when the service is looked up, not when it is bound.
  const broken = (what: string) => () => {
    throw new Error(`${what} is broken`)
  }
  const root = new DependencyScope('root')
    .bind(AppNameAndVersion, broken('package'))
    .bind(AppLifeCycle, broken('life cycle'))
    .bind(SentryErrorTrackingService, broken('tracking'))
  runAppStartupSteps(root)
  reportError('a later fault', new Error('still heard'))
  const logged = log.mock.calls.join('\n')
  for (const what of ['package', 'life cycle', 'tracking']) expect(logged).toContain(`${what} is broken`)
  expect(logged).toContain('still heard')
})
