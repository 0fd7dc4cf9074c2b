/*
 * Forwards live view events to the shared analytics use case, after adding properties derived from
 * the camera and, if there is one, its status.
 */
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import type { CameraStatusModel } from '../../models/camera/device_status'

/** Sends the analytics events of live views, with the camera's data. */
export class LiveViewAnalyticsUseCase {
  static readonly provided = provideWhileSignedIn(get => new LiveViewAnalyticsUseCase(get(AnalyticsUseCase)))

  constructor(private readonly analytics: Pick<AnalyticsUseCase, 'track'>) {}

  track(name: string, camera: AppCameraModel, properties: AnalyticsProperties = {}, status?: CameraStatusModel): void {
    // Without a status both values are undefined, so callers can track events before one is known.
    const measured = { battery: status?.batteryLevel, freeSpace: status?.sdCardFreeSpace }
    // The caller's properties are spread last, so they win over a device property with the same
    // key.
    this.analytics.track(name, { ...deviceInfoProperties(camera, measured), ...properties })
  }
}
