import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import type { LocationCoordinates } from '../location_coordinates'
import type { MoonPhase, PressureTendency } from './gallery_item_model'
import { type WindDirection, windDirectionValues } from './wind_direction'

/** `nothing`: only photos without recognized animals. */
type AiDetection = 'all' | 'nothing'

/** A camera in a filter. A subset of `AppCameraModel`. */
export interface CameraInGalleryFilter {
  readonly id: string
  readonly name: string
  readonly isForeign: boolean
}

export interface CameraGroupInGalleryFilter {
  readonly id: number
  readonly name: string
  readonly devices: readonly string[]
}

/** Filter for photos and videos. Immutable. Dates and times are in the cameras' local time. */
export interface FilterModel {
  readonly startDate?: Temporal.PlainDateTime | undefined
  readonly endDate?: Temporal.PlainDateTime | undefined
  /**
   * The kind of period that the dates cover, such as a day or a week. Undefined if the user has selected the dates in
   * the filter.
   */
  readonly type?: TrackerType | undefined
  readonly startTime?: Temporal.PlainTime | undefined
  readonly endTime?: Temporal.PlainTime | undefined
  /** Lower limit of the temperature in °F. */
  readonly temperatureFrom: number
  readonly temperatureTo: number
  /** Lower limit of the wind speed in mph. */
  readonly windRangeFrom: number
  readonly windRangeTo: number
  /** Lower limit of the air pressure in inches of mercury. */
  readonly pressureRangeFrom: number
  readonly pressureRangeTo: number
  /**
   * The selected moon phases. Their order doesn't matter, and selecting all or none means no restriction. The same
   * applies to wind directions and pressure tendencies.
   */
  readonly moonPhase: readonly MoonPhase[]
  readonly windDirections: readonly WindDirection[]
  readonly pressureTendencies: readonly PressureTendency[]
  /** Names of the selected tags. Items match if they have at least one of them. */
  readonly tags: readonly string[]
  readonly cameras: readonly CameraInGalleryFilter[]
  readonly groups: readonly CameraGroupInGalleryFilter[]
  readonly locations?: readonly LocationCoordinates[] | undefined
  readonly onlyFavorites: boolean
  readonly onlyHq: boolean
  readonly only4kHqPhotos: boolean
  readonly onlyOnDemand: boolean
  readonly onlyVideo: boolean
  readonly detectedObjects: AiDetection
}

/**
 * Filter without restrictions. All moon phases, wind directions and pressure trends are selected, in the order in
 * which requests list them.
 */
export const unrestrictedGalleryFilter: FilterModel = {
  temperatureFrom: -20,
  temperatureTo: 110,
  windRangeFrom: 0,
  windRangeTo: 185,
  pressureRangeFrom: 26.0501,
  pressureRangeTo: 31.85,
  moonPhase: [
    'firstQuarter',
    'fullMoon',
    'lastQuarter',
    'newMoon',
    'waningCrescent',
    'waningGibbous',
    'waxingCrescent',
    'waxingGibbous',
  ],
  windDirections: windDirectionValues,
  pressureTendencies: ['rising', 'steady', 'falling'],
  tags: [],
  cameras: [],
  groups: [],
  onlyFavorites: false,
  onlyHq: false,
  only4kHqPhotos: false,
  onlyOnDemand: false,
  onlyVideo: false,
  detectedObjects: 'all',
}

/** Whether two filters have the same criteria. Pass `considerCamera: false` to ignore their cameras, but not groups. */
export function isSameGalleryFilter(a: FilterModel, b: FilterModel, { considerCamera = true } = {}): boolean {
  return criteriaText(a, considerCamera) === criteriaText(b, considerCamera)
}

function criteriaText(filter: FilterModel, considerCamera: boolean): string {
  return JSON.stringify([
    [filter.startDate, filter.endDate, filter.type, filter.startTime, filter.endTime],
    [filter.temperatureFrom, filter.temperatureTo],
    [filter.windRangeFrom, filter.windRangeTo],
    [filter.pressureRangeFrom, filter.pressureRangeTo],
    [filter.moonPhase, filter.windDirections, filter.pressureTendencies].map(chosen => [...chosen].sort()),
    filter.tags,
    considerCamera && filter.cameras.map(camera => camera.id),
    filter.groups.map(group => [group.id, group.name, group.devices]),
    filter.locations?.map(({ lat, lon }) => [lat, lon]),
    [filter.onlyFavorites, filter.onlyHq, filter.only4kHqPhotos, filter.onlyOnDemand, filter.onlyVideo],
    filter.detectedObjects,
  ])
}

/**
 * IDs of the filter's cameras, including those of its groups. Empty if the filter applies to all cameras, or if its
 * groups contain no cameras.
 */
export function getGalleryFilterDeviceIds(filter: FilterModel): string[] {
  const ids = [...filter.cameras.map(camera => camera.id), ...filter.groups.flatMap(group => group.devices)]
  return [...new Set(ids)]
}
