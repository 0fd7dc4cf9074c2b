/*
 * Decides whether a gallery item satisfies a filter, as a chain of independent checks that stops
 * at the first failure. An inactive criterion lets items pass that lack the value; an active one
 * rejects them, except for missing coordinates. Ranges count as inactive by comparison with
 * `unrestrictedGalleryFilter`, so its limits are part of the logic here.
 */
import { parseCameraLocal } from '../../utils/camera_time'
import { isMultipleChoiceFilterActive } from './available_filters'
import { type FilterModel, unrestrictedGalleryFilter } from './filter_model'
import type { GalleryItemModel } from './gallery_item_model'
import { windDirectionFromDegrees } from './wind_direction'

/**
 * Whether an item matches a filter, by the same rules as on the server. Used for cached items until the response
 * arrives.
 */
export function isMediaMatchingGalleryFilter(filter: FilterModel, item: GalleryItemModel): boolean {
  const { temperature, wind, windDirection, pressure, moonPhase, pressureTendency, device } = item
  return (
    isInTime(filter, item) &&
    isWithin(filter, 'temperatureFrom', 'temperatureTo', temperature) &&
    isWithin(filter, 'windRangeFrom', 'windRangeTo', wind) &&
    isWithin(filter, 'pressureRangeFrom', 'pressureRangeTo', pressure) &&
    isChosen(filter, 'moonPhase', moonPhase) &&
    isChosen(
      filter,
      'windDirections',
      windDirection === undefined ? undefined : windDirectionFromDegrees(windDirection),
    ) &&
    isChosen(filter, 'pressureTendencies', pressureTendency) &&
    isAnyOf(filter.tags, tag => item.imageTags.some(({ name }) => name === tag)) &&
    isAnyOf(filter.cameras, camera => camera.id === device?.physicalDeviceIdentifier) &&
    isAnyOf(filter.groups, group => device !== undefined && group.devices.includes(device.physicalDeviceIdentifier)) &&
    isAtPlace(filter, item) &&
    isWantedKind(filter, item)
  )
}

/** Whether the item was taken within the filter's dates and times of day. Compares in the camera's local time. */
function isInTime({ startDate, endDate, startTime, endTime }: FilterModel, item: GalleryItemModel): boolean {
  // Returns before reading the time, so that items without a usable one still match a filter that
  // doesn't restrict it.
  if (!startDate && !endDate && !startTime && !endTime) return true
  const captureTime = parseCameraLocal(item.createdDateTime)
  if (!captureTime) return false
  const capturedAt = Temporal.PlainDateTime.from(captureTime)
  const { compare } = Temporal.PlainDateTime
  if ((startDate && compare(startDate, capturedAt) > 0) || (endDate && compare(endDate, capturedAt) < 0)) return false
  const minute = minuteOfDay(capturedAt)
  // Both limits must hold within one day, so a start of 22:00 (1320) with an end of 04:00 (240)
  // matches nothing.
  return (!startTime || minute >= minuteOfDay(startTime)) && (!endTime || minute <= minuteOfDay(endTime))
}

/**
 * Dropping the seconds makes the end minute count in full: 18:00:59 gives 1080, equal to an end of
 * 18:00, while 18:01:00 gives 1081.
 */
const minuteOfDay = ({ hour, minute }: { readonly hour: number; readonly minute: number }) => hour * 60 + minute

type Bound =
  'temperatureFrom' | 'temperatureTo' | 'windRangeFrom' | 'windRangeTo' | 'pressureRangeFrom' | 'pressureRangeTo'

function isWithin(filter: FilterModel, from: Bound, to: Bound, value: number | undefined): boolean {
  // The range is off only while both limits are at the ends of the scale. Moving one enforces
  // both: with 40 to 110, a value of 110.5 no longer matches.
  if (filter[from] === unrestrictedGalleryFilter[from] && filter[to] === unrestrictedGalleryFilter[to]) return true
  return value !== undefined && value >= filter[from] && value <= filter[to]
}

function isChosen(
  filter: FilterModel,
  set: 'moonPhase' | 'windDirections' | 'pressureTendencies',
  value: string | undefined,
): boolean {
  // An undefined value equals no member, so an active selection rejects it.
  return !isMultipleChoiceFilterActive(filter, set) || filter[set].some(member => member === value)
}

function isAnyOf<T>(allowed: readonly T[], fits: (each: T) => boolean): boolean {
  return allowed.length === 0 || allowed.some(fits)
}

/** Whether the item was taken at one of the filter's locations. Items without a location always match. */
function isAtPlace({ locations }: FilterModel, { latitude, longitude }: GalleryItemModel): boolean {
  // Only an undefined list lifts the restriction; with an empty one, an item that has coordinates
  // finds no match.
  if (!locations || latitude === undefined || longitude === undefined) return true
  return locations.some(({ lat, lon }) => isSamePlace(lat, latitude) && isSamePlace(lon, longitude))
}

/**
 * Compares after rounding to six decimals: 32.0000004 and 32 both become `32.000000`.
 */
const isSamePlace = (one: number, other: number) => one.toFixed(6) === other.toFixed(6)

/**
 * The element type includes undefined so that `includes` accepts an item's optional type.
 */
const stills: readonly (string | undefined)[] = ['cameraPhoto', 'panoramic360', 'panoramic180']

function isWantedKind(filter: FilterModel, item: GalleryItemModel): boolean {
  // A missing URL in the list is stored as an empty string, hence the test for truth, which then
  // falls back to the single URL.
  const hasHq = item.hqPhotoStatus === 'completed' && Boolean(item.hqImageUrls?.[0] || item.hqImageUrl)
  // The 4K criterion also needs a completed high-quality version. Recognition results that aren't
  // loaded yet are undefined and count as no animals.
  return (
    (!filter.onlyFavorites || item.isFavorite === true) &&
    (!filter.onlyHq || hasHq) &&
    (!filter.only4kHqPhotos || (hasHq && item.is4KSupported)) &&
    (!filter.onlyOnDemand || item.isOnDemand === true) &&
    (!filter.onlyVideo || !stills.includes(item.type)) &&
    (filter.detectedObjects === 'all' || !item.animalRecognitionResults?.length)
  )
}
