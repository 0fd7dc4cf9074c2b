import { ManageStorageType } from '../../domain/devices/settings/settings_model'
import { getStorageErasureQuestion } from '../../domain/devices/storage_erasure_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { deviceTypeOf, hasInternalStorage } from '../../models/camera/device_kind'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ActionRow } from '../../widgets/setting_rows/action_row'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { SettingChoiceRow, SettingSwitchRow } from './setting_rows'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import {
  getDeviceTypeName,
  useDeviceSettingsContext,
  useSettingsAnalyticsTracker,
  useUnappliedChangeHint,
} from './use_setting'

/** Settings for the connection and the storage. */
export function ConnectionAndStorageSettingsGroup() {
  const feedback = useDependency(Feedback)
  const track = useSettingsAnalyticsTracker()
  const { camera, device } = useDeviceSettingsContext()
  const askForQuickConnect = () =>
    feedback.dialog(ConfirmationDialog, {
      title: texts.onDemandQuestion,
      message: texts.onDemandMessage(getDeviceTypeName(camera)),
      action: texts.actionTurnOn,
    })
  return (
    <RowGroup title={texts.groups.connection}>
      <SettingSwitchRow
        of="onDemand"
        name={texts.onDemand}
        hint={deviceTypeOf(camera.model) === 'feeder' ? texts.onDemandHintFeeder : texts.onDemandHint}
        confirm={askForQuickConnect}
        onChanged={isOn => track(isOn ? 'on_demand_activated' : 'on_demand_deactivated')}
      />
      <SettingSwitchRow of="dvrMode" name={texts.dvrMode} hint={texts.dvrModeHint} testId="settings-dvr-switch" />
      <SettingSwitchRow
        of="informationBar"
        name={texts.informationBar}
        hint={texts.informationBarHint}
        testId="settings-info-switch"
      />
      {device.settings.sdFormatRequired !== undefined && <EraseRow />}
      <SettingChoiceRow
        of="manageStorage"
        name={texts.manageStorage}
        isCopyable={false}
        textOf={value => texts.values.manageStorage[value]}
        options={ManageStorageType.members}
      />
    </RowGroup>
  )
}

/** Row with a button to erase the device's storage. The button is pending until the device has erased it. */
function EraseRow() {
  const bloc = useDependency(SettingsBloc)
  const feedback = useDependency(Feedback)
  const track = useSettingsAnalyticsTracker()
  const { device, canChange } = useDeviceSettingsContext()
  const storage = hasInternalStorage(device.model) ? 'internal' : 'card'
  const isRequested = device.settings.sdFormatRequired === true
  const hint = useUnappliedChangeHint(['sdFormatRequired'])

  const erase = async () => {
    track('Device SD Card Issue - Format')
    const isSure = await feedback.dialog(ConfirmationDialog, getStorageErasureQuestion(device.model))
    track(`Device SD Card Issue - Format ${isSure ? 'Confirm' : 'Cancel'}`)
    if (isSure) await bloc.save({ sdFormatRequired: true })
  }
  return (
    <ActionRow
      name={texts.card[storage]}
      hint={hint}
      action={isRequested ? texts.actionErasing : texts.actionErase}
      isPending={isRequested || !canChange}
      onTap={erase}
      testId="settings-erase-button"
    />
  )
}
