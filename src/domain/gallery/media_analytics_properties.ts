import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/**
 * Analytics properties of a media item and its camera. `extended` adds details such as the camera's storage and
 * firmware, for analytics events about a request to the camera.
 */
export function mediaAnalyticsProperties(
  item: GalleryItemModel,
  camera: AppCameraModel | undefined,
  set: 'short' | 'extended' = 'short',
): AnalyticsProperties {
  const device = deviceInfoProperties(camera)
  const common = {
    'Device IMEI': device['Device IMEI'],
    Model: device.Model,
    'Subscription Status': camera?.subscription?.subscriptionStatus ?? '',
    'Device Bettery Level': device['Device Battery level'],
  }
  const extended = {
    'Storage Level': device['Storage Level'],
    'Solar Battery Level': device['Solar Battery Level'],
    'Camera S/W version': device['Camera S/W version'],
    'Media Type': item.type ?? '',
    'Image GUID': item.imageGuid,
  }
  return {
    ...common,
    ...(set === 'extended' && extended),
    'Network Level': camera ? device['Network level'] : '',
    'User Type': device['User Type'],
    'Photo Type': /^hei[cf]$/i.test(item.fileExtension ?? '') ? 'HEIF' : 'JPG',
  }
}
