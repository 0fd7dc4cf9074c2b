import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasBatteryForUpdate } from '../../models/camera/battery'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { formatEpochMilliseconds } from '../../utils/date_formats'
import { convertTimestampToMs } from '../../utils/unix_time'
import { compareBuilds } from '../../utils/versions'
import { ConfirmationDialog, NoticeDialog } from '../../widgets/frames/confirmation_dialog'
import { ActionRow } from '../../widgets/setting_rows/action_row'
import { BatteryTypeRow } from './battery_type_row'
import { CarrierRow } from './carrier_row'
import { NameField } from './name_field'
import { ReadOnlyRow, SettingsGroup } from './setting_rows'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import { getDeviceTypeText, useSettingsContext } from './use_setting'

function hasNewerFirmware({ firmware, lastAvailableFirmware }: AppCameraModel): boolean {
  const newest = lastAvailableFirmware?.version
  return firmware !== undefined && newest !== undefined && compareBuilds(firmware, newest) < 0
}

const canUpdate = (camera: AppCameraModel) => hasNewerFirmware(camera) && hasPermission(camera, 'firmwareUpdate')

/** The device's name, owner and last sync, and its firmware if there is an update. */
export function DeviceNameAndOwnerGroup() {
  const { camera } = useSettingsContext()
  const { email, lastSyncTimestamp } = camera
  const lastSync = lastSyncTimestamp
    ? formatEpochMilliseconds(convertTimestampToMs(lastSyncTimestamp))
    : texts.lastSyncPending
  return (
    <>
      <NameField />
      {email && <ReadOnlyRow name={texts.owner} value={email} />}
      <ReadOnlyRow name={texts.lastSync} value={lastSync} testId="settings-pending" valueKey="settings_last_sync" />
      {canUpdate(camera) && <FirmwareRow />}
    </>
  )
}

/** Offers a firmware update. After a request, the row is pending until the device has installed it. */
function FirmwareRow() {
  const bloc = useDependency(SettingsBloc)
  const feedback = useDependency(Feedback)
  const { camera, device, canChange } = useSettingsContext()
  const isRequested = device.settings.firmwareUploadRequired === true

  const update = async () => {
    if (!hasBatteryForUpdate(camera)) {
      await feedback.dialog(NoticeDialog, { title: texts.batteryTooLow, message: texts.batteryTooLowMessage })
      return
    }
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.updateQuestion,
      message: texts.updateMessage(getDeviceTypeText(camera)),
      action: texts.actionUpdate,
    })
    if (isSure) await bloc.save({ firmwareUploadRequired: true })
  }
  return (
    <ActionRow
      name={texts.firmware}
      value={camera.firmware}
      action={isRequested ? texts.actionUpdating : texts.actionUpdate}
      isPending={isRequested || !canChange}
      onTap={update}
      testId="settings_firmware_version"
    />
  )
}

/** Model, IMEI, SIM card and other details that support may ask for. */
export function DeviceDetailsGroup() {
  const { camera, device, shows } = useSettingsContext()
  const { typeName, imei, simCards = [], carrier, isDualSim, isAio, firmware } = camera
  const isFeeder = deviceTypeOf(device.model) === 'feeder'
  return (
    <SettingsGroup title={texts.groups.about}>
      {!isFeeder && shows('batteryType') && <BatteryTypeRow />}
      {typeName && <ReadOnlyRow name={texts.model} value={typeName} />}
      <ReadOnlyRow name={texts.imei} value={imei} testId="settings_imei" />
      {simCards
        .filter(({ isInUse }) => isInUse)
        .map(({ iccid }) => (
          <ReadOnlyRow key={iccid} name={texts.iccid} value={iccid} valueKey="settings_iccid" />
        ))}
      {isDualSim && !camera.isForeign && <CarrierRow />}
      {carrier && (isDualSim ? camera.isForeign : !isAio) && (
        <ReadOnlyRow name={texts.carrier} value={texts.values.carrier[carrier]} valueKey="settings_carrier" />
      )}
      {firmware && !canUpdate(camera) && (
        <ReadOnlyRow name={texts.firmware} value={firmware} valueKey="settings_firmware_version" />
      )}
    </SettingsGroup>
  )
}
