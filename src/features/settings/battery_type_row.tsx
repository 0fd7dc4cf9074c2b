import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { BatteryType } from '../../domain/devices/settings/settings_model'
import { useDependency } from '../../kernel/page_context'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { SettingChoiceRow } from './setting_rows'
import { getFeederSettingsAnalyticsProperties } from './settings_analytics'
import { settingsTexts as texts } from './settings_texts'
import { useDeviceSettingsContext } from './use_setting'

/** The battery type. The device needs it to calculate the battery level. */
export function BatteryTypeRow() {
  const analytics = useDependency(AnalyticsUseCase)
  const { camera, device } = useDeviceSettingsContext()
  const track = (ending: string, chosen = {}) => {
    if (deviceTypeOf(device.model) !== 'feeder') return
    const properties = getFeederSettingsAnalyticsProperties(camera, device.settings, chosen)
    analytics.track(`DeviceCard_Setting_Battery Selection${ending}`, properties)
  }
  return (
    <SettingChoiceRow
      of="batteryType"
      name={texts.batteryType}
      isCopyable={false}
      textOf={type => texts.values.batteryType[type]}
      fallbackOptions={BatteryType.members}
      onStep={step => step !== 'saved' && track(step === 'opened' ? '' : '_Cancel')}
      onChanged={type => track('_Save', { 'Selected Battery Type': type })}
      testId="settings-battery-type-button"
      valueKey="settings_battery_type"
    />
  )
}
