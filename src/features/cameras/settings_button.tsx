import { Settings2 } from 'lucide-react'
import { useEffect } from 'react'
import { SettingsUseCase } from '../../domain/devices/settings/settings_use_case'
import { marked } from '../../kernel/labels'
import { useInstance, useRouter } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { Button } from '../../widgets/touch/button'
import { settingsRoute } from '../settings/settings_routes'
import { camerasTexts as texts } from './cameras_texts'

/** The way to a device's settings. What the phone knows of them is at hand before the tap. */
export function SettingsButton({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  const settings = useInstance(SettingsUseCase)
  const { id, name } = camera
  useEffect(() => void settings.known(id), [settings, id])
  return (
    <Button
      look="outlined"
      icon={Settings2}
      // A finger takes a moment to leave the button again.
      onPointerDown={() => void settingsRoute.load().catch(() => {})}
      onClick={() => void router.push(settingsRoute, { camera })}
      {...marked('deviceList_settings', { value: name })}
      aria-label={texts.openSettings(name)}
    >
      {texts.settings}
    </Button>
  )
}
