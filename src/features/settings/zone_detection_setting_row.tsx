import { getLatestPanoramic } from '../../cloud/api_calls/gallery'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { getDetectionZoneCount } from '../../domain/devices/settings/setting_factory'
import { allDetectionZoneCellNumbers } from '../../domain/devices/settings/settings_validation'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { toFullImageUrl } from '../../utils/full_image_url'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { EditableSettingRow, type SettingEditorExtraPanel } from '../../widgets/setting_rows/editable_setting_row'
import { settingsTexts as texts } from './settings_texts'
import { createSettingAccessors, useDeviceSettingRowProps, useDeviceSettingsContext } from './use_setting'
import { type EnabledDetectionCellsByZone, ZoneDetectionDialog } from './zone_detection_dialog'

const kinds = { 1: 'non-360', 3: '180', 6: '360' }

const zonesText = (zones: EnabledDetectionCellsByZone): string =>
  zones.every(cells => cells.length === allDetectionZoneCellNumbers.length)
    ? texts.allZones
    : texts.someCells(zones.map(cells => texts.cells(cells.length)).join(', '))

/** Setting for the parts of the photo in which the camera looks for animals. */
export function ZoneDetectionSettingRow() {
  const feedback = useDependency(Feedback)
  const loadPictures = useZonePictures()
  const analytics = useDependency(AnalyticsUseCase)
  const { device } = useDeviceSettingsContext()
  const count = getDetectionZoneCount(device.factory)
  const kind = { 'Type Of Camera': kinds[count] }
  const row = useDeviceSettingRowProps({
    name: texts.detectionZones,
    ...createSettingAccessors('detectionZones'),
    textOf: zonesText,
    copiedAs: 'zoneDetection',
  })
  const edit = async (
    value: EnabledDetectionCellsByZone = Array.from({ length: count }, () => allDetectionZoneCellNumbers),
    panel?: SettingEditorExtraPanel<EnabledDetectionCellsByZone>,
  ) => {
    const onReset = (zone: number) =>
      analytics.track('Device Settings_Zone Detection_Reset to Default', { ...kind, 'Zone Selected': `Z${zone + 1}` })
    const argument = { value, pictures: loadPictures(count), panel, onReset }
    const chosen = await feedback.dialog(ZoneDetectionDialog, argument, { closesOnOutsideTap: false })
    if (!chosen) {
      analytics.track('Device Settings_Zone Detection_Cancel', kind)
      return undefined
    }
    const changed = chosen.flatMap((cells, zone) =>
      isDeepEqual(cells, value[zone]) ? [] : [`Z${zone + 1} [${cells.join(', ')}]`],
    )
    analytics.track('Device Settings_Zone Detection', { ...kind, 'Zone Selected': changed.join(', ') })
    // Without a change, return the same value so that nothing is sent.
    return changed.length === 0 ? value : chosen
  }
  return <EditableSettingRow {...row} edit={edit} />
}

/** Returns a function that loads the latest photo of each direction in which the camera detects motion. */
function useZonePictures() {
  const cloud = useDependency(CloudProvider)
  const shortUrls = useFeatureFlag('cloudFrontShortenURL')
  const { camera } = useDeviceSettingsContext()
  return async (count: 1 | 3 | 6): Promise<readonly string[]> => {
    if (count === 1) return camera.imagePaths?.slice(0, 1) ?? []
    try {
      const type = count === 6 ? 'Type360' : 'Type180'
      const { imageUrls = [] } = await cloud.send(getLatestPanoramic(camera.cloudId, type, { shortUrls }))
      return imageUrls.map(toFullImageUrl)
    } catch (error) {
      AppLogger.d(`Failed to load photos of the detection zones: ${error}`)
      return []
    }
  }
}
