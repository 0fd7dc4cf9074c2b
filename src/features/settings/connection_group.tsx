import { ManageStorageType } from '../../domain/devices/settings/settings_model'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { deviceTypeOf, hasInternalStorage } from '../../models/camera/device_kind'
import { QuestionDialog } from '../../widgets/frames/question_dialog'
import { ActionRow } from '../../widgets/setting_rows/action_row'
import { Group, MemberChoice, MemberSwitch } from './setting_controls'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import { deviceWord, useSettingsTracking, useSettingsView } from './use_setting'

/** Settings for the connection and the storage. */
export function ConnectionGroup() {
  const feedback = useInstance(Feedback)
  const track = useSettingsTracking()
  const { camera, device } = useSettingsView()
  const askForQuickConnect = () =>
    feedback.dialog(QuestionDialog, {
      title: texts.onDemandQuestion,
      message: texts.onDemandMessage(deviceWord(camera)),
      action: texts.actionTurnOn,
    })
  return (
    <Group title={texts.groups.connection}>
      <MemberSwitch
        of="onDemand"
        name={texts.onDemand}
        hint={deviceTypeOf(camera.model) === 'feeder' ? texts.onDemandHintFeeder : texts.onDemandHint}
        confirm={askForQuickConnect}
        onChanged={isOn => track(isOn ? 'on_demand_activated' : 'on_demand_deactivated')}
      />
      <MemberSwitch of="dvrMode" name={texts.dvrMode} hint={texts.dvrModeHint} testId="settings-dvr-switch" />
      <MemberSwitch
        of="informationBar"
        name={texts.informationBar}
        hint={texts.informationBarHint}
        testId="settings-info-switch"
      />
      {device.settings.sdFormatRequired !== undefined && <EraseRow />}
      <MemberChoice
        of="manageStorage"
        name={texts.manageStorage}
        copies={false}
        textOf={value => texts.values.manageStorage[value]}
        options={ManageStorageType.members}
      />
    </Group>
  )
}

/** Erases the storage. After a request, the row is pending until the device has done it. */
function EraseRow() {
  const bloc = useInstance(SettingsBloc)
  const feedback = useInstance(Feedback)
  const track = useSettingsTracking()
  const { device, canChange } = useSettingsView()
  const storage = hasInternalStorage(device.model) ? 'internal' : 'card'
  const isRequested = device.settings.sdFormatRequired === true

  const erase = async () => {
    track('Device SD Card Issue - Format')
    const isSure = await feedback.dialog(QuestionDialog, {
      title: texts.eraseQuestion[storage],
      message: texts.eraseMessage,
      action: texts.actionErase,
      tone: 'danger',
    })
    track(`Device SD Card Issue - Format ${isSure ? 'Confirm' : 'Cancel'}`)
    if (isSure) await bloc.save({ sdFormatRequired: true })
  }
  return (
    <ActionRow
      name={texts.card[storage]}
      action={isRequested ? texts.actionErasing : texts.actionErase}
      isPending={isRequested || !canChange}
      onTap={erase}
      testId="settings-erase-button"
    />
  )
}
