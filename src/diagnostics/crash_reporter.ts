import { AppConfig } from '../kernel/app_config'
import { appBuildTimeSettings } from '../kernel/build_time_settings'
import { maskUriForErrorReport } from './url_masker'

export type ErrorReportTags = Readonly<Record<string, string>>

/** Third-party service for error reports. */
export abstract class CrashReporter {
  abstract start(environment: string): Promise<void>
  abstract report(error: unknown, tags: ErrorReportTags): void
}

/** Used if no service is configured. Keeps the latest reports in memory. */
export class InMemoryCrashReporter extends CrashReporter {
  readonly reports: { error: unknown; tags: ErrorReportTags }[] = []

  async start(): Promise<void> {}

  report(error: unknown, tags: ErrorReportTags): void {
    this.reports.push({ error, tags })
    if (this.reports.length > 50) this.reports.shift()
  }
}

const unwantedIntegrations = ['GlobalHandlers', 'BrowserApiErrors', 'BrowserSession', 'Dedupe']

class SentryCrashReporter extends CrashReporter {
  #capture: typeof import('@sentry/browser').captureException | undefined

  async start(environment: string): Promise<void> {
    // Named imports keep the rest of the package out of the build, such as its session recorder.
    const { captureException, init } = await import('@sentry/browser')
    init({
      dsn: appBuildTimeSettings.errorTrackingDsn,
      environment,
      // The service finds the source maps of this version by this name.
      release: AppConfig.version,
      tracesSampleRate: 0.05,
      // Keeps the service from storing the user's IP address.
      dataCollection: { userInfo: false },
      // `SentryErrorTrackingService` decides which errors to send. Remove integrations that catch or drop errors
      // themselves.
      integrations: defaults => defaults.filter(({ name }) => !unwantedIntegrations.includes(name)),
      beforeBreadcrumb(breadcrumb) {
        // The arguments of a console call are already in the breadcrumb's message.
        const { url, arguments: _, ...data } = breadcrumb.data ?? {}
        return { ...breadcrumb, data: typeof url === 'string' ? { ...data, url: maskUriForErrorReport(url) } : data }
      },
      beforeSend(event) {
        const url = event.request?.url
        return url ? { ...event, request: { ...event.request, url: maskUriForErrorReport(url) } } : event
      },
    })
    this.#capture = captureException
  }

  report(error: unknown, tags: ErrorReportTags): void {
    this.#capture?.(error, { tags })
  }
}

export function createCrashReporter(): CrashReporter {
  return appBuildTimeSettings.errorTrackingDsn ? new SentryCrashReporter() : new InMemoryCrashReporter()
}
