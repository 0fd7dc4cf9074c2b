import type { LocationCoordinates } from '../../../models/location_coordinates'
import { getMarkerCoordinates, type MarkerModel, type MarkerWeapon } from '../../../models/map_objects/marker_model'
import type { MarkerImageModel } from '../../../models/map_objects/marker_photo_model'
import {
  type MarkerType,
  markerTypeColors,
  parseMarkerKind,
  serializeMarkerKind,
} from '../../../models/map_objects/marker_types'
import type { MarkerWeatherInfoModel } from '../../../models/weather/marker_weather_info_model'
import { getCurrentPhoneDate, getEarlierOfTwoDates, isDateAfter } from '../../../utils/calendar_periods'
import { toFullImageUrl } from '../../../utils/full_image_url'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { formatDecimalDegrees } from '../../../utils/wkt'
import { getMarkerKindName } from './objects_texts'

/** A photo of a marker: a new file on this phone, or an image that the server already has. */
export interface MarkerPhoto {
  /** Identifies the photo on this phone, also before its upload. */
  readonly key: string
  readonly url: string
  readonly file?: File
  readonly image?: MarkerImageModel
}

export interface MarkerAppearance {
  readonly color: string
  readonly fillColor: string
  readonly fillOpacity: number
}

/** The first and last day of a rain station's chart, such as "2024-05-01". */
export interface RainChartDateRange {
  readonly start: string
  readonly end: string
}

/** The values in a marker's form, as the user has entered them. */
export interface MarkerDraft extends MarkerAppearance {
  readonly name: string
  readonly type: MarkerType
  /** Kind of marker within the type, such as a bear. Empty until the user chooses one. */
  readonly subtype: string
  readonly lat: string
  readonly lon: string
  readonly story: string
  /** Local time without seconds, such as "2024-05-01T06:30". */
  readonly observedAt: string
  readonly estimatedAge: string
  readonly weight: string
  readonly quantity: string
  readonly weapon: MarkerWeapon | undefined
  readonly photos: readonly MarkerPhoto[]
  readonly weather: MarkerWeatherInfoModel | undefined
  readonly rain: RainChartDateRange
}

export const maxMarkerPhotos = 11
const forecastDays = 15
const maxRainDays = 364

const toMinute = (dateTime: Temporal.PlainDateTime) => dateTime.toString({ smallestUnit: 'minute' })
export const getCurrentTimeWithoutSeconds = () => toMinute(Temporal.Now.plainDateTimeISO())

export function createMarkerDraft(place?: LocationCoordinates): MarkerDraft {
  const today = getCurrentPhoneDate()
  return {
    name: '',
    type: 'all',
    subtype: '',
    ...formatMarkerDraftCoordinates(place),
    story: '',
    observedAt: getCurrentTimeWithoutSeconds(),
    estimatedAge: '',
    weight: '',
    quantity: '1',
    weapon: undefined,
    photos: [],
    weather: undefined,
    rain: { start: today.with({ month: 1, day: 1 }).toString(), end: today.toString() },
    color: markerTypeColors.harvests,
    fillColor: markerTypeColors.custom,
    fillOpacity: 1,
  }
}

export const formatMarkerDraftCoordinates = (place: LocationCoordinates | undefined) => ({
  lat: place ? formatDecimalDegrees(place.lat) : '',
  lon: place ? formatDecimalDegrees(place.lon) : '',
})

const dateIn = (text: string | undefined): string | undefined => /^\d{4}-\d\d-\d\d/.exec(text ?? '')?.[0]
const numberText = (value: number | undefined) => (value === undefined ? '' : String(value))

export function createDraftFromSavedMarker(marker: MarkerModel): MarkerDraft {
  const defaults = createMarkerDraft(getMarkerCoordinates(marker))
  const { advancedInfo: info, rainStationInfo: rain } = marker
  return {
    ...defaults,
    ...parseMarkerKind(marker.category),
    name: marker.name,
    color: marker.color,
    fillColor: marker.fillColor,
    fillOpacity: marker.fillOpacity,
    story: info?.story ?? '',
    observedAt: getTimeWithoutSeconds(info?.observedDate) ?? defaults.observedAt,
    estimatedAge: numberText(info?.estimatedAge),
    weight: numberText(info?.weight),
    quantity: numberText(info?.quantity ?? 1),
    weapon: info?.weaponUsed === 'none' ? undefined : info?.weaponUsed,
    photos: (info?.imageInfo ?? []).map(createMarkerPhotoFromServerImage),
    weather: marker.weatherInfo,
    rain: { start: dateIn(rain?.startDate) ?? defaults.rain.start, end: dateIn(rain?.endDate) ?? defaults.rain.end },
  }
}

export const createMarkerPhotoFromServerImage = (image: MarkerImageModel): MarkerPhoto => ({
  key: image.imageId,
  url: toFullImageUrl(image.thumbnailPreSignedURL ?? image.imagePreSignedURL ?? ''),
  image,
})

/** Removes the seconds from a local time. Returns undefined if the text isn't a valid time. */
export function getTimeWithoutSeconds(text: string | undefined): string | undefined {
  try {
    return text ? toMinute(Temporal.PlainDateTime.from(text)) : undefined
  } catch {
    return undefined
  }
}

/** Returns the values by which drafts are compared. Photos are compared by ID, since their URLs change. */
const comparable = (draft: MarkerDraft) => ({
  ...draft,
  photos: draft.photos.map(({ key, image }) => image?.imageId ?? key),
})

