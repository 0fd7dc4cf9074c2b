import { defineServerEnum } from '../json_schemas'
import { type FilterModel, getGalleryFilterDeviceIds, unrestrictedGalleryFilter } from './filter_model'
import { PressureTendency } from './gallery_item_model'
import { type WindDirectionRangeModel, windDirectionRanges, windDirectionValues } from './wind_direction'

const ImageOrder = defineServerEnum({ createdTime: 'CreatedTime', uploadedTime: 'UploadedTime' })
type ImageOrder = (typeof ImageOrder.members)[number]

/**
 * Filter in the server's format, to list, count or delete media. All keys are sent, with null for no restriction. Some
 * requests add further keys: `{ ...request, exceptGuids }`.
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
  /** Each location is a pair of latitude and longitude. */
  readonly location: readonly (readonly [number, number])[] | null
  readonly simplifiedAnimalClasses: null
  /** Names of the groups, not their IDs. */
  readonly cameraGroup: readonly string[] | null
  readonly photosType: 'Nothing' | null
  readonly granularity: 'h' | 'd' | 'm' | null
  readonly imagesOrderField: string | null
  readonly only4kHqPhotos: boolean | null
  readonly createdDateTime: string | null
  readonly uploadedDateTime: string | null
  readonly isTrashed: boolean
}

/** Which part of the list to load. It begins after `skipCount` items, or after the item with the given times. */
export interface GalleryPagination {
  readonly skipCount?: number
  readonly takeCount?: number
  readonly createdDateTime?: string | undefined
  readonly uploadedDateTime?: string | undefined
  readonly imageOrder?: ImageOrder
}

/** ID of the "ungrouped" cameras, which aren't a group on the server. */
const ungroupedId = -1

export function createGalleryFilterRequest(filter: FilterModel, page: GalleryPagination = {}): FilterRequestModel {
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
    moonPhase: restriction(unrestrictedGalleryFilter.moonPhase, filter.moonPhase, phases => phases),
    pressureTendencies: restriction(
      unrestrictedGalleryFilter.pressureTendencies,
      filter.pressureTendencies,
      tendencies => tendencies.map(PressureTendency.toWire),
    ),
    tags: filter.tags,
    physicalDeviceIdentifier: getGalleryFilterDeviceIds(filter),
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

/** Formats a date in the cameras' local time. The server requires a UTC offset, but ignores it. */
function isoText(time: Temporal.PlainDateTime | undefined): string | null {
  return time ? `${time.toString({ fractionalSecondDigits: 3 })}+00:00` : null
}

/** Formats a time of day for the server, which expects no leading zeros: "6:5" for 6:05. */
function timeOfDayText(time: Temporal.PlainTime | undefined): string | null {
  return time ? `${time.hour}:${time.minute}` : null
}

type Bound = {
  [Key in keyof FilterModel]-?: FilterModel[Key] extends number ? Key : never
}[keyof FilterModel]

/**
 * Returns the lower or upper limit of a range filter. Null if the limit is at the end of its scale: otherwise items
 * with values beyond the scale wouldn't match.
 */
function movedBound(filter: FilterModel, bound: Bound): number | null {
  return filter[bound] === unrestrictedGalleryFilter[bound] ? null : filter[bound]
}

function restriction<T, Wire>(
  all: readonly T[],
  chosen: readonly T[],
  toWire: (chosen: readonly T[]) => readonly Wire[],
): readonly Wire[] | null {
  const inOrder = all.filter(member => chosen.includes(member))
  return inOrder.length === 0 || inOrder.length === all.length ? null : toWire(inOrder)
}
