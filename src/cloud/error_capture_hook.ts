import type { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import type { AppFailure } from '../kernel/failure'
import type { CloudRequest, Hook } from './http_client'

/** Stands first in every client's list, so that it sees a refusal before anyone repairs it. */
export class ErrorCaptureHook implements Hook {
  constructor(private readonly errorTracking: SentryErrorTrackingService) {}

  onFailure(failure: AppFailure, request: CloudRequest): undefined {
    if (failure.kind === 'refused' || failure.kind === 'outage')
      this.errorTracking.captureRefusal(failure, request.url.pathname)
  }
}
