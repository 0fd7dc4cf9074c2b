import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { useDependency, useRouter } from '../../kernel/page_context'
import { ActionRow } from '../../widgets/setting_rows/action_row'
import { openSimCardChangePage } from '../onboarding/onboarding_api'
import { settingsTexts as texts } from './settings_texts'
import { useDeviceSettingsContext } from './use_setting'

/** The carrier of a camera with two SIM cards, and a button to switch to the other card. */
export function DualSimCarrierRow() {
  const router = useRouter()
  const cameras = useDependency(CamerasBloc)
  const { camera } = useDeviceSettingsContext()
  const change = async () => {
    if (await openSimCardChangePage(router, camera)) await cameras.refreshItem(camera.id)
  }
  return (
    <ActionRow
      name={texts.carrier}
      value={texts.values.carrier[camera.carrier ?? 'unknown']}
      action={texts.actionChange}
      onTap={change}
      testId="settings-carrier-button"
      valueKey="settings_carrier"
    />
  )
}
