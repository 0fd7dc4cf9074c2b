import { AppLogger } from '../diagnostics/app_logger'
import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { AppConfig, appEnvironmentName } from '../kernel/app_config'
import { appBuildTimeSettings, featureFlagsShownInLog } from '../kernel/build_time_settings'
import { reportedErrorStream } from '../kernel/error_reporting'
import { AppFailure } from '../kernel/failure'
import type { DependencyScope } from '../kernel/scope'
import { AppNameAndVersion } from '../platform/app_name_and_version'
import { AppLifeCycle } from '../platform/life_cycle'

/**
 * Runs the startup steps without waiting for them. If a step fails, the error is logged, and the app opens
 * nevertheless.
 */
export function runAppStartupSteps(root: DependencyScope): void {
  reportedErrorStream.subscribe(({ where, error, kind }) =>
    kind === 'oddity' ? AppLogger.w(where) : report(root, where, error),
  )
  step('main(): filed initDependencies() - AppConfig.loadAppVersion()', () =>
    AppConfig.loadAppVersion(root.get(AppNameAndVersion)),
  )
  step('Failed to watch for uncaught errors', () => catchUncaughtErrors(root))
  logBanner()
  // Error tracking first has to load its code over the network. Errors that occur before that are only in the log.
  step('Failed to initialize error tracking', () => root.get(SentryErrorTrackingService).start(appEnvironmentName))
}

function step(failure: string, run: () => void | Promise<void>): void {
  const fail = (error: unknown) => AppLogger.e(failure, error)
  try {
    run()?.catch(fail)
  } catch (error) {
    fail(error)
  }
}

function catchUncaughtErrors(root: DependencyScope): void {
  addEventListener('error', event => {
    // Ignore this harmless error: it only means that the browser continues measuring in the next frame.
    if (event.message?.startsWith('ResizeObserver loop')) return
    report(root, 'Uncaught error', event.error ?? event.message)
  })
  addEventListener('unhandledrejection', ({ reason }) => {
    // The user has stopped waiting or signed out, so the rest of the action is skipped on purpose.
    if (!(reason instanceof AppFailure && reason.kind === 'cancelled')) report(root, 'Uncaught error', reason)
  })
  root.get(AppLifeCycle).state.subscribe(state => {
    if (state !== 'resumed') void AppLogger.logsStorage.flush()
  })
}

function report(root: DependencyScope, where: string, error: unknown): void {
  AppLogger.e(where, error)
  try {
    root.get(SentryErrorTrackingService).capture(error)
  } catch (cause) {
    AppLogger.w(`Failed to report an error: ${cause}`)
  }
}

function logBanner(): void {
  AppLogger.i(
    [
      `Environment: version - ${appEnvironmentName}`,
      ` dynamic cloud url - ${AppConfig.hostUrl ?? ''}`,
      ` constant cloud url - ${AppConfig.lookupHost}`,
    ].join(', \n'),
  )
  const features = Object.entries(featureFlagsShownInLog).map(([name, isOn]) => `${name} - ${isOn},\n         `)
  AppLogger.i(`Features: ${features.join('')}`)
  const { mapBoxAccessToken, mixPannelToken, aerisApiKey, weatherUrl, weatherKey, monthlySatelliteApiKey } =
    appBuildTimeSettings
  const markerDeeplinkUrl = `${AppConfig.webHost}/open-app/markers?markerId=`
  const shown = { mapBoxAccessToken, mixPannelToken, aerisApiKey, weatherUrl, weatherKey, markerDeeplinkUrl }
  const tokens = Object.entries({ ...shown, monthlySatelliteApiKey })
  AppLogger.i(`Tokens: ${tokens.map(([name, token]) => `${name} - ${maskToken(token)}`).join(', \n ')}`)
}

/** Shows only the last characters, enough to distinguish tokens. */
function maskToken(token: string): string {
  if (token === '') return ''
  return token.length < 3 ? '***' : `***${token.length === 3 ? token.slice(2) : token.slice(-3)}`
}
