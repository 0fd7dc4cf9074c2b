/*
 * Renders the share button of a device card and picks its destination from the number of people in
 * the camera's `sharedWith`. The same count decides which page is preloaded on pointer down and
 * which one a click opens, so the two conditions have to stay alike. A click is tracked first, and
 * demo mode then answers it with a message instead of a page.
 */
import { Share2 } from 'lucide-react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { deviceAnalyticsProperties } from '../../domain/devices/device_analytics_properties'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { preloadPage } from '../../kernel/route'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { Button } from '../../widgets/touch/button'
import styles from './device_sharing_button.module.css'
import { shareDevicesRoute, sharedAccessRoute } from './sharing_routes'
import { sharingTexts as texts } from './sharing_texts'

/**
 * Opens the list of people that the device is shared with. If there is nobody yet, opens the page for adding someone.
 */
export function DeviceSharingButton({ camera }: { readonly camera: AppCameraModel }) {
  const { name, sharedWith } = camera
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const cloud = useDependency(CloudProvider)
  // With 0 people there is no badge; 3 shows "3" and 12 shows "9+", while the label and the test
  // attribute still get the exact number.
  const count = sharedWith.length
  const open = () => {
    analytics.track('Device Card_Share', deviceAnalyticsProperties(camera))
    // Demo mode is checked before either route, so a click opens no page there, although pressing
    // has already preloaded one.
    if (cloud.isDemoMode) feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    else if (count > 0) void router.push(sharedAccessRoute, { camera, source: 'camera' })
    else void router.push(shareDevicesRoute, { cameras: [camera], source: 'camera' })
  }
  return (
    <Button
      look="outlined"
      icon={Share2}
      onPointerDown={() => preloadPage(count > 0 ? sharedAccessRoute : shareDevicesRoute)}
      onClick={open}
      {...getTestIdAttributes('deviceList_share', { value: name })}
      aria-label={texts.shareNamed(name, count)}
    >
      {texts.camerasShare}
      {count > 0 && (
        <span
          className={styles.count}
          {...getTestIdAttributes('deviceList_shared_with_count', { value: String(count) })}
        >
          {count > 9 ? '9+' : count}
        </span>
      )}
    </Button>
  )
}
