import {
  Activity,
  ArrowDown,
  CalendarRange,
  Clock,
  Gauge,
  Group,
  Heart,
  MapPin,
  Pointer,
  ScanSearch,
  Thermometer,
  Video,
  Wind,
} from 'lucide-react'
import type { MeasurementUnit } from '../../models/display_options'
import {
  type Filters,
  isAirPressureFilterActive,
  isMultipleChoiceFilterActive,
  isTemperatureFilterActive,
  isWindSpeedFilterActive,
} from '../../models/gallery/available_filters'
import { type FilterModel, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { MoonPhase } from '../../models/gallery/gallery_item_model'
import { getTagLabelAndColors, type TagLabelAndColors } from '../../models/gallery/recognized_animals_and_boxes'
import { weatherValueTexts } from '../../models/gallery/weather_texts'
import { type WindDirection, windDirectionValues } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { formatDate, formatRange, formatTimeOfDay } from '../../utils/date_formats'
import { PressureFormatter, TemperatureFormatter, WindFormatter } from '../../utils/units'
import { moonIcons } from '../icons/battery_and_moon_icons'
import type { IconComponent } from '../icons/icon'
import { FourKMediaIcon, HdMediaIcon } from '../icons/media_and_sky_icons'
import { filterTexts as texts } from './filter_texts'

/** An icon, with a short text if there is space for it. */
export interface FilterConditionIconProps {
  readonly icon: IconComponent
  readonly text?: string
  /** Clockwise rotation of the icon in degrees. */
  readonly turn?: number
}

/**
 * One condition of a filter, such as a date or a tag. `without` is the filter that remains if the user removes this
 * condition.
 */
export interface ActiveFilterCondition {
  readonly kind: Filters | 'location'
  readonly id: string
  readonly label: string
  readonly icon?: IconComponent | undefined
  /** Icons that are shown instead of the label. */
  readonly marks?: readonly FilterConditionIconProps[]
  readonly tag?: TagLabelAndColors
  readonly without: FilterModel
}

/** With more wind directions than this, only their arrows are shown. */
const maxNamedDirections = 4

/** Rotation of a downward arrow that shows where the wind blows to, in degrees. */
export const getWindArrowDegrees = (direction: WindDirection): number => windDirectionValues.indexOf(direction) * 22.5

/**
 * Lists the conditions that a filter sets, in the order of the gallery's chips. `unfiltered` is the filter without
 * any conditions.
 */
export function getActiveFilterConditions(
  filter: FilterModel,
  unit: MeasurementUnit,
  unfiltered = unrestrictedGalleryFilter,
): readonly ActiveFilterCondition[] {
  const reset = (...fields: readonly (keyof FilterModel)[]): FilterModel => ({
    ...filter,
    ...Object.fromEntries(fields.map(field => [field, unfiltered[field]])),
  })
  const isOn = (part: ActiveFilterCondition, isRestricted: unknown) => (isRestricted ? [part] : [])
  const flag = (
    field: 'onlyVideo' | 'onlyFavorites' | 'onlyHq' | 'only4kHqPhotos' | 'onlyOnDemand',
    kind: Filters,
    label: string,
    icon: IconComponent,
  ) => isOn({ kind, id: field, label, icon, without: reset(field) }, filter[field])

  const { startDate, endDate, startTime, endTime } = filter
  const dates = startDate && endDate ? formatRange(startDate, endDate) : spanText(startDate, endDate, formatDate)
  const directions = windDirectionValues.filter(direction => filter.windDirections.includes(direction))
  const phases = MoonPhase.members.filter(phase => filter.moonPhase.includes(phase))
  const tendencies = unrestrictedGalleryFilter.pressureTendencies.filter(each =>
    filter.pressureTendencies.includes(each),
  )
  const others = <T>(all: readonly T[], removed: T) => all.filter(each => each !== removed)
  return [
    ...isOn(
      {
        kind: 'location',
        id: 'location',
        label: texts.filterCustomLocation,
        icon: MapPin,
        without: reset('locations'),
      },
      filter.locations,
    ),
    ...isOn(
      { kind: 'date', id: 'date', label: dates, icon: CalendarRange, without: reset('startDate', 'endDate', 'type') },
      dates,
    ),
    ...isOn(
      {
        kind: 'timeOfDay',
        id: 'timeOfDay',
        label: spanText(startTime, endTime, formatTimeOfDay),
        icon: Clock,
        without: reset('startTime', 'endTime'),
      },
      startTime || endTime,
    ),
    ...isOn(
      {
        kind: 'temperature',
        id: 'temperature',
        label: new TemperatureFormatter(unit).formatRange(filter.temperatureFrom, filter.temperatureTo),
        icon: Thermometer,
        without: reset('temperatureFrom', 'temperatureTo'),
      },
      isTemperatureFilterActive(filter),
    ),
    ...isOn(
      {
        kind: 'weather',
        id: 'wind',
        label: new WindFormatter(unit).formatRange(filter.windRangeFrom, filter.windRangeTo),
        icon: Wind,
        without: reset('windRangeFrom', 'windRangeTo'),
      },
      isWindSpeedFilterActive(filter),
    ),
    ...isOn(
      {
        kind: 'weather',
        id: 'pressure',
        label: new PressureFormatter(unit, 2).formatRange(filter.pressureRangeFrom, filter.pressureRangeTo),
        icon: Gauge,
        without: reset('pressureRangeFrom', 'pressureRangeTo'),
      },
      isAirPressureFilterActive(filter),
    ),
    ...flag('onlyVideo', 'video', texts.filterVideo, Video),
    ...flag('onlyFavorites', 'favorite', texts.filterFavorite, Heart),
    ...flag('onlyHq', 'hdMedia', texts.filterHq, HdMediaIcon),
    ...flag('only4kHqPhotos', 'fourKMedia', texts.filter4K, FourKMediaIcon),
    ...flag('onlyOnDemand', 'onDemand', texts.filterOnDemand, Pointer),
    ...isOn(
      {
        kind: 'aiDetection',
        id: 'aiDetection',
        label: texts.filterAiDetection,
        icon: ScanSearch,
        without: reset('detectedObjects'),
      },
      filter.detectedObjects === 'nothing',
    ),
    ...filter.cameras.flatMap(camera =>
      isOn(
        {
          kind: 'camera',
          id: `camera_${camera.id}`,
          label: camera.name,
          without: { ...filter, cameras: others(filter.cameras, camera) },
        },
        !unfiltered.cameras.some(({ id }) => id === camera.id),
      ),
    ),
    ...filter.groups.map(
      (group): ActiveFilterCondition => ({
        kind: 'group',
        id: `group_${group.id}`,
        label: group.name,
        icon: Group,
        without: { ...filter, groups: others(filter.groups, group) },
      }),
    ),
    ...isOn(
      {
        kind: 'moonPhase',
        id: 'moonPhase',
        label: phases.map(phase => weatherValueTexts.moonPhase[phase]).join(', '),
        marks: phases.map(phase => ({ icon: moonIcons[phase] })),
        without: reset('moonPhase'),
      },
      isMultipleChoiceFilterActive(filter, 'moonPhase'),
    ),
    ...isOn(
      {
        kind: 'weather',
        id: 'windDirections',
        label: directions.map(direction => compassDirectionTexts[direction].long).join(', '),
        marks: directions.map(direction => ({
          icon: ArrowDown,
          turn: getWindArrowDegrees(direction),
          ...(directions.length <= maxNamedDirections && { text: compassDirectionTexts[direction].short }),
        })),
        without: reset('windDirections'),
      },
      isMultipleChoiceFilterActive(filter, 'windDirections'),
    ),
    ...isOn(
      {
        kind: 'weather',
        id: 'pressureTendencies',
        label: tendencies.map(tendency => weatherValueTexts.pressureTendency[tendency]).join(', '),
        icon: Activity,
        without: reset('pressureTendencies'),
      },
      isMultipleChoiceFilterActive(filter, 'pressureTendencies'),
    ),
    ...filter.tags.map((tag): ActiveFilterCondition => {
      const look = getTagLabelAndColors(tag)
      return {
        kind: 'tags',
        id: `tag_${tag}`,
        label: look.label,
        tag: look,
        without: { ...filter, tags: others(filter.tags, tag) },
      }
    }),
  ]
}

function spanText<T>(start: T | undefined, end: T | undefined, write: (value: T) => string): string {
  if (start && end) return texts.period(write(start), write(end))
  if (start) return texts.from(write(start))
  return end ? texts.until(write(end)) : ''
}
