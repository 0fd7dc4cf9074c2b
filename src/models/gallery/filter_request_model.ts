import { wireEnum } from '../json'
import { type FilterModel, filterDeviceIds, initialFilter } from './filter_model'
import { PressureTendency } from './gallery_item_model'
import { type WindDirectionRangeModel, windDirectionRanges, windDirectionValues } from './wind_direction'

export const ImageOrder = wireEnum({ createdTime: 'CreatedTime', uploadedTime: 'UploadedTime' })
export type ImageOrder = (typeof ImageOrder.members)[number]

/**
 * What the cloud wants to know about the media it shall list, count or delete, in its own words. Every key is sent;
 * null means no restriction. What only some requests ask for is put over it: `{ ...request, exceptGuids }`.
 */
export interface FilterRequestModel {
  readonly skipCount: number | null
  readonly takeCount: number | null
  readonly startDate: string | null
  readonly endDate: string | null
  readonly startTimeOfDay: string | null
  readonly endTimeOfDay: string | null
  readonly startUploadedDate: string | null
  readonly endUploadedDate: string | null
  readonly temperatureRangeFrom: number | null
  readonly temperatureRangeTo: number | null
  readonly windRangeFrom: number | null
  readonly windRangeTo: number | null
  readonly windDirectionRange: readonly WindDirectionRangeModel[] | null
  readonly pressureRangeFrom: number | null
  readonly pressureRangeTo: number | null
  readonly moonPhase: readonly string[] | null
  readonly pressureTendencies: readonly string[] | null
  readonly tags: readonly string[] | null
  readonly physicalDeviceIdentifier: readonly string[] | null
  readonly onlyFavorites: boolean | null
  readonly onlyHqPhotos: boolean | null
  readonly onlyOnDemandPhotos: boolean | null
  readonly onlyVideo: boolean | null
  readonly sharedFilter: 'All' | 'MyCameras' | 'SharedCameras' | null
  readonly exceptGuids: readonly string[] | null
  /** Pairs of latitude and longitude. */
  readonly location: readonly (readonly [number, number])[] | null
  readonly simplifiedAnimalClasses: null
  /** Names, not ids. */
  readonly cameraGroup: readonly string[] | null
  readonly photosType: 'Nothing' | null
  readonly granularity: 'h' | 'd' | 'm' | null
  readonly imagesOrderField: string | null
  readonly only4kHqPhotos: boolean | null
  readonly createdDateTime: string | null
  readonly uploadedDateTime: string | null
  readonly isTrashed: boolean
}

/** Which part of the list is wanted: after so many items, and after the last one's times. */
export interface RequestedPage {
  readonly skipCount?: number
  readonly takeCount?: number
  readonly createdDateTime?: string | undefined
  readonly uploadedDateTime?: string | undefined
  readonly imageOrder?: ImageOrder
}

/** The "ungrouped" cameras are no group to the cloud. */
const ungroupedId = -1

export function toFilterRequest(filter: FilterModel, page: RequestedPage = {}): FilterRequestModel {
  return {
    skipCount: page.skipCount ?? null,
    takeCount: page.takeCount ?? null,
    startDate: isoText(filter.startDate),
    endDate: isoText(filter.endDate),
    startTimeOfDay: timeOfDayText(filter.startTime),
    endTimeOfDay: timeOfDayText(filter.endTime),
    startUploadedDate: null,
    endUploadedDate: null,
    temperatureRangeFrom: movedBound(filter, 'temperatureFrom'),
    temperatureRangeTo: movedBound(filter, 'temperatureTo'),
    windRangeFrom: movedBound(filter, 'windRangeFrom'),
    windRangeTo: movedBound(filter, 'windRangeTo'),
    windDirectionRange: restriction(windDirectionValues, filter.windDirections, windDirectionRanges),
    pressureRangeFrom: movedBound(filter, 'pressureRangeFrom'),
    pressureRangeTo: movedBound(filter, 'pressureRangeTo'),
    moonPhase: restriction(initialFilter.moonPhase, filter.moonPhase, phases => phases),
    pressureTendencies: restriction(initialFilter.pressureTendencies, filter.pressureTendencies, tendencies =>
      tendencies.map(PressureTendency.toWire),
    ),
    tags: filter.tags,
    physicalDeviceIdentifier: filterDeviceIds(filter),
    onlyFavorites: filter.onlyFavorites,
    onlyHqPhotos: filter.onlyHq,
    onlyOnDemandPhotos: filter.onlyOnDemand,
    onlyVideo: filter.onlyVideo,
    sharedFilter: 'All',
    exceptGuids: null,
    location: filter.locations?.map(({ lat, lon }) => [lat, lon] as const) ?? null,
    simplifiedAnimalClasses: null,
    cameraGroup: filter.groups.filter(group => group.id !== ungroupedId).map(group => group.name),
    photosType: filter.detectedObjects === 'nothing' ? 'Nothing' : null,
    granularity: null,
    imagesOrderField: page.imageOrder ? ImageOrder.toWire(page.imageOrder) : null,
    only4kHqPhotos: filter.only4kHqPhotos,
    createdDateTime: page.createdDateTime ?? null,
    uploadedDateTime: page.uploadedDateTime ?? null,
    isTrashed: false,
  }
}

/** The cloud compares with the cameras' clocks; it wants an offset all the same. */
function isoText(time: Temporal.PlainDateTime | undefined): string | null {
  return time ? `${time.toString({ fractionalSecondDigits: 3 })}+00:00` : null
}

/** "6:5" for five past six: the cloud reads it without leading zeros. */
function timeOfDayText(time: Temporal.PlainTime | undefined): string | null {
  return time ? `${time.hour}:${time.minute}` : null
}

type Bound = {
  [Key in keyof FilterModel]-?: FilterModel[Key] extends number ? Key : never
}[keyof FilterModel]

/** A bound at its end of the scale would leave out what lies beyond it. */
function movedBound(filter: FilterModel, bound: Bound): number | null {
  return filter[bound] === initialFilter[bound] ? null : filter[bound]
}

function restriction<T, Wire>(
  all: readonly T[],
  chosen: readonly T[],
  toWire: (chosen: readonly T[]) => readonly Wire[],
): readonly Wire[] | null {
  const inOrder = all.filter(member => chosen.includes(member))
  return inOrder.length === 0 || inOrder.length === all.length ? null : toWire(inOrder)
}
