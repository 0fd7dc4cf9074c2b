import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { DeviceDetailsChangeQueue } from '../../domain/devices/settings/device_details_change_queue'
import { TemperatureUnits, TimeFormat } from '../../domain/devices/settings/settings_model'
import { formatTimeZoneLabel, getSelectableTimeZones } from '../../domain/devices/settings/time_zone'
import { useDependency, useRouter } from '../../kernel/page_context'
import { deviceKindName, deviceTypeOf } from '../../models/camera/device_kind'
import { ChoiceRow } from '../../widgets/setting_rows/choice_row'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { deviceLocationEditorRoute } from '../map/map_routes'
import { DeviceCoordinateFields, DeviceDirectionField } from './location_fields'
import { OperatingHoursRow } from './operating_hours_row'
import { SettingChoiceRow } from './setting_rows'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import { useDeviceSettingsContext, useSettingCopier, useUnsentChangeHint } from './use_setting'

/** Settings for time, location and temperature. */
export function TimeAndLocationSettingsGroup() {
  const { device, shows } = useDeviceSettingsContext()
  return (
    <RowGroup title={texts.groups.timeAndPlace}>
      <TimeZoneRow />
      <SettingChoiceRow
        of="timeFormat"
        name={texts.timeFormat}
        textOf={format => texts.values.timeFormat[format]}
        fallbackOptions={TimeFormat.members}
        testId="settings-time-format"
        valueKey="settings_time_format"
      />
      {shows('operating') && <OperatingHoursRow />}
      <SettingChoiceRow
        of="active"
        name={texts.operating}
        textOf={mode => texts.values.operating[mode]}
        fallbackOptions={['alwaysActive', 'day', 'night']}
      />
      <DeviceCoordinateFields />
      <EditorRow mode="editLocation" />
      {deviceTypeOf(device.model) !== 'feeder' && (
        <>
          <DeviceDirectionField />
          <EditorRow mode="editDirection" />
        </>
      )}
      <SettingChoiceRow
        of="temperatureUnits"
        name={texts.temperatureUnits}
        textOf={units => texts.values.temperatureUnits[units]}
        fallbackOptions={TemperatureUnits.members}
        testId="settings-temperature"
      />
    </RowGroup>
  )
}

/** Opens the map to set the location or direction there instead of typing numbers. */
function EditorRow({ mode }: { readonly mode: 'editLocation' | 'editDirection' }) {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const changes = useDependency(DeviceDetailsChangeQueue)
  const { camera, device, canChange } = useDeviceSettingsContext()
  if (!canChange) return null
  const { id, imei, lat, lon, rotateAngle } = camera
  const savedPosition = lat === undefined || lon === undefined ? undefined : { lat, lon }
  const isPlacing = mode === 'editLocation'
  const open = () => {
    // Open the map with the value that the user has just typed, even if it's still being saved.
    const { coordinates = savedPosition, angle = rotateAngle } = changes.getPending(id)
    void router.push(deviceLocationEditorRoute, {
      cameraId: id,
      deviceModel: device.model,
      mode,
      currentPosition: coordinates,
      rotateAngle: angle,
      imei,
    })
    const details = { 'IMEI Number': imei, 'Device Type': deviceKindName(device.model) }
    if (isPlacing) analytics.track('Device Settings_Device Location_Edit', details)
  }
  return (
    <LinkRow
      name={isPlacing ? texts.placeOnMap : texts.turnOnMap}
      onOpen={open}
      testId={isPlacing ? 'settings_place_on_map' : 'settings_turn_on_map'}
    />
  )
}

/** The time zone. It's stored separately from the device's settings. */
function TimeZoneRow() {
  const bloc = useDependency(SettingsBloc)
  const { camera, canChange } = useDeviceSettingsContext()
  const unsent = useUnsentChangeHint('timezone')
  const copier = useSettingCopier<string>({
    title: texts.timezone,
    setting: 'timezone',
    textOf: formatTimeZoneLabel,
    currentValueOf: target => (target.camera.timezone ? formatTimeZoneLabel(target.camera.timezone) : ''),
    copy: (zone, targets) => bloc.copyTimeZone(zone, targets),
  })
  return (
    <ChoiceRow
      name={texts.timezone}
      value={camera.timezone}
      options={getSelectableTimeZones(camera.timezone)}
      textOf={zone => formatTimeZoneLabel(zone)}
      hint={unsent}
      isEnabled={canChange}
      onChange={async zone => {
        await bloc.saveDetails({ timezone: zone })
        if (bloc.unsentDetails.value.timezone === undefined) copier?.offer(zone)
      }}
      panel={copier?.createPanel}
      testId="settings-time-zone"
      valueKey="settings_time_zone"
    />
  )
}
