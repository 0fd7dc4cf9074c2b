import { Settings2 } from 'lucide-react'
import { marked } from '../../kernel/labels'
import { useRouter } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { Button } from '../../widgets/touch/button'
import { settingsRoute } from '../settings/settings_routes'
import { camerasTexts as texts } from './cameras_texts'

/** The way to a device's settings. */
export function SettingsButton({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  return (
    <Button
      look="outlined"
      icon={Settings2}
      onClick={() => void router.push(settingsRoute, { camera })}
      {...marked('deviceList_settings', { value: camera.name })}
      aria-label={texts.openSettings(camera.name)}
    >
      {texts.settings}
    </Button>
  )
}
