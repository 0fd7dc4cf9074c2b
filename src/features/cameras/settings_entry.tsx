import { Settings2 } from 'lucide-react'
import { useRouter } from '../../kernel/page_context'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { IconButton } from '../../widgets/touch/button'
import { settingsRoute } from '../settings/settings_routes'
import { camerasTexts as texts } from './cameras_texts'

/** The way from a device's card to its settings, for those who may change them. */
export function SettingsEntry({ camera, className }: { readonly camera: AppCameraModel; readonly className?: string }) {
  const router = useRouter()
  if (!hasPermission(camera, 'changeSettings')) return null
  return (
    <IconButton
      icon={Settings2}
      className={className}
      aria-label={texts.openSettings(camera.name)}
      onClick={() => void router.push(settingsRoute, { camera })}
      data-testid={`deviceList_settings|${camera.name}`}
    />
  )
}
