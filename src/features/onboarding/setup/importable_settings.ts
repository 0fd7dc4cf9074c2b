import type { CameraSettingsModel } from '../../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import {
  deviceSettingNameTexts,
  deviceSettingUnitTexts,
  deviceSettingValueTexts,
  onOffHighLowTexts,
} from '../../../domain/devices/settings/setting_names'
import { sensitivityLevel } from '../../../domain/devices/settings/setting_options'
import { canImportSetting, combineDeviceWithSettings, type Settings } from '../../../domain/devices/settings/settings'
import type { DeviceSettingKey, SettingValue } from '../../../domain/devices/settings/settings_model'
import { formatTimeZoneLabel } from '../../../domain/devices/settings/time_zone'
import { formatShortTimeOfDay } from '../../../utils/date_formats'
import { formatDelay } from '../../../utils/setting_value_formats'

export interface ImportableSetting {
  readonly name: string
  readonly value: string
}

type NamedMember = DeviceSettingKey & keyof typeof deviceSettingNameTexts
type Row = readonly [setting: Settings, member: NamedMember, textOf: (value: never) => string]

const row = <M extends NamedMember>(setting: Settings, member: M, textOf: (value: SettingValue<M>) => string): Row => [
  setting,
  member,
  textOf,
]
/** Creates the entry for a setting whose values have display names in `deviceSettingValueTexts`. */
const named = <M extends Exclude<keyof typeof deviceSettingValueTexts, 'batteryType'>>(member: M): Row =>
  row(member, member, value => deviceSettingValueTexts[member][value as never])
const isOn = (value: boolean) => onOffHighLowTexts[value ? 'on' : 'off']

/** The settings to list, in this order. The time zone is one of them, although it's stored separately. */
const rows: readonly (Row | 'timezone')[] = [
  named('uploadFrequency'),
  named('uploadResolution'),
  row('uploadTime', 'uploadTime', value => formatShortTimeOfDay(value)),
  named('captureMode'),
  row('photoResolution', 'photoResolution', value => deviceSettingUnitTexts.megapixels(value.replace(/\D/g, ''))),
  row('photoBurst', 'photoBurst', deviceSettingUnitTexts.photos),
  row('burstInterval', 'burstInterval', deviceSettingUnitTexts.seconds),
  row('photoDelay', 'photoDelay', formatDelay),
  named('pirRange'),
  row('timeLapse', 'timeLapseDelay', formatDelay),
  row('timeLapse', 'timeLapseStart', value => formatShortTimeOfDay(value)),
  row('timeLapse', 'timeLapseStop', value => formatShortTimeOfDay(value)),
  row('sensitivity', 'sensitivity', value => onOffHighLowTexts[(sensitivityLevel(value) ?? 10) > 5 ? 'high' : 'low']),
  named('reduceBlur'),
  row('videoLength', 'videoLength', deviceSettingUnitTexts.seconds),
  row('videoAudio', 'videoAudio', isOn),
  row('activeZones', 'activeZones', value => value.join(', ')),
  row('dvrMode', 'dvrMode', isOn),
  row('informationBar', 'informationBar', isOn),
  named('timeFormat'),
  named('operating'),
  named('temperatureUnits'),
  'timezone',
  row('buckSpot', 'buckSpot', isOn),
  named('falseTrigger'),
  row('zoneDetection', 'detectionZones', value => value.map(cells => `${cells.length}/16`).join(', ')),
]

/** Returns the names and formatted values of the settings that can be copied from one camera to another. */
export function getImportableSettings(
  source: CameraSettingsModel,
  target: CameraSettingsModel,
): readonly ImportableSetting[] {
  const [from, to] = [
    combineDeviceWithSettings(source.camera, source.settings),
    combineDeviceWithSettings(target.camera, target.settings),
  ]
  const { timezone } = source.camera
  return rows.flatMap((each): readonly ImportableSetting[] => {
    if (each === 'timezone') {
      const isListed = timezone && canImportSetting(each, from, to)
      return isListed ? [{ name: deviceSettingNameTexts.timezone, value: formatTimeZoneLabel(timezone) }] : []
    }
    const [setting, member, textOf] = each
    const value = source.settings[member]
    const isEmpty = value === undefined || value === 'undefined' || (Array.isArray(value) && value.length === 0)
    if (isEmpty || !canImportSetting(setting, from, to)) return []
    return [{ name: deviceSettingNameTexts[member], value: textOf(value as never) }]
  })
}
