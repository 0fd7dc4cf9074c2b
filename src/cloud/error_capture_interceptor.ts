import type { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import type { AppFailure } from '../kernel/failure'
import type { CloudRequest, HttpInterceptor } from './http_client'

/**
 * Reports error responses to error tracking. This has to be the first interceptor of each client: if another
 * interceptor came before and recovered from the error, this one wouldn't be called.
 */
export class ErrorCaptureInterceptor implements HttpInterceptor {
  constructor(private readonly errorTracking: SentryErrorTrackingService) {}

  onFailure(failure: AppFailure, request: CloudRequest): undefined {
    if (failure.kind === 'refused' || failure.kind === 'outage')
      this.errorTracking.captureRefusal(failure, request.url.pathname)
  }
}
