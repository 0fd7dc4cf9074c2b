import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { hopperSizes } from '../../domain/devices/settings/setting_options'
import { getFeedNowAnalyticsProperties } from '../../domain/feeders/feeder_analytics'
import { useDependency, useRouter } from '../../kernel/page_context'
import { canRequestFeeding } from '../../models/camera/feeder_request_rules'
import { ChoiceRow } from '../../widgets/setting_rows/choice_row'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { NumberRow } from '../../widgets/setting_rows/number_row'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { ErrorBar } from '../../widgets/states/loadable_view'
import { feederCalibrationRoute } from '../feeders/feeders_routes'
import { BatteryTypeRow } from './battery_type_row'
import { getFeederSettingsAnalyticsProperties } from './settings_analytics'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import {
  createSettingAccessors,
  useDeviceSettingRowProps,
  useDeviceSettingsContext,
  useUnsentChangeHint,
} from './use_setting'

const { values } = texts

/** Settings for a feeder's feed, hopper and battery. */
export function FeederSettingsGroup() {
  const { choices } = useDeviceSettingsContext().device.factory
  const feed = useDeviceSettingRowProps({
    name: texts.feedingType,
    ...createSettingAccessors('feedingType'),
    textOf: value => values.feedingType[value],
  })
  return (
    <RowGroup title={texts.groups.feeder}>
      <ChoiceRow
        {...feed}
        options={choices.feedingType ?? []}
        testId="settings-feeding-type"
        valueKey="settings_feeding_type"
      />
      <HopperRow />
      <BatteryTypeRow />
      <RecalibrationRow />
    </RowGroup>
  )
}

/**
 * Starts a new calibration, for example after a change of the hopper. The first calibration starts from the device card
 * instead.
 */
function RecalibrationRow() {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const { camera, canChange } = useDeviceSettingsContext()
  if (!canChange || !canRequestFeeding(camera)) return null
  const open = () => {
    analytics.track('Settings_Recalibrate', getFeedNowAnalyticsProperties(camera))
    void router.push(feederCalibrationRoute, { camera, isRecalibration: true })
  }
  return (
    <LinkRow name={texts.recalibrate} hint={texts.recalibrateHint} onOpen={open} testId="settings_recalibrate_feeder" />
  )
}

const [smallest = 0] = hopperSizes
const largest = hopperSizes.at(-1) ?? smallest

/** The hopper size. The server stores it with the feeder's calibration, not among its settings. */
function HopperRow() {
  const bloc = useDependency(SettingsBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const { camera, device, canChange } = useDeviceSettingsContext()
  const { status, data: size } = useServerData(bloc.hopperSize)
  const unsent = useUnsentChangeHint('hopperSize')
  const track = (step: string, chosen = {}) =>
    analytics.track(
      `DeviceCard_Setting_Hopper Capacity${step}`,
      getFeederSettingsAnalyticsProperties(camera, device.settings, chosen),
    )
  const change = async (pounds: number) => {
    await bloc.saveDetails({ hopperSize: pounds })
    track('_Save', { 'Hopper Capacity Selected': pounds })
  }
  if (status === 'failed' && size === undefined) {
    return <ErrorBar message={texts.hopperSizeFailed} onRetry={() => void bloc.hopperSize.reload()} />
  }
  return (
    <NumberRow
      name={texts.hopperSize}
      description={texts.hopperSizeHint}
      value={size}
      defaultValue={status === 'ready' ? smallest : undefined}
      min={smallest}
      max={largest}
      values={hopperSizes}
      unit={texts.pounds}
      hint={unsent}
      isEnabled={canChange && (size !== undefined || status !== 'loading')}
      onChange={change}
      onStep={step => step !== 'saved' && track(step === 'opened' ? '' : '_Cancel')}
      testId="settings-hopper-capacity"
      valueKey="settings_hopper_size"
    />
  )
}
