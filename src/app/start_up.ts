import { AppLogger } from '../diagnostics/app_logger'
import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { AppConfig, buildEnvironmentTag } from '../kernel/app_config'
import { faults } from '../kernel/faults'
import type { Scope } from '../kernel/scope'
import { buildFeatures, settings } from '../kernel/settings'
import { LifeCycle } from '../platform/life_cycle'
import { addMissingAbilities } from '../platform/older_phones'
import { PackageInfo } from '../platform/package_info'
import { KeyValueStore } from '../storage/key_value_store'

const stepLimitMs = 3000

/** Prepares what everything later relies on. No step, failing or hanging, keeps the app from opening. */
export async function startUp(root: Scope): Promise<void> {
  addMissingAbilities()
  faults.subscribe(({ where, error }) => report(root, where, error))
  // Opens beside the rest: who needs it waits for it.
  void step('Failed to open the local database', () => root.get(KeyValueStore).open())
  // A part of the app's own code that no page works without: on a slow line it may take as long as the rest.
  await loadTemporal().catch(error => AppLogger.e('Time zones could not be loaded', error))
  await step('main(): filed initDependencies() - AppConfig.loadAppVersion()', () =>
    AppConfig.loadAppVersion(root.get(PackageInfo)),
  )
  await step('Failed to watch for uncaught errors', () => catchUncaughtErrors(root))
  logBanner()
  // Nobody waits for it: its code comes over the network, and errors from before are in the log.
  void step('Failed to initialize error tracking', () =>
    root.get(SentryErrorTrackingService).start(buildEnvironmentTag),
  )
}

async function step(failure: string, run: () => unknown): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    const limit = new Promise((_, reject) => {
      timer = setTimeout(() => reject(new Error(`no end after ${stepLimitMs} ms`)), stepLimitMs)
    })
    await Promise.race([run(), limit])
  } catch (error) {
    AppLogger.e(failure, error)
  } finally {
    clearTimeout(timer)
  }
}

/** Newer browsers know the date types themselves; only the others load them. */
async function loadTemporal(): Promise<void> {
  if (!('Temporal' in globalThis)) await import('temporal-polyfill/global')
}

function catchUncaughtErrors(root: Scope): void {
  addEventListener('error', event => report(root, 'Uncaught error', event.error ?? event.message))
  addEventListener('unhandledrejection', event => report(root, 'Uncaught error', event.reason))
  root.get(LifeCycle).state.subscribe(state => {
    if (state !== 'resumed') void AppLogger.logsStorage.flush()
  })
}

function report(root: Scope, where: string, error: unknown): void {
  AppLogger.e(where, error)
  try {
    root.get(SentryErrorTrackingService).capture(error)
  } catch (cause) {
    AppLogger.w(`Error tracking is out of order: ${cause}`)
  }
}

function logBanner(): void {
  AppLogger.i(
    [
      `Environment: version - ${buildEnvironmentTag}`,
      ` dynamic cloud url - ${AppConfig.hostUrl ?? ''}`,
      ` constant cloud url - ${AppConfig.lookupHost}`,
    ].join(', \n'),
  )
  const features = Object.entries(buildFeatures).map(([name, isOn]) => `${name} - ${isOn},\n         `)
  AppLogger.i(`Features: ${features.join('')}`)
  const { mapBoxAccessToken, mixPannelToken, aerisApiKey, weatherUrl, weatherKey, monthlySatelliteApiKey } = settings
  const markerDeeplinkUrl = `${AppConfig.webHost}/open-app/markers?markerId=`
  const shown = { mapBoxAccessToken, mixPannelToken, aerisApiKey, weatherUrl, weatherKey, markerDeeplinkUrl }
  const tokens = Object.entries({ ...shown, monthlySatelliteApiKey })
  AppLogger.i(`Tokens: ${tokens.map(([name, token]) => `${name} - ${maskToken(token)}`).join(', \n ')}`)
}

/** Enough to tell two tokens apart, too little to use one. */
function maskToken(token: string): string {
  if (token === '') return ''
  return token.length < 3 ? '***' : `***${token.length === 3 ? token.slice(2) : token.slice(-3)}`
}
