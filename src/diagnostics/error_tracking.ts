import { AppConfig, httpHeaderAndAnalyticsPrefix } from '../kernel/app_config'
import { AppFailure } from '../kernel/failure'
import { Router } from '../kernel/router'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { CrashReporter, type ErrorReportTags } from './crash_reporter'
import { EventThrottleService } from './event_throttle'
import { Gatekeeper } from './feature_flags/gatekeeper'

/**
 * Names of the features in error reports, by segment of the page's path. If a path contains several of these
 * segments, the last one determines the name.
 */
const features: Readonly<Record<string, string>> = {
  gallery: 'gallery',
  camera_map: 'camera_map',
  map: 'camera_map',
  cameras: 'cameras',
  live_view: 'live_view',
  onboard: 'onboarding',
  wizard: 'onboarding',
  vovariri: 'vovariri',
  subscription: 'subscription',
  plans: 'subscription',
  account: 'account',
  settings: 'settings',
  tracker: 'photo_tracker',
  heat_map_calendar: 'heatmap',
  messageCenter: 'messages',
  'support-chat': 'support_chat',
  auth: 'auth',
  login: 'auth',
  splash: 'splash',
}

const loginPath = '/api/v1/location-lookup/login'

/** Errors that aren't reported, such as lost connections. */
const harmless: readonly ((error: unknown, text: string) => boolean)[] = [
  error => error === 'stopLoadMoreEvent',
  error => error instanceof AppFailure && error.kind !== 'unexpected',
  // Only ignore a failed `import()` while offline. If it fails online, files of the release are missing, which has to
  // be reported.
  (_, text) => text.includes('dynamically imported module') && !navigator.onLine,
  (_, text) =>
    /Failed to fetch(?! dynamically)|Load failed|NetworkError when attempting|network connection was lost/.test(text),
  // The map service can't be reached, or has an outage.
  (_, text) => /Map service: (no data|408|425|429|5\d\d)/.test(text),
  (_, text) => /\b(AuthError|CameraSharingError|CardsError)\b/.test(text),
]

/**
 * Decides which errors to report: none before the region is known, none of EU users, none while the feature flag is
 * off, no harmless ones, and repeated ones only rarely. Before a sign-in, the region of the phone's time zone counts.
 */
export class SentryErrorTrackingService {
  static readonly provided = provideWhileAppIsOpen(
    get =>
      new SentryErrorTrackingService(
        get(CrashReporter),
        new EventThrottleService(),
        get(Gatekeeper),
        () => get(Router).currentRoutePath,
      ),
  )

  userId: string | undefined
  #isRegionKnown = false

  constructor(
    private readonly reporter: CrashReporter,
    private readonly throttle: EventThrottleService,
    private readonly gatekeeper: Gatekeeper,
    private readonly currentRoute: () => string,
  ) {}

  start(environment: string): Promise<void> {
    return this.reporter.start(environment)
  }

  /** Call this when `AppConfig` contains the user's region. */
  applyRegion(): void {
    this.#isRegionKnown = true
  }

  capture(error: unknown): void {
    if (!harmless.some(isHarmless => isHarmless(error, String(error)))) this.#send(error, {})
  }

  /** Reports an error response of the server if it is the response to a sign-in. Ignores all others. */
  captureRefusal(failure: AppFailure, path: string): void {
    if (!path.endsWith(loginPath)) return
    this.#send(failure, {
      [`${httpHeaderAndAnalyticsPrefix}.auth_action`]: 'login',
      [`${httpHeaderAndAnalyticsPrefix}.auth_http_status`]: String(failure.status ?? 'No code'),
      ...(this.userId ? { [`${httpHeaderAndAnalyticsPrefix}.auth_user_id`]: this.userId } : {}),
    })
  }

  #send(error: unknown, tags: ErrorReportTags): void {
    if (!this.#isRegionKnown || AppConfig.region !== 'us' || !this.gatekeeper.isOn('sentry')) return
    const fingerprint = fingerprintOf(error)
    const decision = this.gatekeeper.isOn('sentryEventThrottle') ? this.throttle.decide(fingerprint) : 'send'
    if (decision === 'drop') return
    const marker = {
      [`${httpHeaderAndAnalyticsPrefix}.throttled`]: 'true',
      [`${httpHeaderAndAnalyticsPrefix}.throttle_fingerprint`]: fingerprint,
    }
    const route = this.currentRoute()
    this.reporter.report(error, {
      ...tags,
      ...(decision === 'sendThrottledMarker' ? marker : {}),
      [`${httpHeaderAndAnalyticsPrefix}.feature`]: getFeatureNameFromRoute(route),
      [`${httpHeaderAndAnalyticsPrefix}.route`]: route,
      [`${httpHeaderAndAnalyticsPrefix}.error_type`]: errorType(error),
      [`${httpHeaderAndAnalyticsPrefix}.platform`]: 'android',
      [`${httpHeaderAndAnalyticsPrefix}.app_version`]: AppConfig.version,
    })
  }
}

export function getFeatureNameFromRoute(route: string): string {
  return (
    route
      .split('/')
      .map(segment => features[segment])
      .findLast(feature => feature !== undefined) ?? 'unknown'
  )
}

function fingerprintOf(error: unknown): string {
  if (error instanceof AppFailure) return `failure|${error.kind}|${error.status}|${error.message}`
  if (!(error instanceof Error)) return `unknown|${error}`
  const [line = ''] = error.message.split(/[\r\n]/)
  const frame = error.stack?.split('\n').find(text => /^\s*at |@/.test(text))
  return [error.name, line, frame?.trim()].filter(Boolean).join('|')
}

function errorType(error: unknown): string {
  if (error instanceof AppFailure) {
    if (error.kind === 'outage' && (error.status ?? 500) >= 500) return 'server'
    return ['refused', 'outage', 'unexpected'].includes(error.kind) ? 'app_logic' : 'network'
  }
  if (error instanceof DOMException) return 'platform'
  return error instanceof TypeError || error instanceof RangeError || error instanceof ReferenceError
    ? 'runtime'
    : 'unknown'
}
