import { Settings2 } from 'lucide-react'
import { useEffect } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { useActiveStatusEvents } from '../../../domain/devices/status_events/use_active_status_events'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { preloadPage } from '../../../kernel/route'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { deviceKindName } from '../../../models/camera/device_kind'
import { DotWidget } from '../../../widgets/icons/dot_widget'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { deviceSettingsRoute } from '../../settings/settings_routes'
import { camerasTexts as texts } from '../cameras_texts'

/**
 * A button that opens a device's settings. It has a dot if the user can install new firmware there. Loads the cached
 * settings in advance, so that the page can show them at once.
 */
export function DeviceSettingsButton({ camera }: { readonly camera: AppCameraModel }) {
  const { id, imei, model, name } = camera
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const settings = useDependency(SettingsUseCase)
  useEffect(() => void settings.loadCached(id), [settings, id])
  const hasNewFirmware = useActiveStatusEvents(id).includes('newFW') && hasPermission(camera, 'firmwareUpdate')
  const open = () => {
    analytics.track('Settings', { 'Device Type': deviceKindName(model), 'IMEI Number': imei })
    void router.push(deviceSettingsRoute, { camera })
  }
  return (
    <Button
      look="outlined"
      // Loads the page while the finger is still on the button.
      onPointerDown={() => preloadPage(deviceSettingsRoute)}
      onClick={open}
      {...getTestIdAttributes('deviceList_settings', { value: name })}
      aria-label={hasNewFirmware ? texts.openSettingsForUpdate(name) : texts.openSettings(name)}
    >
      <DotWidget isShown={hasNewFirmware} label={texts.updateAvailable}>
        <Icon of={Settings2} size={20} />
      </DotWidget>
      {texts.settings}
    </Button>
  )
}
