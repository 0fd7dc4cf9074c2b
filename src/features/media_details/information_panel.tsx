import {
  ArrowDownRight,
  ArrowRight,
  ArrowUpRight,
  CalendarClock,
  Camera,
  Crosshair,
  Gauge,
  Info,
  Navigation2,
  Thermometer,
  Wind,
} from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isPanorama } from '../../models/gallery/panorama_parts_and_directions'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { hasValidLocation } from '../../models/location_coordinates'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { parseCameraLocal } from '../../utils/camera_time'
import { formatCaptureDateTime } from '../../utils/date_formats'
import { PressureFormatter, TemperatureFormatter, WindFormatter } from '../../utils/units'
import { moonIcons } from '../../widgets/icons/battery_and_moon_icons'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { CenteredLoadingSpinner } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import styles from './information_panel.module.css'
import { MediaBadges } from './media_badges'
import { hasLoadedMediaDetails } from './media_details_bloc'
import { mediaDetailsTexts as texts } from './media_details_texts'
import { MediaTags } from './media_tags'

interface MediaInformationPanelProps {
  readonly item: GalleryItemModel
  /** Whether the details are still loading. */
  readonly isLoading: boolean
}

/** The details of a photo or video: when and where it was taken, the weather, and its tags. */
export const MediaInformationPanel = memo(function MediaInformationPanel({
  item,
  isLoading,
}: MediaInformationPanelProps) {
  const takenAt = parseCameraLocal(item.createdDateTime)
  return (
    <div className={styles.panel} {...getTestIdAttributes('mediaDetails_information')}>
      <MediaBadges item={item} className={styles.badges} />
      <Row icon={Camera}>{item.device?.name ?? item.deviceName ?? ''}</Row>
      {isPanorama(item) && item.pirZone ? <Row icon={Crosshair}>{texts.triggeredZone(item.pirZone)}</Row> : null}
      {takenAt && <Row icon={CalendarClock}>{formatCaptureDateTime(takenAt)}</Row>}
      {item.moonPhase && <Row icon={moonIcons[item.moonPhase]}>{texts.moonPhase[item.moonPhase]}</Row>}
      <Weather item={item} isLoading={isLoading} />
      <MediaTags item={item} />
    </div>
  )
})

/** Whether the item has a location. Without one, there is no weather to show. */
const hasPlace = ({ latitude, longitude }: GalleryItemModel): boolean =>
  hasValidLocation({ lat: latitude, lon: longitude })

function Row({ icon, children, after }: { icon: IconComponent; children: ReactNode; after?: ReactNode }) {
  return (
    <div className={`${styles.row} ${text.bodyLarge}`}>
      <Icon of={icon} className={styles.icon} />
      <span className={styles.value}>{children}</span>
      {after}
    </div>
  )
}

function Weather({ item, isLoading }: MediaInformationPanelProps) {
  const [unit] = useStoredPreference(measurementUnit)
  const { temperature, wind, windDirection, pressure, pressureTendency } = item
  const isKnown = temperature !== undefined || wind !== undefined || pressure !== undefined
  if (!hasPlace(item) || !isKnown) return <NoWeather item={item} isLoading={isLoading} />

  const direction =
    windDirection === undefined ? undefined : compassDirectionTexts[windDirectionFromDegrees(windDirection)]
  return (
    <>
      {temperature !== undefined && <Row icon={Thermometer}>{new TemperatureFormatter(unit).format(temperature)}</Row>}
      {wind !== undefined && (
        <Row
          icon={Wind}
          after={
            direction && (
              // The wind is named after the direction that it comes from, but the arrow points to where it blows.
              <span
                className={styles.arrow}
                style={{ rotate: `${(windDirection ?? 0) + 180}deg` }}
                role="img"
                aria-label={direction.long}
              >
                <Icon of={Navigation2} size={18} />
              </span>
            )
          }
        >
          {new WindFormatter(unit).format(wind)}
          {/* Screen readers read the label of the arrow instead. */}
          {direction && <span aria-hidden="true">, {direction.short}</span>}
        </Row>
      )}
      {pressure !== undefined && (
        <Row
          icon={Gauge}
          after={
            pressureTendency !== 'unknown' && (
              <span role="img" aria-label={texts.pressure[pressureTendency]}>
                <Icon of={tendencyIcons[pressureTendency]} size={18} />
              </span>
            )
          }
        >
          {new PressureFormatter(unit, 2).format(pressure)}
        </Row>
      )}
    </>
  )
}

function NoWeather({ item, isLoading }: MediaInformationPanelProps) {
  if (isLoading) {
    return (
      <div className={styles.waiting}>
        <CenteredLoadingSpinner />
      </div>
    )
  }
  // Until the details are loaded, the item may still turn out to have a location.
  const mayHavePlace = hasPlace(item) || !hasLoadedMediaDetails(item)
  return (
    <div className={`${styles.hint} ${text.bodyMedium}`}>
      <span>{mayHavePlace ? texts.weatherUnavailableData : texts.weatherUnavailableLocation}</span>
      <Icon of={Info} />
    </div>
  )
}

const tendencyIcons = { rising: ArrowUpRight, steady: ArrowRight, falling: ArrowDownRight } as const
