import type { TrackerType } from '../../utils/periods'
import type { LocationCoordinates } from '../location_coordinates'
import type { MoonPhase, PressureTendency } from './gallery_item_model'
import { type WindDirection, windDirectionValues } from './wind_direction'

/** `nothing` asks for the pictures on which the cloud found no animal. */
type AiDetection = 'all' | 'nothing'

/** As much of a camera as a filter needs. The app's record of a camera will do. */
export interface FilterCamera {
  readonly id: string
  readonly name: string
  readonly isForeign: boolean
}

/** As much of a camera group as a filter needs. The group itself will do. */
export interface FilterGroup {
  readonly id: number
  readonly name: string
  readonly devices: readonly string[]
}

/**
 * Which media the user wants to see. A filter never changes: who edits one makes another, `{ ...filter, onlyVideo: true }`.
 * Days and times are those of the cameras' clocks.
 */
export interface FilterModel {
  readonly startDate?: Temporal.PlainDateTime | undefined
  readonly endDate?: Temporal.PlainDateTime | undefined
  /** The period of a chart or heat map that the dates came from. */
  readonly type?: TrackerType | undefined
  readonly startTime?: Temporal.PlainTime | undefined
  readonly endTime?: Temporal.PlainTime | undefined
  /** In °F. */
  readonly temperatureFrom: number
  readonly temperatureTo: number
  /** In mph. */
  readonly windRangeFrom: number
  readonly windRangeTo: number
  /** In inHg. */
  readonly pressureRangeFrom: number
  readonly pressureRangeTo: number
  /** In any order, as the two lists after it. All of them, or none, is no restriction. */
  readonly moonPhase: readonly MoonPhase[]
  readonly windDirections: readonly WindDirection[]
  readonly pressureTendencies: readonly PressureTendency[]
  /** An item needs one of them. */
  readonly tags: readonly string[]
  readonly cameras: readonly FilterCamera[]
  readonly groups: readonly FilterGroup[]
  readonly locations?: readonly LocationCoordinates[] | undefined
  readonly onlyFavorites: boolean
  readonly onlyHq: boolean
  readonly only4kHqPhotos: boolean
  readonly onlyOnDemand: boolean
  readonly onlyVideo: boolean
  readonly detectedObjects: AiDetection
}

/** Lets every item through. Its lists hold everything that there is to choose from, in the order of the requests. */
export const initialFilter: FilterModel = {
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

/** Whether both let the same items through. Without their cameras, it tells whether a camera's gallery is filtered. */
export function isSameFilter(a: FilterModel, b: FilterModel, { considerCamera = true } = {}): boolean {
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

/** The cameras that a filter names, also those of its groups. None means all, unless the filter names an empty group. */
export function filterDeviceIds(filter: FilterModel): string[] {
  const ids = [...filter.cameras.map(camera => camera.id), ...filter.groups.flatMap(group => group.devices)]
  return [...new Set(ids)]
}
