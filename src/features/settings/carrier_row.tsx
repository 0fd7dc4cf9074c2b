import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { useInstance, useRouter } from '../../kernel/page_context'
import { activationOf } from '../../models/camera/activation_model'
import { ActionRow } from '../../widgets/setting_rows/action_row'
import { simRoute } from '../onboarding/onboarding_routes'
import { settingsTexts as texts } from './settings_texts'
import { useSettingsView } from './use_setting'

/** Of a camera with room for two SIM cards: which of them it uses. */
export function CarrierRow() {
  const router = useRouter()
  const cameras = useInstance(CamerasBloc)
  const { camera } = useSettingsView()
  const change = async () => {
    const activation = activationOf(camera, 'simChange')
    if ((await router.push(simRoute, { activation, present: camera.carrier ?? 'unknown' })) === 'successful') {
      await cameras.refreshItem(camera.id)
    }
  }
  return (
    <ActionRow
      name={texts.carrier}
      value={texts.values.carrier[camera.carrier ?? 'unknown']}
      action={texts.actionChange}
      onTap={change}
      testId="settings-carrier-button"
    />
  )
}