export const isSameMarkerDraft = (one: MarkerDraft, other: MarkerDraft): boolean =>
  isDeepEqual(comparable(one), comparable(other))

type CoordinateName = 'latitude' | 'longitude'

/** Returns which of the typed coordinates are invalid. Zero counts as invalid, too. */
export const findInvalidCoordinates = ({ lat, lon }: Pick<MarkerDraft, 'lat' | 'lon'>): readonly CoordinateName[] => [
  ...(isWithin(lat, value => Math.abs(value) <= 90) ? [] : (['latitude'] as const)),
  ...(isWithin(lon, value => value >= -180 && value < 180) ? [] : (['longitude'] as const)),
]

function isWithin(text: string, isValid: (value: number) => boolean): boolean {
  const value = /\d/.test(text) ? Number(text) : Number.NaN
  return Number.isFinite(value) && value !== 0 && isValid(value)
}

export const parseMarkerDraftCoordinates = (
  draft: Pick<MarkerDraft, 'lat' | 'lon'>,
): LocationCoordinates | undefined =>
  findInvalidCoordinates(draft).length === 0 ? { lat: Number(draft.lat), lon: Number(draft.lon) } : undefined

/**
 * Removes spaces from a typed decimal number and replaces commas with periods. Undefined if the text can't become a
 * number.
 */
export function normalizeDecimalInput(text: string): string | undefined {
  const clean = text.replace(/\s+/g, '').replaceAll(',', '.')
  return /^[+-]?\d*(\.\d*)?$/.test(clean) ? clean : undefined
}

const toInteger = (text: string): number | undefined => (/^\d+$/.test(text.trim()) ? Number(text) : undefined)

/**
 * Converts a draft to the marker to save. If the name field is empty, the marker keeps its saved name. A new marker is
 * named after its kind.
 */
export function createMarkerFromDraft(
  draft: MarkerDraft,
  place: LocationCoordinates,
  savedMarker?: MarkerModel,
): MarkerModel {
  const { type, subtype, rain } = draft
  const previousKind = savedMarker && parseMarkerKind(savedMarker.category)
  const isSameKind = previousKind?.type === type && previousKind.subtype === subtype
  return {
    markerId: savedMarker?.markerId ?? '',
    name: draft.name.trim() || savedMarker?.name || getMarkerKindName(subtype),
    color: draft.color,
    fillColor: draft.fillColor,
    fillOpacity: draft.fillOpacity,
    // If the user hasn't changed the kind, the category is sent back exactly as the server sent it. It may be unknown
    // to this app, and `serializeMarkerKind` would replace it with another one.
    category: savedMarker && isSameKind ? savedMarker.category : serializeMarkerKind(type, subtype),
    latitude: place.lat,
    longitude: place.lon,
    // Only harvests and sightings have weather. The draft may still contain weather if the user has first chosen an
    // animal, and then another kind such as a gate.
    weatherInfo: isSameKind || getVisibleMarkerFormFields(draft).hasWeather ? draft.weather : undefined,
    rainStationInfo:
      subtype === 'rainStation' ? { startDate: `${rain.start}T00:00:00`, endDate: `${rain.end}T00:00:00` } : undefined,
    advancedInfo: {
      estimatedAge: toInteger(draft.estimatedAge),
      observedDate: `${draft.observedAt}:00`,
      quantity: toInteger(draft.quantity) ?? 0,
      story: draft.story,
      weight: toInteger(draft.weight),
      weaponUsed: draft.weapon ?? 'none',
      imageInfo: draft.photos.flatMap(({ image }) => image ?? []),
    },
  }
}

export function getVisibleMarkerFormFields({ type, subtype }: Pick<MarkerDraft, 'type' | 'subtype'>) {
  const isRain = subtype === 'rainStation'
  const isAnimal = type === 'harvests' || type === 'sightings'
  return {
    isRain,
    hasAny: subtype !== 'weatherStation',
    hasStory: !isRain && type !== 'weather',
    hasPhotos: isAnimal || type === 'propertyAttributes' || type === 'trailCams',
    hasDate: !isRain,
    /** Whether the user can change the date. If not, the date is when the marker was created. */
    isDateEditable: !['custom', 'weather', 'stands', 'turkey'].includes(type),
    hasQuantity: type === 'sightings',
    hasMeasurements: type === 'harvests',
    hasWeapon: type === 'harvests',
    hasWeather: isAnimal,
  }
}

/**
 * Changes the first day of a rain station's chart. If the last day no longer fits, it becomes the last possible day.
 */
export function changeRainChartStartDay(
  range: RainChartDateRange,
  start: string,
  today = getCurrentPhoneDate(),
): RainChartDateRange {
  const last = Temporal.PlainDate.from(range.end)
  const limit = getRainChartMaxEndDate(start, today)
  const isFitting = !isDateAfter(Temporal.PlainDate.from(start), last) && !isDateAfter(last, limit)
  return { start, end: (isFitting ? last : limit).toString() }
}

export const getRainChartMaxEndDate = (start: string, today = getCurrentPhoneDate()): Temporal.PlainDate =>
  getEarlierOfTwoDates(Temporal.PlainDate.from(start).add({ days: maxRainDays }), getWeatherForecastEndDate(today))

export const getWeatherForecastEndDate = (today = getCurrentPhoneDate()): Temporal.PlainDate =>
  today.add({ days: forecastDays })
