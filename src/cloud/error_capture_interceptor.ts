import type { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import type { AppFailure } from '../kernel/failure'
import type { CloudRequest, HttpInterceptor } from './http_client'

/**
 * Reports error responses to error tracking. This has to be the first interceptor of each HTTP client. Otherwise,
 * another interceptor could recover from the error first, and it wouldn't be reported.
 */
export class ErrorCaptureInterceptor implements HttpInterceptor {
  constructor(private readonly errorTracking: SentryErrorTrackingService) {}

  onFailure(failure: AppFailure, request: CloudRequest): undefined {
    if (failure.kind === 'refused' || failure.kind === 'outage')
      this.errorTracking.captureRefusal(failure, request.url.pathname)
  }
}
