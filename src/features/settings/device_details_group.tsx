import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasEnoughBatteryForFirmwareUpdate } from '../../models/camera/battery'
import { hasPermission } from '../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { formatEpochMilliseconds } from '../../utils/date_formats'
import { convertTimestampToMs } from '../../utils/unix_time'
import { compareFirmwareBuildNumbers } from '../../utils/versions'
import { ConfirmationDialog, NoticeDialog } from '../../widgets/frames/confirmation_dialog'
import { ActionRow } from '../../widgets/setting_rows/action_row'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { BatteryTypeRow } from './battery_type_row'
import { DeviceNameField } from './device_name_field'
import { DualSimCarrierRow } from './dual_sim_carrier_row'
import { ReadOnlySettingRow } from './setting_rows'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import { getDeviceTypeName, useDeviceSettingsContext, useUnappliedChangeHint } from './use_setting'

function hasNewerFirmware({ firmware, lastAvailableFirmware }: AppCameraModel): boolean {
  const newest = lastAvailableFirmware?.version
  return firmware !== undefined && newest !== undefined && compareFirmwareBuildNumbers(firmware, newest) < 0
}

const canUpdate = (camera: AppCameraModel) => hasNewerFirmware(camera) && hasPermission(camera, 'firmwareUpdate')

/** The device's name, owner and last sync, and its firmware if there is an update. */
export function DeviceNameAndOwnerRows() {
  const { camera } = useDeviceSettingsContext()
  const { email, lastSyncTimestamp } = camera
  const lastSync = lastSyncTimestamp
    ? formatEpochMilliseconds(convertTimestampToMs(lastSyncTimestamp))
    : texts.lastSyncPending
  return (
    <>
      <DeviceNameField />
      {email && <ReadOnlySettingRow name={texts.owner} value={email} />}
      <ReadOnlySettingRow
        name={texts.lastSync}
        value={lastSync}
        testId="settings-pending"
        valueKey="settings_last_sync"
      />
      {canUpdate(camera) && <FirmwareRow />}
    </>
  )
}

/** Offers a firmware update. After a request, the row is pending until the device has installed it. */
function FirmwareRow() {
  const bloc = useDependency(SettingsBloc)
  const feedback = useDependency(Feedback)
  const { camera, device, canChange } = useDeviceSettingsContext()
  const isRequested = device.settings.firmwareUploadRequired === true
  const hint = useUnappliedChangeHint(['firmwareUploadRequired'])

  const update = async () => {
    if (!hasEnoughBatteryForFirmwareUpdate(camera)) {
      const message = texts.batteryTooLowMessage[deviceTypeOf(camera.model)]
      await feedback.dialog(NoticeDialog, { title: texts.batteryTooLow, message })
      return
    }
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.updateQuestion,
      message: texts.updateMessage(getDeviceTypeName(camera)),
      action: texts.actionUpdate,
    })
    if (isSure) await bloc.save({ firmwareUploadRequired: true })
  }
  return (
    <ActionRow
      name={texts.firmware}
      value={camera.firmware}
      hint={hint}
      action={isRequested ? texts.actionUpdating : texts.actionUpdate}
      isPending={isRequested || !canChange}
      onTap={update}
      testId="settings_firmware_version"
    />
  )
}

/** Model, IMEI, SIM card and other details that support may ask for. */
export function DeviceDetailsGroup() {
  const { camera, device, shows } = useDeviceSettingsContext()
  const { typeName, imei, simCards = [], carrier, isDualSim, isAio, firmware } = camera
  const isFeeder = deviceTypeOf(device.model) === 'feeder'
  const usedSimCards = simCards.filter(({ isInUse }) => isInUse)
  return (
    <RowGroup title={texts.groups.about}>
      {!isFeeder && shows('batteryType') && <BatteryTypeRow />}
      {typeName && <ReadOnlySettingRow name={texts.model} value={typeName} />}
      <ReadOnlySettingRow name={texts.imei} value={imei} testId="settings_imei" />
      {usedSimCards.map(({ iccid }, at) => (
        <ReadOnlySettingRow
          key={iccid}
          name={texts.iccid(usedSimCards.length > 1 ? at + 1 : undefined)}
          value={iccid}
          valueKey="settings_iccid"
        />
      ))}
      {isDualSim && !camera.isForeign && <DualSimCarrierRow />}
      {carrier && (isDualSim ? camera.isForeign : !isAio) && (
        <ReadOnlySettingRow name={texts.carrier} value={texts.values.carrier[carrier]} valueKey="settings_carrier" />
      )}
      {firmware && !canUpdate(camera) && (
        <ReadOnlySettingRow name={texts.firmware} value={firmware} valueKey="settings_firmware_version" />
      )}
    </RowGroup>
  )
}
